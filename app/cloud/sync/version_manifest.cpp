#include "app/cloud/sync/version_manifest.h"

#include <algorithm>
#include <mutex>
#include <numeric>

#include <QUtf8StringView>

#include "app/base/json_record.h"
#include "app/files/zip/in_parallel.h"
#include "platform/secrets/digest.h"

namespace quillo {

namespace {

/// Files are named by hashes while they are fetched: nothing else may get there.
bool isSha256Name(const QString& text) {
    return text.size() == 64 && std::all_of(text.begin(), text.end(), [](QChar c) {
               return (c >= QLatin1Char('0') && c <= QLatin1Char('9')) || (c >= QLatin1Char('a') && c <= QLatin1Char('f'));
           });
}

}  // namespace

const BundlePart* SavedBundle::part(const QString& path) const {
    const auto found = std::find_if(parts.begin(), parts.end(), [&](const BundlePart& part) { return part.path == path; });
    return found == parts.end() ? nullptr : &*found;
}

SavedBundle openSavedBundle(const QString& path) {
    constexpr qint64 kPiece = 1 << 20;
    SavedBundle bundle{.archive = std::make_shared<ZipReader>(ZipReader::openFile(path))};
    std::vector<ZipReader::Entry> entries;
    for (const auto& [name, entry] : bundle.archive->entries()) {
        if (name.endsWith(QLatin1Char('/'))) continue;
        bundle.parts.push_back({.path = name, .size = qint64(entry.size)});
        entries.push_back(entry);
    }

    // The largest first, so that no thread begins a long one when the others are done.
    std::vector<std::size_t> order(entries.size());
    std::iota(order.begin(), order.end(), std::size_t(0));
    std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) { return entries[a].size > entries[b].size; });
    std::mutex archive;
    inParallel(order.size(), [&](std::size_t turn) {
        const std::size_t i = order[turn];
        std::unique_lock lock(archive);
        ZipEntryStream stream = bundle.archive->stream(entries[i]);
        lock.unlock();
        platform::Sha256 hash;
        for (QByteArray piece = stream.read(kPiece); !piece.isEmpty(); piece = stream.read(kPiece)) hash.add(piece);
        bundle.parts[i].sha256 = QString::fromLatin1(hash.hex());
    });
    return bundle;
}

QByteArray writeVersionManifest(const std::vector<BundlePart>& parts, const QString& kind, const QString& projectId) {
    Json list = Json::object();
    for (const BundlePart& part : parts) list[part.path.toStdString()] = {{"sha256", part.sha256}, {"size", part.size}};
    return encodeCanonicalJson({{"format", "qil-manifest/1"}, {"kind", kind}, {"projectId", projectId}, {"parts", list}});
}

VersionManifest VersionManifest::read(const QByteArray& bytes) {
    if (!QUtf8StringView(bytes).isValidUtf8()) throw JsonError(QStringLiteral("the manifest is no UTF-8 text"));
    const Json json = parseJson(bytes);
    const JsonRecord record(json);
    VersionManifest manifest{.kind = record.get<QString>("kind", QString())};
    for (const auto& [path, part] : record.object("parts").items()) {
        const QString hash = JsonRecord(part).get<QString>("sha256");
        if (!isSha256Name(hash)) throw JsonError(QStringLiteral("\"%1\" is no hash").arg(hash));
        manifest.parts[QString::fromStdString(path)] = hash;
    }
    return manifest;
}

bool isTexturePath(const QString& path) { return path.startsWith(QLatin1String("textures/")); }

bool VersionManifest::hasTextures() const {
    return std::any_of(parts.begin(), parts.end(), [](const auto& part) { return isTexturePath(part.first); });
}

}  // namespace quillo
