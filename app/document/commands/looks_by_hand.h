#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "app/document/commands/layer_look_command.h"

namespace quillo {

/// Which looks of layers the artist has switched by hand since it was last cleared: `document.part<LooksByHand>()`.
/// What expressions, poses and clips change of them doesn't count.
class LooksByHand {
public:
    using Switches = std::vector<std::shared_ptr<const LookSwitch>>;

    void add(std::shared_ptr<const LookSwitch> made) { switches_.push_back(std::move(made)); }
    /// False when it was cleared meanwhile.
    bool takeBack(const std::shared_ptr<const LookSwitch>& made) { return std::erase(switches_, made) > 0; }

    template <class Look>
    bool hasSwitched(int layer, std::optional<Look> LayerLookValues::*look) const {
        return std::ranges::any_of(switches_, [&](const auto& made) { return made->layer == layer && made->to.*look; });
    }

    const Switches& switches() const { return switches_; }
    void set(Switches switches) { switches_ = std::move(switches); }

private:
    Switches switches_;
};

}  // namespace quillo
