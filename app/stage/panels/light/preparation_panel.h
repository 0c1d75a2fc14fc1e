#pragma once

#include "app/stage/panels/light/light_panel.h"

namespace quillo {

/// Gives documents the relief that light falls on, in the quality that the artist chooses.
class LightPreparationPanel final : public Panel {
public:
    explicit LightPreparationPanel(const LightServices& services) : with_(services) {}

protected:
    View build() override;

private:
    View states();
    View qualities();
    View actions();
    QString status() const;

    std::optional<DepthEncoder> documentEncoder() const;
    /// Its model is there, or a relief that was made with it.
    bool isAtHand(DepthEncoder encoder) const;
    /// None while nothing is at hand.
    std::optional<DepthEncoder> chosenEncoder() const;
    bool hasCachedBake() const;
    void choose(DepthEncoder encoder);
    /// Attaches what was baked before, or bakes.
    void prepare();
    Task<> bakeAll();

    const LightServices with_;
    std::optional<DepthEncoder> picked_;
    LifetimeGuard guard_;
};

}  // namespace quillo
