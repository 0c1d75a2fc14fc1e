/*
 * Follows the stage's setting for a background film and keeps the latest picture of it. Each
 * change of the path replaces the projector, which delivers pictures or a failure through
 * callbacks. The film plays only while a token from watch() is alive: the first token starts it,
 * and the end of the last one pauses it.
 */
#include "app/stage/view/backdrop_video.h"

#include <utility>

#include <QFileInfo>

#include "app/base/log.h"
#include "app/l10n/common_messages.h"
#include "app/stage/film/film_projector.h"
#include "app/stage/service/stage_service.h"

namespace quillo {

BackdropVideo::BackdropVideo(const StageService& stage, std::function<void(const QString& text)> tellFailure)
    : tellFailure_(std::move(tellFailure)),
      settings_(stage.listen([this, &stage] { show(stage.settings().backgroundVideo); })) {
    // Listening tells only of later changes, so the present film is taken up here.
    show(stage.settings().backgroundVideo);
}

BackdropVideo::~BackdropVideo() = default;

std::shared_ptr<const void> BackdropVideo::watch() {
    if (hasFailed_) open();
    if (auto watched = watched_.lock()) return watched;
    // The pointer owns nothing: its deleter only pauses the film. A token may outlive this object,
    // so the deleter checks `alive` before it touches a member.
    const std::shared_ptr<const void> watched(this, [this, alive = life_.watch()](const void*) {
        if (alive && projector_) projector_->setPlaying(false);
    });
    watched_ = watched;
    if (projector_) projector_->setPlaying(true);
    return watched;
}

void BackdropVideo::show(const std::optional<QString>& path) {
    // Listeners are called for every change of the stage, and a new light must not restart the
    // film.
    if (path_ == path) return;
    path_ = path;
    hasFailed_ = isFailureTold_ = false;
    picture_ = {};
    projector_.reset();
    if (path_) open();
    notifyListeners();
}

void BackdropVideo::open() {
    // Cleared before the projector exists, so that a failure it reports from then on isn't wiped
    // out.
    hasFailed_ = false;
    projector_ = std::make_unique<FilmProjector>(
        *path_, FilmProjector::Audience{.see =
                                            [this](const QImage& picture) {
                                                picture_ = picture;
                                                notifyListeners();
                                            },
                                        .fail = [this](const FilmFailure& failure) { fail(failure); }});
    projector_->setPlaying(!watched_.expired());
}

void BackdropVideo::fail(const FilmFailure& failure) {
    hasFailed_ = true;
    picture_ = {};
    notifyListeners();
    logLine("StageBackdropVideo", QStringLiteral("cannot play %1 (%2)").arg(*path_, failure.error));
    // A retry by watch() may fail again; the log gets each failure, the artist only the first for
    // a path.
    if (std::exchange(isFailureTold_, true) || !tellFailure_) return;
    const CommonMessages say = commonMessages();
    tellFailure_(say.couldNotLoadNameError(QFileInfo(*path_).fileName(),
                                           failure.reason.isNull() ? say.theFileIsDamagedOrOfAnotherKind() : failure.reason));
}

}  // namespace quillo
