#pragma once

#include <optional>

#include <QPointF>
#include <QRectF>
#include <QString>
#include <QTransform>

#include "app/stage/model/stage_lighting.h"

namespace quillo {

inline constexpr double kSmallestItem = 0.05;  // scales
inline constexpr double kLargestItem = 10;

/// What the artist decides about an item.
struct StageItemState {
    std::optional<QString> name{};
    QPointF position{};  // of the top left corner, in pixels of the stage
    double scale = 1;
    double rot = 0;  // radians, about the middle
    double z = 0;    // how far back it stands, in stage widths
    bool visible = true;
    bool mocap = false;   // follows the tracked face
    bool hotkeys = true;  // hears keys while another document is in front

    /// Places are compared as finely as they can be computed.
    bool operator==(const StageItemState& other) const;
};

/// Where an item stands on the stage, in its pixels. It is scaled from its top left corner and turned about its middle.
struct StageItemTransform {
    QPointF position{};
    double scale = 1;
    double rot = 0;      // radians
    QSizeF document{};   // empty for an item that shows nothing

    QRectF box() const { return {position, document * scale}; }  // not turned
    QPointF centre() const { return box().center(); }
    /// From the item's document to the stage.
    QTransform toStage() const;
    QPointF documentPointOf(QPointF stagePoint) const;
    bool contains(QPointF stagePoint) const;

    /// The same place and turn about the same middle.
    void scaleTo(double scale);

    bool operator==(const StageItemTransform&) const = default;
};

struct FittedContent {
    double scale;
    QPointF offset;
};
/// Makes the content as small as the container needs, never larger, and centres it.
FittedContent fitCentered(QSizeF container, QSizeF content);

/// An angle that is nearly a quarter turn becomes one.
double snapRotation(double radians);

/// The stage's light as it falls on an item's document. `z` is how far behind the stage's front it stands.
StageLighting lightingForItem(const StageLighting& lighting, QSizeF stage, const StageItemTransform& item, double z);

}  // namespace quillo
