#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "app/cloud/client/qil_api_client.h"

namespace quillo {

/// The SHA-256 of bytes as 64 lower-case hexadecimal digits, which is how the cloud names them.
QString sha256Hex(QByteArrayView bytes);
/// The same without holding up the window when there are many bytes.
Task<QString> sha256HexAsync(QByteArray bytes);

/// Where files can be fetched: what the service answers to every request for a download.
struct DownloadTicket {
    QString manifestSha256{};
    std::map<QString, QString> urls{};  // signed, by the file's name or id

    /// Throws JsonError.
    static DownloadTicket read(const Json& answer);
};

/// What a failed download says of itself.
struct DownloadTexts {
    QString missing;
    QString damaged;
};

/// Moves files to and from the cloud. A file is named by the hash of its bytes, is never sent twice, and what comes
/// back is checked against its name. Failures are ApiErrors.
class ContentStore {
public:
    explicit ContentStore(QilApiClient& api) : api_(api) {}

    /// Those that the cloud lacks, each once.
    Task<std::vector<QString>> missingHashes(std::vector<QString> hashes);

    /// Gives the next bytes of a file, as many as asked for; fewer only at its end.
    using Reader = std::function<Task<QByteArray>(qint64 size)>;
    struct Upload {
        QString sha256{};
        qint64 size = 0;
        Reader read{};
        QByteArray contentType{};
    };
    static Upload uploadOf(QString sha256, QByteArray bytes, QByteArray contentType);
    Task<> contentUpload(QString sha256, QByteArray bytes, QByteArray contentType);
    /// One file after the other, until `next` gives none; `isThere` hears of each. The first failure ends it.
    using Source = std::function<std::optional<Upload>()>;
    Task<> uploadInTurn(Source next, std::function<void()> isThere);

    struct File {
        QByteArray bytes{};
        QByteArray contentType{};
    };
    /// Sends the files that the cloud lacks, empty ones left out, and gives their names; an empty file's is empty.
    Task<std::vector<QString>> uploadMissing(std::vector<File> files);

    Task<QByteArray> downloadSignedUrl(QString url);
    /// The file of that name out of a ticket.
    Task<QByteArray> download(DownloadTicket ticket, QString sha256, DownloadTexts texts);
    /// The same for large ones: straight into a file, which must not exist yet.
    Task<> downloadToFile(DownloadTicket ticket, QString sha256, QString path, DownloadTexts texts);

private:
    struct Run;
    struct Place;
    Task<std::shared_ptr<Place>> announce(std::shared_ptr<Run> run);
    Task<> sendParts(std::shared_ptr<Run> run, std::shared_ptr<Place> place);
    Task<> complete(std::shared_ptr<Run> run, std::shared_ptr<Place> place);
    Task<QString> putUploadPart(QString url, QByteArray bytes);
    Task<std::unique_ptr<platform::HttpAnswer>> openSignedUrl(QString url);

    QilApiClient& api_;
};

}  // namespace quillo
