/*
 * The maths of an item's place: it leads points between the stage's pixels and those of the item's
 * document, fits content into a container, snaps angles and converts the stage's light into an
 * item's view. toStage() and documentPointOf() undo each other, so a change to one needs the same
 * change in the other. Hit tests and lighting both go through documentPointOf().
 */
#include "app/stage/scene/item_transform.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <QtMath>

namespace quillo {

namespace {

constexpr double kQuarter = std::numbers::pi / 2;
constexpr double kSnap = std::numbers::pi / 36;  // 5 degrees

QPointF turned(QPointF point, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {point.x() * c - point.y() * s, point.x() * s + point.y() * c};
}

// Makes a vector of the angles, with y pointing down, turns it in the plane of the stage and reads
// the angles back. Yaw 0 and pitch 60 turned by -90 degrees give yaw -60 and pitch 0.
void turnDirection(StageLight& light, double angle) {
    const double yaw = qDegreesToRadians(light.yaw), pitch = qDegreesToRadians(light.pitch);
    const QPointF across = turned({std::sin(yaw) * std::cos(pitch), -std::sin(pitch)}, angle);
    light.yaw = qRadiansToDegrees(std::atan2(across.x(), std::cos(yaw) * std::cos(pitch)));
    // Rounding can leave the sine a little beyond 1, where asin gives NaN.
    light.pitch = qRadiansToDegrees(std::asin(std::clamp(-across.y(), -1.0, 1.0)));
}

}  // namespace

bool StageItemState::operator==(const StageItemState& other) const {
    const auto rest = [](const StageItemState& state) {
        return std::tie(state.name, state.position, state.rot, state.z, state.visible, state.mocap, state.hotkeys);
    };
    // Resizing multiplies the scale by ratios, so it may come back off in its last digits; hence
    // the tolerance. A new field has to join the tie, or its changes go unnoticed.
    return qFuzzyCompare(scale, other.scale) && rest(*this) == rest(other);
}

QTransform StageItemTransform::toStage() const {
    // QTransform applies the last call first: the document's middle goes to the origin, then it is
    // scaled, turned and moved to its place.
    const QPointF middle = centre();
    QTransform transform;
    transform.translate(middle.x(), middle.y());
    transform.rotateRadians(rot);
    transform.scale(scale, scale);
    transform.translate(-document.width() / 2, -document.height() / 2);
    return transform;
}

QPointF StageItemTransform::documentPointOf(QPointF stagePoint) const {
    const QPointF middle = centre();
    return (turned(stagePoint - middle, -rot) + middle - position) / scale;
}

bool StageItemTransform::contains(QPointF stagePoint) const {
    const QPointF point = documentPointOf(stagePoint);
    // The edges belong to the item. A default QSizeF is -1 by -1, so an item that shows nothing
    // contains no point.
    return point.x() >= 0 && point.y() >= 0 && point.x() <= document.width() && point.y() <= document.height();
}

void StageItemTransform::scaleTo(double next) {
    // Read before the scale changes, because centre() depends on it.
    const QPointF middle = centre();
    scale = std::clamp(next, kSmallestItem, kLargestItem);
    position = middle - QPointF(document.width(), document.height()) * scale / 2;
}

FittedContent fitCentered(QSizeF container, QSizeF content) {
    const double scale =
        std::min({1.0, container.width() / content.width(), container.height() / content.height()});
    const QSizeF left = container - content * scale;
    return {scale, {left.width() / 2, left.height() / 2}};
}

double snapRotation(double radians) {
    const double nearest = std::round(radians / kQuarter) * kQuarter;
    return std::abs(radians - nearest) <= kSnap ? nearest : radians;
}

StageLighting lightingForItem(const StageLighting& lighting, QSizeF stage, const StageItemTransform& item, double z) {
    const StageItemTransform whole{.document = stage};
    if ((item == whole && z == 0) || item.document.isEmpty() || !(item.scale > 0) || !(stage.width() > 0)) return lighting;
    const double width = item.document.width(), height = item.document.height();
    // The stage's width in widths of the item: 1000 pixels over an item 500 pixels wide give 2.
    // Depths are told in such widths and grow by it.
    const double ratio = stage.width() / (width * item.scale);
    StageLighting seen = lighting;
    for (StageLight& light : seen.lights) {
        // Places run from -1 to 1 and focus points from 0 to 1, so each is brought to stage pixels
        // first.
        const QPointF place = item.documentPointOf(
            {(light.x + 1) / 2 * stage.width(), (light.y + 1) / 2 * stage.height()});
        light.x = place.x() * 2 / width - 1;
        light.y = place.y() * 2 / height - 1;
        const QPointF focus = item.documentPointOf({light.focusX * stage.width(), light.focusY * stage.height()});
        light.focusX = focus.x() / width;
        light.focusY = focus.y() / height;
        // Seen from an item that turned one way, the light turned the other way.
        if (item.rot != 0) turnDirection(light, -item.rot);
        light.lightZ = (light.lightZ + z) * ratio;
    }
    seen.depthExtent *= ratio;
    return seen;
}

}  // namespace quillo
