#include "app/stage/view/backdrop_video.h"

#include <QCoroFuture>
#include <QMediaPlayer>
#include <QUrl>
#include <QVideoSink>
#include <QtConcurrent>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/stage/service/stage_service.h"

namespace quillo {

BackdropVideo::BackdropVideo(const StageService& stage)
    : settings_(stage.listen([this, &stage] { show(stage.settings().backgroundVideo); })) {
    converter_.setMaxThreadCount(1);
    converter_.setExpiryTimeout(-1);
    show(stage.settings().backgroundVideo);
}

BackdropVideo::~BackdropVideo() = default;

std::shared_ptr<const void> BackdropVideo::watch() {
    if (hasFailed_) open();
    if (auto watched = watched_.lock()) return watched;
    const std::shared_ptr<const void> watched(this, [this, alive = life_.watch()](const void*) {
        if (alive && player_) player_->pause();
    });
    watched_ = watched;
    if (player_) player_->play();
    return watched;
}

void BackdropVideo::show(const std::optional<QString>& path) {
    if (path_ == path) return;
    path_ = path;
    close();
    if (path_) open();
    notifyListeners();
}

void BackdropVideo::open() {
    close();
    // The other one needs plug-ins that come apart from it, and doesn't survive it when they are missing.
    if (!qEnvironmentVariableIsSet("QT_MEDIA_BACKEND")) qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    sink_ = std::make_unique<QVideoSink>();
    player_ = std::make_unique<QMediaPlayer>();
    QObject::connect(sink_.get(), &QVideoSink::videoFrameChanged, sink_.get(),
                     guarded("StageBackdropVideo", [this](const QVideoFrame& frame) {
                         coming_ = frame;
                         if (!std::exchange(isConverting_, true)) spawn(takePictures(), "StageBackdropVideo");
                     }));
    QObject::connect(player_.get(), &QMediaPlayer::errorOccurred, sink_.get(),
                     [this](QMediaPlayer::Error, const QString& error) {
                         hasFailed_ = true;
                         logLine("StageBackdropVideo", QStringLiteral("cannot play %1 (%2)").arg(*path_, error));
                     });
    // It doesn't repeat by itself.
    const auto repeat = [player = player_.get()](QMediaPlayer::MediaStatus status) {
        if (status != QMediaPlayer::EndOfMedia) return;
        player->setPosition(0);
        player->play();
    };
    QObject::connect(player_.get(), &QMediaPlayer::mediaStatusChanged, sink_.get(), repeat, Qt::QueuedConnection);
    player_->setVideoSink(sink_.get());  // without an audio output it is silent
    player_->setSource(QUrl::fromLocalFile(*path_));
    if (!watched_.expired()) player_->play();
}

void BackdropVideo::close() {
    film_.renew();
    hasFailed_ = isConverting_ = false;
    coming_ = {};
    player_.reset();
    sink_.reset();
    picture_ = {};
}

/// Where converting is slower than the film, pictures are passed over.
Task<> BackdropVideo::takePictures() {
    const WeakGuard isShown = film_.watch();
    while (coming_.isValid()) {
        const QFuture<QImage> converted =
            QtConcurrent::run(&converter_, &QVideoFrame::toImage, std::exchange(coming_, {}));
        QImage picture = co_await converted;
        if (!isShown) co_return;
        if (picture.isNull()) continue;
        picture_ = std::move(picture);
        notifyListeners();
    }
    isConverting_ = false;
}

}  // namespace quillo
