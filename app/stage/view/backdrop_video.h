#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QImage>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"

namespace quillo {

class FilmProjector;
struct FilmFailure;
class StageService;

/// The film behind the stage, without sound and again and again, played once for all who show it. Listeners hear of each
/// new picture.
class BackdropVideo final : public ChangeNotifier {
public:
    /// `tellFailure` tells the artist that a film can't be played.
    explicit BackdropVideo(const StageService& stage, std::function<void(const QString& text)> tellFailure = {});
    ~BackdropVideo();

    /// Plays until the last copy of the result is gone. A film that couldn't be played is tried again.
    [[nodiscard]] std::shared_ptr<const void> watch();
    /// Null until the first picture is there.
    const QImage& picture() const { return picture_; }

private:
    void show(const std::optional<QString>& path);
    void open();
    void fail(const FilmFailure& failure);

    const std::function<void(const QString& text)> tellFailure_;
    std::optional<QString> path_;
    std::weak_ptr<const void> watched_;
    std::unique_ptr<FilmProjector> projector_;  // null without a film
    bool hasFailed_ = false;
    bool isFailureTold_ = false;
    QImage picture_;
    LifetimeGuard life_;
    Subscription settings_;
};

}  // namespace quillo
