#include "app/stage/depth/depth_model_downloader.h"

#include <filesystem>

#include <QCoroNetworkReply>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QNetworkAccessManager>
#include <QNetworkReply>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"

namespace quillo {

namespace {

constexpr qint64 kBytesBetweenNotices = 1 << 20;

/// A file that is there only while it is written.
struct PartFile {
    explicit PartFile(const QString& path) : file(path) {
        if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate)) throw std::runtime_error(file.errorString().toStdString());
    }
    ~PartFile() { file.remove(); }

    void write(const QByteArray& bytes) {
        if (file.write(bytes) != bytes.size()) throw std::runtime_error(file.errorString().toStdString());
        hash.addData(bytes);
    }
    void moveTo(const QString& target) {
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
    if (QFile::exists(target) && !isDistrustedDepthModelFile(target)) co_return target;

    const WeakGuard alive = guard_.watch();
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
    current_.reset();
    notifyListeners();
    co_return failure.isEmpty() ? target : QString();
}

Task<> DepthModelDownloader::fetch(DepthEncoder encoder, QString target) {
    const WeakGuard alive = guard_.watch();
    const DepthModelInfo& model = depthModelOf(encoder);
    const QUrl url = depthModelUrl(encoder);
    if (url.isEmpty()) refuse(wayToDepth(encoder));
    QNetworkAccessManager network;
    PartFile part(target + QStringLiteral(".part"));
    const std::unique_ptr<QNetworkReply> reply(network.get(QNetworkRequest(url)));
    reply->setReadBufferSize(4 << 20);

    qint64 told = 0, received = 0;
    const auto statusOf = [&] { return reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(); };
    std::exception_ptr writing;
    const auto take = [&] {
        const QByteArray bytes = reply->readAll();
        if (!alive || writing || statusOf() != 200) return;
        try {
            part.write(bytes);
        } catch (...) {
            writing = std::current_exception();
            return reply->abort();
        }
        received_ = received += bytes.size();
        const qint64 announced = reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
        if (announced > 0) progress_ = double(received) / double(announced);
        if (received - told < kBytesBetweenNotices) return;
        told = received;
        notifyListeners();
    };
    QObject::connect(reply.get(), &QNetworkReply::readyRead, reply.get(), take);
    if (!reply->isFinished()) co_await reply.get();
    if (!alive) co_return;
    take();
    if (writing) std::rethrow_exception(writing);
    const int status = statusOf();
    if (status == 0) refuse(reply->errorString());
    if (status != 200) refuse(settingsMessages().httpStatusForUrl(status, url.toString()));
    const QVariant announced = reply->header(QNetworkRequest::ContentLengthHeader);
    if (announced.isValid() && announced.toLongLong() != received)
        refuse(settingsMessages().downloadStoppedAtReceivedOfTotalBytes(received, announced.toLongLong()));
    const QString title = stageMessages().qualityLightQuality(qualityLabelOf(encoder));
    if (received < model.sizeMb * 1'000'000LL / 2) refuse(settingsMessages().fileTooSmallToBeKindSize(title, received));
    if (reply->error() != QNetworkReply::NoError) refuse(reply->errorString());
    if (!model.sha256.isEmpty() && part.hash.result().toHex() != model.sha256.toLower())
        refuse(stageMessages().fileIsDamaged(title));
    part.moveTo(target);
    trustDepthModelFile(target);
}

}  // namespace quillo
