/*
 * Makes the pictures and letter badges that stand for an expression in lists. A picture is the
 * expression's thumbnail cropped to the area that expressions move, which is worked out from the
 * document at each call. The badges are found by searching the document's key packages, pairs and
 * clips. Nothing here watches the data, so the panel that shows these views has to.
 */
#include "app/rig/panels/parts/expression_parts.h"

#include <algorithm>
#include <cmath>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/pictures.h"

namespace quillo {

namespace {

/// The layers that some expression moves.
QRectF movedArea(DocumentState& document) {
    QRectF area;
    OrderedSet<int> layers;
    // A layer counts as soon as one of its deltas in one expression is not zero. Entries made of
    // zeros alone would otherwise widen the area to layers that stay still.
    for (const ExpressionKeyframe& expression : document.part<ExpressionList>().expressions())
        for (const auto& [layer, deltas] : expression.deltas)
            if (std::ranges::any_of(deltas, [](QPointF delta) { return !delta.isNull(); })) layers.insert(layer);
    // An expression can still name a layer that is no longer in the document; such ids are
    // skipped.
    for (const int id : layers)
        if (const LayerNode* layer = document.layers.layerNodeById(id))
            area |= QRectF(layer->x, layer->y, layer->width * layer->scale, layer->height * layer->verticalScale());
    return area;
}

// Shared by expressions and head directions, so that an attached clip looks the same for both.
View triggerBadge(bool isLit, const QWidget* context) {
    return view<KLetterBadge>({.label = QStringLiteral("A"),
                               .color = appThemeTokensOf(context).colors.badgeAnimation,
                               .active = isLit,
                               .tooltip = isLit ? poseMessages().animationAttached() : poseMessages().noAnimationAttached()});
}

}  // namespace

QRectF faceAreaOf(DocumentState& document) {
    constexpr double kRoom = 1.25;  // around what moves
    const LayerDocument* const tree = document.layers.document();
    if (!tree) return {};
    const QRectF all(0, 0, tree->width, tree->height);
    // Parts of layers that stick out of the document are cut off, as the picture can't show them.
    const QRectF moved = movedArea(document) & all;
    // The longer side with a quarter more room, but never longer than the document's shorter side.
    // In a document of 1000 by 800, an area from (400, 0) to (600, 300) gives 1.25 * 300 = 375.
    const double side = std::min(kRoom * std::max(moved.width(), moved.height()), std::min(all.width(), all.height()));
    // With nothing that moves, the whole document is the face. This also keeps an empty document
    // from reaching the divisions below.
    if (!(side > 0)) return {0, 0, 1, 1};
    QRectF face(0, 0, side, side);
    face.moveCenter(moved.center());
    // Pushes the square back inside the document instead of shrinking it. In the example the left
    // edge is 500 - 187.5 = 312.5 and the top, 150 - 187.5 = -37.5, becomes 0. The result is
    // (0.3125, 0, 0.375, 0.46875): unequal shares, but a square in pixels. The upper limits can't
    // be negative, since the side fits both ways.
    face.moveLeft(std::clamp(face.left(), 0.0, all.width() - side));
    face.moveTop(std::clamp(face.top(), 0.0, all.height() - side));
    return {face.x() / all.width(), face.y() / all.height(), side / all.width(), side / all.height()};
}

QPixmap expressionPicture(EditorContext& session, const ExpressionKeyframe* expression) {
    if (!expression) return {};
    const QImage picture = session.part<ExpressionThumbnails>().request(*expression);
    if (picture.isNull()) return {};
    const QRectF face = faceAreaOf(session.document);
    // The shares are applied to the thumbnail's own size, which need not be that of the document.
    // Rounding outwards to whole pixels keeps the edges of the face.
    return QPixmap::fromImage(picture.copy(QRectF(face.x() * picture.width(), face.y() * picture.height(),
                                                  face.width() * picture.width(), face.height() * picture.height())
                                               .toAlignedRect()));
}

View expressionThumbnail(EditorContext& session, const ExpressionKeyframe* expression, double side) {
    return view<KImageTile>({.side = side,
                             .image = expressionPicture(session, expression),
                             .label = expression ? expression->name : QString()});
}

Views expressionBadges(EditorContext& session, const QString& id, const QWidget* context) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    DocumentState& document = session.document;
    const PoseMessages say = poseMessages();
    const bool hasKey = document.part<KeyPackageList>().countExpressionUses(id) > 0;
    const bool hasPair = std::ranges::any_of(document.part<PairList>().pairs(),
                                             [&](const MatchedPair& pair) { return pair.exprId == id; });
    // The type is checked along with the id, so a clip that something else starts does not light
    // the badge, even if it still holds this expression's id.
    const bool hasClip =
        std::ranges::any_of(document.part<ClipStore>().allClips(), [&](const AnimationClip* clip) {
            return clip->triggerSettings.type == AnimTrigger::expression && clip->triggerSettings.exprId == id;
        });
    return {view<KLetterBadge>({.label = QStringLiteral("K"),
                                .color = theme.colors.badgeKey,
                                .active = hasKey,
                                .tooltip = hasKey ? say.boundToAKeyPackage() : say.notBoundToAKeyPackage()}),
            view<KLetterBadge>({.label = QStringLiteral("M"),
                                .color = theme.colors.badgeMocap,
                                .active = hasPair,
                                .tooltip = hasPair ? say.pairedWithAMocapKeyframe() : say.noMocapKeyframePaired()}),
            triggerBadge(hasClip, context)};
}

View headTriggerBadge(EditorContext& session, QPointF direction, const QWidget* context) {
    const bool isLit = std::ranges::any_of(session.document.part<ClipStore>().allClips(), [&](const AnimationClip* clip) {
        const ClipTriggerSettings& trigger = clip->triggerSettings;
        // The radius itself still counts: a trigger at (0.5, 0) with radius 0.25 is lit for a head
        // at (0.25, 0), but not for one at (0.2, 0).
        const QPointF way = trigger.dir - direction;
        return trigger.type == AnimTrigger::motion && std::hypot(way.x(), way.y()) <= trigger.radius;
    });
    return triggerBadge(isLit, context);
}

}  // namespace quillo
