/*
 * Moves files to and from the cloud under the SHA-256 of their bytes. An upload is announced, sent
 * in parts to signed addresses and then completed; uploadInTurn() leads a row of files through
 * these steps and lets neighbours overlap. The steps share a Run and record their failures there
 * instead of throwing, so that whatever was announced can still be taken back before the first
 * failure is rethrown. Downloads look up the address in a ticket, and the hash of what arrived
 * decides whether it is accepted.
 */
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

constexpr qint64 kReadAhead = 4 << 20;  // of a file that is announced

/// An id may come as a number.
QString textOf(const Json& json) { return json.is_string() ? json.get<QString>() : QString::fromUtf8(jsonText(json)); }

// A file that the ticket doesn't list is reported as missing without asking the service.
QString urlOf(const DownloadTicket& ticket, const QString& sha256, const DownloadTexts& texts) {
    const auto url = ticket.urls.find(sha256);
    if (url == ticket.urls.end()) throw ApiError(404, texts.missing);
    return url->second;
}

// Turned round so that each file can be taken cheaply from the back and still come in the given
// order: a, b, c is kept as c, b, a. The list is shared because a std::function may be copied, and
// all copies must go on from the same place.
ContentStore::Source sourceOf(std::vector<ContentStore::Upload> uploads) {
    std::reverse(uploads.begin(), uploads.end());
    const auto left = std::make_shared<std::vector<ContentStore::Upload>>(std::move(uploads));
    return [left] {
        std::optional<ContentStore::Upload> next;
        if (!left->empty()) next = std::move(left->back()), left->pop_back();
        return next;
    };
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
    // May be absent, and the text then stays empty; the addresses below may not.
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

ContentStore::Upload ContentStore::uploadOf(QString sha256, QByteArray bytes, QByteArray contentType) {
    // Shared by all copies of the reader. announce() reads from one copy and sendParts() from the
    // copy in the Place, which must carry on where the first stopped.
    const auto done = std::make_shared<qint64>(0);
    const Reader read = [bytes, done](qint64 size) -> Task<QByteArray> {
        // Moves on by the full size even past the end, where mid() gives what is left or nothing.
        // Reading 2000 twice from 2500 bytes gives 2000, then 500.
        const qint64 start = std::exchange(*done, *done + size);
        co_return bytes.mid(start, size);
    };
    return {sha256, bytes.size(), read, contentType};
}

// Announces the file without asking whether the cloud has it already; uploadMissing() is the one
// that asks.
Task<> ContentStore::contentUpload(QString sha256, QByteArray bytes, QByteArray contentType) {
    const Source only = sourceOf({uploadOf(sha256, bytes, contentType)});
    co_await uploadInTurn(only, nullptr);
}

/// Files that go up one after the other.
struct ContentStore::Run {
    Source next;
    std::function<void()> isThere;
    std::exception_ptr failure{};  // the first
    bool hasSignInEnded = false;   // nobody may complete an upload any more, or take it back

    /// To be called where the failure is caught.
    void fail() {
        // Later failures are dropped, so the caller learns what went wrong first.
        if (!failure) failure = std::current_exception();
        try {
            // Thrown again merely to learn its type. The flag is set even when another failure
            // came first.
            throw;
        } catch (const SignInEndedError&) {
            hasSignInEnded = true;
        } catch (...) {
        }
    }
};

/// Where the service expects a file.
struct ContentStore::Place {
    Upload file;
    QString id{};
    qint64 partSize = 0;
    int partCount = 0;
    // By part number written as text, beginning with "1".
    Json urls{};
    QByteArray ahead{};          // what was read already
    Json parts = Json::array();  // that are there
};

/// Each answer waits until this thread has time for it, which is long where the stage is painted slowly. So the next file
/// is announced while one is sent, and the service puts the one before together meanwhile.
Task<> ContentStore::uploadInTurn(Source next, std::function<void()> isThere) {
    // Held by each step as well, since an announcement, a transfer and a completion can be under
    // way together.
    const auto run = std::make_shared<Run>(next, isThere);
    Task<std::shared_ptr<Place>> coming = announce(run);
    // Ends at once, so that the first round has something to wait for.
    Task<> last = complete(run, nullptr);
    // With files A and B, B is announced while A is sent, and A is completed while B is sent.
    // After a failure announce() gives nothing more, but a file announced before it still comes
    // through here: sendParts() skips it and complete() takes it back.
    while (const std::shared_ptr<Place> place = co_await coming) {
        const bool isShort = place->partCount <= 1;  // else the next one's addresses might expire
        if (isShort) coming = announce(run);
        co_await sendParts(run, place);
        if (!isShort) coming = announce(run);
        // Keeps completions in order, with no more than one running at a time.
        co_await last;
        last = complete(run, place);
    }
    // The last file's completion may still be running and can fail, so the failure is looked at
    // only afterwards.
    co_await last;
    if (run->failure) std::rethrow_exception(run->failure);
}

/// Gives nothing when there is no other file, or no use in one.
Task<std::shared_ptr<ContentStore::Place>> ContentStore::announce(std::shared_ptr<Run> run) {
    std::shared_ptr<Place> place;
    if (run->failure) co_return place;
    try {
        // Inside the try, so that a source that throws is recorded like any other failure.
        const std::optional<Upload> file = run->next();
        if (!file) co_return place;
        const Json wish{{"sha256", file->sha256},
                        {"size_bytes", file->size},
                        {"content_type", QString::fromLatin1(file->contentType)}};
        const QString uploads = QStringLiteral("/storage/uploads");
        // Starts reading before the request goes out, so both waits overlap.
        const Task<QByteArray> ahead = file->read(std::min(file->size, kReadAhead));
        const Json answer = co_await api_.post(uploads, wish);
        const JsonRecord upload(answer);
        // A missing field throws before `place` is set; the steps that follow then have nothing to
        // send or take back.
        place = std::make_shared<Place>(*file, textOf(upload.get<Json>("upload_id")),
                                        qint64(upload.get<double>("part_size")), int(upload.get<double>("part_count")),
                                        upload.object("part_urls"));
        // The upload exists by now. If reading fails, `place` is still returned, so that
        // complete() can take it back.
        place->ahead = co_await ahead;
    } catch (...) {
        run->fail();
    }
    co_return place;
}

Task<> ContentStore::sendParts(std::shared_ptr<Run> run, std::shared_ptr<Place> place) {
    if (run->failure) co_return;
    try {
        for (int number = 1; number <= place->partCount; ++number) {
            const auto url = place->urls.find(std::to_string(number));
            if (url == place->urls.end()) throw JsonError(QStringLiteral("the upload lacks an address"));
            // Full parts, then the rest: 2500 bytes at 1000 a part give 1000, 1000 and 500. The
            // lower bound keeps a part beyond the end from getting a negative size.
            const qint64 size =
                std::clamp<qint64>(place->file.size - place->partSize * (number - 1), 0, place->partSize);
            // Takes all that was read ahead and leaves behind what follows this part; truncate()
            // below cuts the copy to match. With 2500 bytes ahead and a part of 1000, 1500 stay
            // for the next. The reader is asked only when this falls short, which keeps the bytes
            // in order.
            QByteArray bytes = std::exchange(place->ahead, place->ahead.mid(size));
            if (bytes.size() < size) bytes += co_await place->file.read(size - bytes.size());
            bytes.truncate(size);
            const QString tag = co_await putUploadPart(textOf(*url), bytes);
            // Listed only once its tag has come, so a full list means that each part arrived.
            place->parts.push_back({{"PartNumber", number}, {"ETag", tag}});
        }
    } catch (...) {
        run->fail();
    }
}

/// Takes the upload back when it wasn't sent whole.
Task<> ContentStore::complete(std::shared_ptr<Run> run, std::shared_ptr<Place> place) {
    if (!place || run->hasSignInEnded) co_return;
    bool isThere = false;
    if (int(place->parts.size()) == place->partCount) {
        try {
            const Json done{{"parts", place->parts}};
            const QString path = apiPath("/storage/uploads/{}/complete", place->id);
            co_await api_.post(path, done);
            isThere = true;
        } catch (...) {
            run->fail();
        }
    }
    // Outside the try, so that an exception from the listener isn't taken for a failed completion.
    if (isThere && run->isThere) run->isThere();
    // Asked again because the completion itself may have found the sign-in ended.
    if (isThere || run->hasSignInEnded) co_return;
    try {
        const QString abandoned = apiPath("/storage/uploads/{}", place->id);
        co_await api_.remove(abandoned);
    } catch (...) {
        // The service forgets abandoned uploads by itself, too; what went wrong first is what counts.
    }
}

Task<QString> ContentStore::putUploadPart(QString url, QByteArray bytes) {
    const platform::HttpRequest request{.method = "PUT", .url = QUrl(url), .body = bytes};
    const auto answer = co_await api_.sendToSignedUrl(request);
    if (!answer->isSuccess()) throw ApiError(answer->status(), QStringLiteral("upload part rejected"));
    // The completion has to name each part's tag, so a part without one is of no use.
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
    std::vector<Upload> uploads;
    // Erasing a name as it is used leaves nothing for a second file with the same bytes. For A, an
    // empty file and A again, one upload results, while `names` keeps all three places.
    for (std::size_t i = 0; i < files.size(); ++i)
        if (std::erase(missing, names[i]) > 0)
            uploads.push_back(uploadOf(names[i], files[i].bytes, files[i].contentType));
    const Source source = sourceOf(uploads);
    co_await uploadInTurn(source, nullptr);
    co_return names;
}

// ---- Download ----

Task<std::unique_ptr<platform::HttpAnswer>> ContentStore::openSignedUrl(QString url) {
    const platform::HttpRequest request{.url = QUrl(url)};
    auto answer = co_await api_.sendToSignedUrl(request);
    // Checked before the body is read, so that an error page is never taken for the file.
    if (!answer->isSuccess()) throw ApiError(answer->status(), QStringLiteral("download rejected"));
    co_return answer;
}

// Compares no hash, as it is given none; download() adds that.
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
    // Opened before the file is created, so a refused download leaves nothing on the disk.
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
    // Writes are buffered, so a full disk may show only here.
    if (!file.flush()) throw FileError(QStringLiteral("write"), path, file.errorString());
    // Known only after the last piece, so the file at `path` counts only once this task ends
    // without throwing.
    if (QString::fromLatin1(hash.hex()) != sha256) throw ApiError(409, texts.damaged);
}

}  // namespace quillo
