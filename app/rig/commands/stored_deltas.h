#pragma once

#include <span>
#include <vector>

#include <QPointF>
#include <QString>

namespace quillo {

class DocumentState;

/// One of the lists that hold an offset for each control point of a layer's first cage.
struct StoredDeltas {
    enum class Holder {
        expression,
        pose,          // a pose keyframe of the layer itself
        poseOverride,  // what a pose keyframe of another layer adds to the layer
        eye,
        clipKey,
        face,         // the rig as it was captured with a tracked face
        calibration,  // what a sample of the tracker's calibration is to give
        authored,     // the own shape of a bound layer
        unkeyed,      // what was sculpted and taken into no key
    };
    Holder holder = Holder::authored;
    QString id{};          // of the expression, the keyframe, the clip key or the face; a calibration's place
    QString clipId{};      // of a clip key
    int poseLayerId = -1;  // of a pose override
    std::vector<QPointF> deltas{};

    /// "expr:<id>", "pose:<id>", "override:<id>", "eye:<id>", "anim:<id>" or "baseline"; empty for the tracker's.
    QString key() const;

    friend bool operator==(const StoredDeltas&, const StoredDeltas&) = default;
};

/// All such lists of a layer, in the order of `Holder`.
std::vector<StoredDeltas> storedDeltasOfLayer(DocumentState& document, int layerId);

/// Puts the lists back into their places; those whose place is gone are left out. Each store tells of the
/// change once.
void putStoredDeltas(DocumentState& document, int layerId, std::span<const StoredDeltas> lists);

}  // namespace quillo
