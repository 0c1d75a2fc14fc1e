/*
 * Turns the fit reports of a cage edit into one notice for the artist. The subscription taken in
 * the constructor calls tell(), which goes on only if the service's latest edit differs from the
 * one last seen and has reports. retrofitNotice() then builds the text from the worst report and
 * the count of degraded ones, with assetName() making keys readable. Dismissing the notice leads
 * back to the service until dispose() is called.
 */
#include "app/shell/editor/retrofit_notices.h"

#include <algorithm>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/rig/training/kernel_trainer.h"

namespace quillo {

namespace {

/// Far enough from the drawing that the artist sees it.
bool isDegraded(const FitReport& report) {
    // The bounds themselves still pass: rms 1 with maximum 3 is not degraded, rms 0.4 with maximum
    // 3.5 is.
    return report.rmsError > 1 || report.maxError > 3 || report.uncoveredCount > 0;
}

// The index is the distance from the start of the list, which works only while the loop takes
// keyframes by reference.
std::optional<QString> poseNameOf(DocumentState& document, QStringView id) {
    for (const auto& [layer, keyframes] : document.part<PoseKeyframeStore>().lists())
        for (const PoseKeyframe& keyframe : keyframes)
            if (keyframe.id == id) return poseKeyframeName(keyframe, int(&keyframe - keyframes.data()));
    return std::nullopt;
}

/// What people call it; see StoredDeltas::key().
QString assetName(DocumentState& document, const QString& key) {
    const PoseMessages say = poseMessages();
    // Cuts at the first colon only, so pose:a:b gives the id a:b.
    const QString id = key.section(u':', 1);
    if (key.startsWith(u"expr:")) {
        if (const auto* expression = document.part<ExpressionList>().findById(id))
            return say.expressionNameLowerText(expression->name);
    } else if (key.startsWith(u"pose:")) {
        if (const auto name = poseNameOf(document, id)) return say.poseName(*name);
    } else if (key.startsWith(u"override:")) {
        if (const auto name = poseNameOf(document, id)) return say.poseNameChildOverride(*name);
    } else if (key.startsWith(u"anim:")) {
        for (const AnimationClip* clip : document.part<ClipStore>().allClips())
            for (const ClipKey& each : clip->keys)
                if (each.id == id)
                    return motionMessages().clipClipKeySecondsS(clip->name, QString::number(each.t / 1000, 'f', 1));
    }
    // Also reached when the prefix is known but its id is not found.
    return key;
}

}  // namespace

Notice retrofitNotice(DocumentState& document, const CageRetrofitService::LayerReports& edit, bool isTrained) {
    const PoseMessages say = poseMessages();
    const LayerNode* const layer = document.layers.layerNodeById(edit.layerId);
    // Needs at least one report, since worst is dereferenced below; tell() returns early on an
    // empty list.
    const auto worst = std::max_element(edit.reports.begin(), edit.reports.end(), [](const auto& a, const auto& b) {
        return a.second.rmsError < b.second.rmsError;
    });
    const auto degraded = std::count_if(edit.reports.begin(), edit.reports.end(),
                                        [](const auto& report) { return isDegraded(report.second); });

    QStringList parts{
        say.cageEditRefit(layer ? layer->name : u'#' + QString::number(edit.layerId), qint64(edit.reports.size())),
        say.worstAssetRms(assetName(document, worst->first), QString::number(worst->second.rmsError, 'f', 1))};
    if (degraded > 0) parts += say.countDegraded(qint64(degraded));
    if (isTrained) parts += say.kernelFitIsStale();
    return {.message = parts.join(QStringLiteral(" · ")),
            .level = degraded > 0 ? AppNoticeKind::warning : AppNoticeKind::info,
            .key = QStringLiteral("retrofit:%1").arg(edit.layerId)};
}

// The subscription is declared as the last member, so what tell() uses exists before listening
// starts.
RetrofitNotices::RetrofitNotices(EditorContext& session, NoticeCentre& notices)
    : session_(session),
      notices_(notices),
      reports_(session.part<CageRetrofitService>().listen([this] { tell(); })) {}

void RetrofitNotices::dispose() {
    guard_.renew();  // a notice may outlive its document
    reports_.reset();
}

/// Each cage edit once, however often its reports are mentioned.
void RetrofitNotices::tell() {
    auto& service = session_.part<CageRetrofitService>();
    const auto& latest = service.latest();
    // The exchange stores the latest edit even when nothing is shown. If it was empty in between,
    // an equal edit is told again.
    if (std::exchange(told_, latest) == latest || !latest || latest->reports.empty()) return;
    Notice notice = retrofitNotice(session_.document, *latest, session_.part<KernelTrainer>().isReady());
    // The layer id is copied because latest refers to the service's own state, which may have
    // moved on by the time of dismissal.
    notice.onDismissed = [&service, layer = latest->layerId, alive = guard_.watch()] {
        if (alive) service.dismissReport(layer);
    };
    notices_.showNotice(std::move(notice));
}

}  // namespace quillo
