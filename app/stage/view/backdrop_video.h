#pragma once

#include <memory>
#include <optional>

#include <QImage>

#include "app/base/change_notifier.h"

class QMediaPlayer;
class QVideoSink;

namespace quillo {

/// Plays a film without sound, again and again. Listeners hear of each new picture.
class BackdropVideo final : public ChangeNotifier {
public:
    BackdropVideo();
    ~BackdropVideo();

    /// None shows nothing; so does a file that can't be played, which is logged.
    void show(const std::optional<QString>& path);
    /// Stands still while nobody sees it.
    void rest(bool rests);
    /// Null until the first picture is there.
    const QImage& picture() const { return picture_; }

private:
    void open(const QString& path);
    void close();

    std::optional<QString> path_;
    bool rests_ = false;
    std::unique_ptr<QVideoSink> sink_;
    std::unique_ptr<QMediaPlayer> player_;
    QImage picture_;
};

}  // namespace quillo
