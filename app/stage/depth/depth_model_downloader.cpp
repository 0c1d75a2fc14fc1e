/*
 * Downloads one depth model at a time into the first of the search folders. The bytes go into a
 * file with a temporary name and into a running hash; only when length, size and hash have passed
 * does the file get its real name. Whatever goes wrong in fetch() is thrown, and download() turns
 * it into `lastError_` and an empty result. Both check after their waits that the downloader still
 * exists before they touch its members.
 */
#include "app/stage/depth/depth_model_downloader.h"

#include <filesystem>

#include <QCryptographicHash>
#include <QDir>
#include <QFile>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"
#include "platform/http/http_client.h"

namespace quillo {

namespace {

// Listeners are told about once per MiB rather than for each piece from the network.
constexpr qint64 kBytesBetweenNotices = 1 << 20;

/// A file that is there only while it is written.
struct PartFile {
    explicit PartFile(const QString& path) : file(path) {
        if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate)) throw std::runtime_error(file.errorString().toStdString());
    }
    // Clears away what a failed download has left. After moveTo() there is no file under the
    // temporary name any more, so the finished model isn't touched.
    ~PartFile() { file.remove(); }

    void write(const QByteArray& bytes) {
        if (file.write(bytes) != bytes.size()) throw std::runtime_error(file.errorString().toStdString());
        // Only bytes that were written in full are hashed, so the hash speaks for the file's
        // content.
        hash.addData(bytes);
    }
    void moveTo(const QString& target) {
        // Flushed separately because close() doesn't report a failed write. The rename replaces a
        // file that is already there, as happens when a distrusted model is fetched again.
        if (!file.flush()) throw std::runtime_error(file.errorString().toStdString());
        file.close();
        std::filesystem::rename(file.fileName().toStdString(), target.toStdString());
    }

    QFile file;
    QCryptographicHash hash{QCryptographicHash::Sha256};
};

[[noreturn]] void refuse(const QString& reason) { throw std::runtime_error(reason.toStdString()); }

}  // namespace

Task<QString> DepthModelDownloader::download(DepthEncoder encoder) {
    if (!isOffered(encoder) || current_) co_return QString();
    const QString folder = depthModelSearchDirs().front();
    const QString target = folder + u'/' + depthModelOf(encoder).fileName;
    // A present file spares the download, unless the engine has failed to load it before.
    if (QFile::exists(target) && !isDistrustedDepthModelFile(target)) co_return target;

    const WeakGuard alive = guard_.watch();
    // Set before the first wait, so that a second call in the meantime is turned away.
    current_ = encoder;
    lastError_.clear();
    progress_ = 0;
    received_ = 0;
    notifyListeners();
    QString failure;
    try {
        if (!QDir().mkpath(folder)) refuse(folder);
        co_await fetch(encoder, target);
    } catch (...) {
        failure = currentErrorText();
    }
    if (!alive) co_return QString();
    if (failure.isEmpty()) {
        progress_ = 1;
    } else {
        lastError_ = failure;
        logLine("DepthModelDownloader", failure);
    }
    // Cleared after success and failure alike, or no further download could begin.
    current_.reset();
    notifyListeners();
    co_return failure.isEmpty() ? target : QString();
}

void DepthModelDownloader::forgetError() {
    if (lastError_.isNull()) return;
    lastError_.clear();
    notifyListeners();
}

Task<> DepthModelDownloader::fetch(DepthEncoder encoder, QString target) {
    const WeakGuard alive = guard_.watch();
    const DepthModelInfo& model = depthModelOf(encoder);
    const QUrl url = depthModelUrl(encoder);
    // Without an address, the error tells the user where to put the file by hand.
    if (url.isEmpty()) refuse(placeOfDepthModel(encoder));
    platform::HttpClient network;
    platform::HttpRequest request;
    request.url = url;
    request.patience = request.longestSilence = longestSilence_;
    const std::unique_ptr<platform::HttpAnswer> answer = co_await network.send(request);
    if (!alive) co_return;
    if (answer->status() != 200) refuse(settingsMessages().httpStatusForUrl(answer->status(), url.toString()));

    PartFile part(target + QStringLiteral(".part"));
    const std::optional<qint64> announced = answer->size();
    for (qint64 told = 0;;) {
        QByteArray piece;
        try {
            piece = co_await answer->next();
        } catch (const platform::HttpError&) {
            // With a known length, a broken connection counts as the end, and the comparison below
            // then reports how far it got. Without one, the error must go on, as nothing else
            // would show that the file is cut short.
            if (!announced) throw;  // else the sizes tell it
        }
        if (!alive) co_return;
        if (piece.isEmpty()) break;
        part.write(piece);
        received_ += piece.size();
        if (announced) progress_ = double(received_) / double(*announced);
        // With pieces of 400,000 bytes, the third brings the total to 1,200,000, past 1,048,576,
        // and is the first to be told.
        if (received_ - told < kBytesBetweenNotices) continue;
        told = received_;
        notifyListeners();
    }
    if (announced && announced != received_)
        refuse(settingsMessages().downloadStoppedAtReceivedOfTotalBytes(received_, *announced));
    const QString title = stageMessages().qualityLightQuality(qualityLabelOf(encoder));
    // A rough check that also covers models without a known hash: at a listed 390 MB, anything
    // below 195,000,000 bytes is refused, such as a web page sent in place of the model.
    if (received_ < model.sizeMb * 1'000'000LL / 2) refuse(settingsMessages().fileTooSmallToBeKindSize(title, received_));
    // toHex() gives lower-case digits, so the listed hash is brought to the same case.
    if (!model.sha256.isEmpty() && part.hash.result().toHex() != model.sha256.toLower())
        refuse(stageMessages().fileIsDamaged(title));
    part.moveTo(target);
    // Lifts an earlier distrust of the same path; otherwise findDepthModelFile() would go on
    // passing over the new file.
    trustDepthModelFile(target);
}

}  // namespace quillo
