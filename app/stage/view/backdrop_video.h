#pragma once

#include <memory>
#include <optional>

#include <QImage>
#include <QThreadPool>
#include <QVideoFrame>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"

class QMediaPlayer;
class QVideoSink;

namespace quillo {

class StageService;

/// The film behind the stage, without sound and again and again, played once for all who show it. Listeners hear of each
/// new picture.
class BackdropVideo final : public ChangeNotifier {
public:
    explicit BackdropVideo(const StageService& stage);
    ~BackdropVideo();

    /// Plays until the last copy of the result is gone. A film that couldn't be played, which is logged, is tried again.
    [[nodiscard]] std::shared_ptr<const void> watch();
    /// Null until the first picture is there.
    const QImage& picture() const { return picture_; }

private:
    void show(const std::optional<QString>& path);
    void open();
    void close();
    Task<> takePictures();

    std::optional<QString> path_;
    std::weak_ptr<const void> watched_;
    std::unique_ptr<QVideoSink> sink_;
    std::unique_ptr<QMediaPlayer> player_;
    bool hasFailed_ = false;
    QVideoFrame coming_;
    bool isConverting_ = false;
    QImage picture_;
    QThreadPool converter_;  // one thread: each that converts pictures needs a lot for it
    LifetimeGuard film_;  // the present one
    LifetimeGuard life_;
    Subscription settings_;
};

}  // namespace quillo
