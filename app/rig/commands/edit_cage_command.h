#pragma once

#include <optional>
#include <set>

#include "app/document/commands/document_command.h"
#include "app/rig/commands/bound_points.h"
#include "app/rig/commands/cage_retrofit_service.h"
#include "app/rig/model/cage.h"

namespace quillo {

/// What the artist draws of a cage.
struct CageShape {
    std::vector<QPointF> points{};
    std::vector<CageEdge> edges{};
    std::set<int> breakpoints{};
    std::vector<int> handleIds{};  // points that keep theirs keep what is bound to them

    static CageShape of(const Cage& cage) {
        return {cage.controlPoints(), cage.edges(), cage.breakpoints(), cage.handleIds()};
    }
    bool operator==(const CageShape&) const = default;
};

/// Gives a layer's first cage another shape. What was made for the old one is carried over: keyframes and
/// the pose on screen keep their drawing, and BoundPoints keeps what is bound to its points.
///
/// To prepare the new cage in the background first, prepare editedCage(), and push the command only while
/// isUpToDate() holds.
class EditCageCommand final : public DocumentCommand {
public:
    EditCageCommand(DocumentState& document, CageRetrofitService& retrofit, int layerId, CageShape shape);

    /// The new cage at rest; none for a layer without a cage.
    const std::optional<Cage>& editedCage() const { return newCage_; }
    /// False when the layer has no cage, or when its cage or keyframes were edited after this command was made.
    bool isUpToDate() const;

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override { return {layerId_}; }

private:
    void putCage(const Cage& cage);
    void carryOver();
    void fitLivePose();

    DocumentState& document_;
    CageRetrofitService& retrofit_;
    const int layerId_;

    std::optional<Cage> oldCage_;
    std::optional<Cage> newCage_;  // from the first apply on in the pose that was fitted

    // Until the first apply.
    CageRetrofitSnapshot toCarryOver_;
    std::optional<std::vector<float>> livePose_;  // the layer's vertices, unless its cage is at rest

    std::vector<StoredDeltas> oldLists_;
    std::optional<std::vector<StoredDeltas>> newLists_;  // since the first apply
    BoundPoints boundBefore_;
};

}  // namespace quillo
