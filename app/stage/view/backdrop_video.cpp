#include "app/stage/view/backdrop_video.h"

#include <QMediaPlayer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

#include "app/base/guarded.h"
#include "app/base/log.h"

namespace quillo {

BackdropVideo::BackdropVideo() = default;
BackdropVideo::~BackdropVideo() = default;

void BackdropVideo::show(const std::optional<QString>& path) {
    if (path_ == path) return;
    path_ = path;
    close();
    if (path_) open(*path_);
    notifyListeners();
}

void BackdropVideo::rest(bool rests) {
    rests_ = rests;
    if (!player_) return;
    if (rests) player_->pause();
    else player_->play();
}

void BackdropVideo::open(const QString& path) {
    // The other one needs plug-ins that come apart from it, and doesn't survive it when they are missing.
    if (!qEnvironmentVariableIsSet("QT_MEDIA_BACKEND")) qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    sink_ = std::make_unique<QVideoSink>();
    player_ = std::make_unique<QMediaPlayer>();
    QObject::connect(sink_.get(), &QVideoSink::videoFrameChanged, sink_.get(),
                     guarded("StageBackdropVideo", [this](const QVideoFrame& frame) {
                         if (QImage picture = frame.toImage(); !picture.isNull()) picture_ = std::move(picture);
                         notifyListeners();
                     }));
    QObject::connect(player_.get(), &QMediaPlayer::errorOccurred, sink_.get(),
                     [path](QMediaPlayer::Error, const QString& error) {
                         logLine("StageBackdropVideo", QStringLiteral("cannot play %1 (%2)").arg(path, error));
                     });
    // It doesn't repeat by itself.
    const auto repeat = [player = player_.get()](QMediaPlayer::MediaStatus status) {
        if (status != QMediaPlayer::EndOfMedia) return;
        player->setPosition(0);
        player->play();
    };
    QObject::connect(player_.get(), &QMediaPlayer::mediaStatusChanged, sink_.get(), repeat, Qt::QueuedConnection);
    player_->setVideoSink(sink_.get());  // without an audio output it is silent
    player_->setSource(QUrl::fromLocalFile(path));
    if (!rests_) player_->play();
}

void BackdropVideo::close() {
    player_.reset();
    sink_.reset();
    picture_ = {};
}

}  // namespace quillo
