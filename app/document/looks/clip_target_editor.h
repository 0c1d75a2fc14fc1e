#pragma once

#include <optional>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/base/shell_enums.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// Clips a layer to those that the artist selects, on the canvas or in a list, until they finish or leave the
/// workspace. The canvas shows each choice at once; all of it is one undo step. For a unified image it clips the images
/// that it is made of.
class ClipTargetEditor final : public ChangeNotifier, public EditorPart {
public:
    explicit ClipTargetEditor(EditorContext& context);

    /// The layer whose targets are being picked.
    std::optional<int> layer() const { return pick_ ? std::optional(pick_->layer) : std::nullopt; }
    /// Whether a click on the canvas may mean this one. While targets are picked, only what can be one.
    bool canBePicked(int layer) const;

    /// What is selected now counts too. Cancels a pick for another layer.
    void start(int layer);
    /// With nothing picked, the layer stays as it was.
    void finish();
    void cancel();
    /// Clips a layer to nothing.
    void clear(int layer);

    void reset() override;
    void dispose() override { reset(); }

private:
    struct Clipped {
        int image;
        std::vector<int> before;
    };
    struct Pick {
        int layer;
        AppMode workspace;  // only there is it seen that a pick is on
        std::vector<Clipped> images;
        Subscription selection;
    };

    void addTargets(int layer, OrderedSet<int>& targets) const;
    void followSelection();
    void show(int image, const std::vector<int>& targets);
    std::optional<Pick> end();
    ValueNotifier<std::vector<int>>& targetsOf(int image) const;

    EditorContext& context_;
    std::optional<Pick> pick_;
    Subscription finishWhenAsked_;
    Subscription finishWhenLeft_;
};

}  // namespace quillo
