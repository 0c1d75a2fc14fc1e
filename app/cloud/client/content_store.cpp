#include "app/cloud/client/content_store.h"

#include <algorithm>

#include <QFile>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/base/json_record.h"
#include "app/cloud/client/api_path.h"
#include "platform/secrets/digest.h"

namespace quillo {

namespace {

/// An id may come as a number.
QString textOf(const Json& json) { return json.is_string() ? json.get<QString>() : QString::fromUtf8(jsonText(json)); }

QString urlOf(const DownloadTicket& ticket, const QString& sha256, const DownloadTexts& texts) {
    const auto url = ticket.urls.find(sha256);
    if (url == ticket.urls.end()) throw ApiError(404, texts.missing);
    return url->second;
}

}  // namespace

QString sha256Hex(QByteArrayView bytes) {
    platform::Sha256 hash;
    hash.add(bytes);
    return QString::fromLatin1(hash.hex());
}

Task<QString> sha256HexAsync(QByteArray bytes) {
    constexpr qint64 kQuick = 1'048'575;  // hashed sooner than a worker starts
    if (bytes.size() <= kQuick) co_return sha256Hex(bytes);
    co_return co_await runInBackground([](const QByteArray& given) { return sha256Hex(given); }, bytes);
}

DownloadTicket DownloadTicket::read(const Json& answer) {
    const JsonRecord record(answer);
    DownloadTicket ticket;
    if (const Json* manifest = record.value("manifest_sha256")) ticket.manifestSha256 = textOf(*manifest);
    const Json* urls = record.value("urls");
    if (!urls || !urls->is_object()) throw JsonError(QStringLiteral("the download has no addresses"));
    for (const auto& [name, url] : urls->items()) ticket.urls[QString::fromStdString(name)] = textOf(url);
    return ticket;
}

Task<std::vector<QString>> ContentStore::missingHashes(std::vector<QString> hashes) {
    const Json body{{"hashes", hashes}};
    const QString path = QStringLiteral("/storage/missing");
    const Json answer = co_await api_.post(path, body);
    std::vector<QString> missing;
    for (const QString& name : JsonRecord(answer).get<std::vector<QString>>("missing"))
        if (std::find(missing.begin(), missing.end(), name) == missing.end()) missing.push_back(name);
    co_return missing;
}

// ---- Upload ----

Task<> ContentStore::contentUpload(QString sha256, QByteArray bytes, QByteArray contentType) {
    const auto done = std::make_shared<qint64>(0);
    const Reader read = [bytes, done](qint64 size) -> Task<QByteArray> {
        const qint64 start = std::exchange(*done, *done + size);
        co_return bytes.mid(start, size);
    };
    co_await contentUpload(sha256, bytes.size(), read, contentType);
}

Task<> ContentStore::contentUpload(QString sha256, qint64 size, Reader read, QByteArray contentType) {
    const Json wish{{"sha256", sha256}, {"size_bytes", size}, {"content_type", QString::fromLatin1(contentType)}};
    const QString uploads = QStringLiteral("/storage/uploads");
    const Json answer = co_await api_.post(uploads, wish);
    const JsonRecord upload(answer);
    const QString id = textOf(upload.get<Json>("upload_id"));
    const qint64 partSize = qint64(upload.get<double>("part_size"));
    const int partCount = int(upload.get<double>("part_count"));

    std::exception_ptr failure;
    try {
        Json parts = Json::array();
        for (int number = 1; number <= partCount; ++number) {
            const auto url = upload.object("part_urls").find(std::to_string(number));
            if (url == upload.object("part_urls").end()) throw JsonError(QStringLiteral("the upload lacks an address"));
            const QByteArray bytes = co_await read(std::clamp<qint64>(size - partSize * (number - 1), 0, partSize));
            const QString tag = co_await putUploadPart(textOf(*url), bytes);
            parts.push_back({{"PartNumber", number}, {"ETag", tag}});
        }
        const Json done{{"parts", parts}};
        const QString complete = apiPath("/storage/uploads/{}/complete", id);
        co_await api_.post(complete, done);
    } catch (const SignInEndedError&) {
        throw;  // nobody may take the upload back any more
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure) co_return;
    try {
        const QString abandoned = apiPath("/storage/uploads/{}", id);
        co_await api_.remove(abandoned);
    } catch (...) {
        // The service forgets abandoned uploads by itself, too; what went wrong first is what counts.
    }
    std::rethrow_exception(failure);
}

Task<QString> ContentStore::putUploadPart(QString url, QByteArray bytes) {
    const platform::HttpRequest request{.method = "PUT", .url = QUrl(url), .body = bytes};
    const auto answer = co_await api_.sendToSignedUrl(request);
    if (!answer->isSuccess()) throw ApiError(answer->status(), QStringLiteral("upload part rejected"));
    if (!answer->hasHeader("ETag")) throw ApiError(answer->status(), QStringLiteral("no ETag"));
    co_return QString::fromLatin1(answer->header("ETag"));
}

Task<std::vector<QString>> ContentStore::uploadMissing(std::vector<File> files) {
    std::vector<QString> names;
    std::vector<QString> asked;
    for (const File& file : files) {
        QString name;
        if (!file.bytes.isEmpty()) name = co_await sha256HexAsync(file.bytes);
        if (!name.isEmpty()) asked.push_back(name);
        names.push_back(name);
    }
    std::vector<QString> missing = co_await missingHashes(asked);
    for (std::size_t i = 0; i < files.size(); ++i) {
        if (std::erase(missing, names[i]) > 0) co_await contentUpload(names[i], files[i].bytes, files[i].contentType);
    }
    co_return names;
}

// ---- Download ----

Task<std::unique_ptr<platform::HttpAnswer>> ContentStore::openSignedUrl(QString url) {
    const platform::HttpRequest request{.url = QUrl(url)};
    auto answer = co_await api_.sendToSignedUrl(request);
    if (!answer->isSuccess()) throw ApiError(answer->status(), QStringLiteral("download rejected"));
    co_return answer;
}

Task<QByteArray> ContentStore::downloadSignedUrl(QString url) {
    const auto answer = co_await openSignedUrl(url);
    co_return co_await answer->readAll();
}

Task<QByteArray> ContentStore::download(DownloadTicket ticket, QString sha256, DownloadTexts texts) {
    const QString url = urlOf(ticket, sha256, texts);
    const QByteArray bytes = co_await downloadSignedUrl(url);
    const QString name = co_await sha256HexAsync(bytes);
    if (name != sha256) throw ApiError(409, texts.damaged);
    co_return bytes;
}

Task<> ContentStore::downloadToFile(DownloadTicket ticket, QString sha256, QString path, DownloadTexts texts) {
    const auto answer = co_await openSignedUrl(urlOf(ticket, sha256, texts));
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        throw FileError(QStringLiteral("write"), path, file.errorString());
    platform::Sha256 hash;
    while (true) {
        const QByteArray piece = co_await answer->next();
        if (piece.isEmpty()) break;
        hash.add(piece);
        if (file.write(piece) != piece.size()) throw FileError(QStringLiteral("write"), path, file.errorString());
    }
    if (!file.flush()) throw FileError(QStringLiteral("write"), path, file.errorString());
    if (QString::fromLatin1(hash.hex()) != sha256) throw ApiError(409, texts.damaged);
}

}  // namespace quillo
