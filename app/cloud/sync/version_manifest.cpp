/*
 * Opens saved projects and autosaves as lists of parts with SHA-256 hashes, and writes and reads
 * the manifest that names those hashes by path. Both openings list the archive's entries first and
 * hash them second; a KnownFile carries hashes from one opening to the next for as long as the
 * file's stamp stays the same. An autosave also borrows layer pictures from its project file where
 * the two project.json don't contradict each other. A damaged or absent part ends up in
 * missingPart.
 */
#include "app/cloud/sync/version_manifest.h"

#include <algorithm>
#include <mutex>

#include <QUtf8StringView>

#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/zip/in_parallel.h"
#include "platform/secrets/digest.h"

namespace quillo {

namespace {

/// Files are named by hashes while they are fetched: nothing else may get there.
bool isSha256Name(const QString& text) {
    return text.size() == 64 && std::all_of(text.begin(), text.end(), [](QChar c) {
               return (c >= QLatin1Char('0') && c <= QLatin1Char('9')) ||
                      (c >= QLatin1Char('a') && c <= QLatin1Char('f'));
           });
}

/// Forgets what is known when the file is another one by now.
std::vector<BundlePart> listParts(const QString& path, KnownFile& known) {
    // The stamp is read on both sides of the opening: only when the two are equal can it be taken
    // for that of the archive that was opened.
    const std::optional<FileStamp> before = readFileStamp(path);
    const auto archive = std::make_shared<ZipReader>(ZipReader::openFile(path));
    const std::optional<FileStamp> stamp = readFileStamp(path);
    // Without a stamp the hashes gathered from here on serve this call only: the next one finds a
    // stamp, sees that it differs from none and drops them.
    if (stamp != before) known = {};  // it was replaced just now: who knows which one this is
    else if (stamp != known.stamp) known = {.stamp = stamp};
    std::vector<BundlePart> parts;
    for (const auto& [name, entry] : archive->entries())
        if (!name.endsWith(QLatin1Char('/')))
            parts.push_back({.path = name, .size = qint64(entry.size), .archive = archive});
    return parts;
}

/// Those that are damaged stay without a hash.
void hashParts(std::vector<BundlePart>& parts, KnownFile& known) {
    constexpr qint64 kPiece = 1 << 20;
    std::vector<BundlePart*> unknown;
    for (BundlePart& part : parts) {
        // A new path gets an empty entry here. A damaged part keeps it empty, so it is tried again
        // at the next opening.
        part.sha256 = known.hashes[part.path];
        if (part.sha256.isEmpty()) unknown.push_back(&part);
    }
    // The largest first, so that no thread begins a long one when the others are done.
    std::stable_sort(unknown.begin(), unknown.end(),
                     [](const BundlePart* a, const BundlePart* b) { return a->size > b->size; });
    std::mutex archive;
    inParallel(unknown.size(), [&](std::size_t turn) {
        BundlePart& part = *unknown[turn];
        // The lock covers the lookup and the opening of the stream, which use the shared archive;
        // pieces are read and hashed outside it, so the threads work side by side.
        std::unique_lock lock(archive);
        ZipEntryStream stream = part.archive->stream(*part.archive->entries().get(part.path));
        lock.unlock();
        platform::Sha256 hash;
        try {
            for (QByteArray piece = stream.read(kPiece); !piece.isEmpty(); piece = stream.read(kPiece)) hash.add(piece);
            // Set only when the whole stream was read, so a part that breaks off halfway has no
            // hash. A part of zero bytes does get one and doesn't count as damaged.
            part.sha256 = QString::fromLatin1(hash.hex());
        } catch (const ZipError&) {
            logCurrentError("ProjectSyncService: a damaged part");
        }
    });
    for (const BundlePart* part : unknown) known.hashes[part->path] = part->sha256;
}

QByteArray readProjectJson(const std::vector<BundlePart>& parts) {
    for (const BundlePart& part : parts)
        if (part.path == bundle::kProjectEntry) return part.archive->readText(*part.archive->entries().get(part.path));
    return "{}";
}

}  // namespace

const BundlePart* SavedBundle::part(const QString& path) const {
    const auto found =
        std::find_if(parts.begin(), parts.end(), [&](const BundlePart& part) { return part.path == path; });
    return found == parts.end() ? nullptr : &*found;
}

SavedBundle openSavedBundle(const QString& path, KnownFile known) {
    // The members are filled in order: listParts() may still reset known, and only then is it
    // moved.
    SavedBundle bundle{.parts = listParts(path, known), .project = std::move(known)};
    hashParts(bundle.parts, bundle.project);
    for (const BundlePart& part : bundle.parts)
        if (part.sha256.isEmpty()) bundle.missingPart = part.path;
    return bundle;
}

SavedBundle openSavedAutosave(const QString& path, const QString& projectPath, KnownFile known) {
    // known belongs to the project file, not to the autosave, whose own parts are hashed anew each
    // time.
    SavedBundle bundle = openSavedBundle(path, {});
    std::vector<BundlePart> lent = listParts(projectPath, known);
    const LayerPictures own = layerPicturesOf(readProjectJson(bundle.parts));
    const LayerPictures saved = layerPicturesOf(readProjectJson(lent));
    // Done before the hashing, so nothing is hashed that the autosave has itself or may not take.
    // A part that is no picture of its layers goes too.
    std::erase_if(lent,
                  [&](const BundlePart& part) { return bundle.part(part.path) || !canBorrow(own, saved, part.path); });
    hashParts(lent, known);
    std::erase_if(lent, [](const BundlePart& part) { return part.sha256.isEmpty(); });
    bundle.project = std::move(known);
    bundle.parts.insert(bundle.parts.end(), lent.begin(), lent.end());
    // Catches lent pictures that were dropped as damaged, too. A layer whose hash is empty may
    // lack its picture without being reported.
    for (const auto& [picture, hash] : own)
        if (!hash.isEmpty() && !bundle.part(picture)) bundle.missingPart = picture;
    return bundle;
}

LayerPictures layerPicturesOf(const QByteArray& projectJson) {
    const Json project = parseJson(projectJson);
    LayerPictures pictures;
    for (const Json& json : JsonRecord(project).list("layers")) {
        const JsonRecord layer(json);
        pictures[bundle::textureEntry(layer.get<int>("id"))] = layer.get<QString>("pixelHash", {});
    }
    return pictures;
}

// With "ab" here and "cd" there the picture is another one and stays out; with "ab" here and no
// hash there it may be taken. A path that none of the own layers uses is refused.
bool canBorrow(const LayerPictures& own, const LayerPictures& earlier, const QString& path) {
    const auto mine = own.find(path);
    if (mine == own.end()) return false;
    const auto other = earlier.find(path);
    return mine->second.isEmpty() || other == earlier.end() || other->second.isEmpty() || mine->second == other->second;
}

// Each part needs its hash by now: an empty one would be written as it is, and read() refuses such
// a manifest.
QByteArray writeVersionManifest(const std::vector<BundlePart>& parts, const QString& kind, const QString& projectId) {
    Json list = Json::object();
    for (const BundlePart& part : parts) list[part.path.toStdString()] = {{"sha256", part.sha256}, {"size", part.size}};
    return encodeCanonicalJson(
        {{"format", "qil-manifest/1"}, {"kind", kind}, {"projectId", projectId}, {"parts", list}});
}

VersionManifest VersionManifest::read(const QByteArray& bytes) {
    if (!QUtf8StringView(bytes).isValidUtf8()) throw JsonError(QStringLiteral("the manifest is no UTF-8 text"));
    const Json json = parseJson(bytes);
    const JsonRecord record(json);
    VersionManifest manifest{.kind = record.get<QString>("kind", {}),
                             .projectId = record.get<QString>("projectId", {})};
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
