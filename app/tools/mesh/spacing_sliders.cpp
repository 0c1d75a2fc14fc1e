/*
 * Makes three sliders that edit one MeshSpacing, taking their limits from the settings. Nothing is
 * stored here: a change produces a whole new spacing for `onChanged`, and the caller has to keep
 * it and build the sliders again with it.
 */
#include "app/tools/mesh/spacing_sliders.h"

#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/ui/kit/number_slider.h"

namespace quillo {

Views spacingSliders(const QWidget* context, const AdaptiveMeshSettings& settings, const MeshSpacing& now,
                     Callback<void(const MeshSpacing&)> onChanged) {
    // One member pointer picks the same field from the present, lowest and highest spacing.
    // Writing goes through a separate function, since two of the fields are changed by setters of
    // MeshSpacing rather than directly.
    const auto slider = [&](QString label, double MeshSpacing::*value, int decimals, void (*set)(MeshSpacing&, double)) {
        return KNumberSlider::Props{.label = std::move(label),
                                    .value = now.*value,
                                    .min = settings.lowest.*value,
                                    .max = settings.highest.*value,
                                    .format = {.decimals = decimals},
                                    .logarithmic = true,
                                    .onChanged = [now, set, onChanged](double chosen) {
                                        // `now` was copied into the handler, so the two other
                                        // values are those of the last build, and the caller's
                                        // object need not outlive it.
                                        MeshSpacing spacing = now;
                                        set(spacing, chosen);
                                        onChanged(spacing);
                                    }};
    };
    return alignedSliders(
        context, {slider(commonMessages().padding(), &MeshSpacing::padding, 0,
                         [](MeshSpacing& all, double value) { all.padding = value; }),
                  slider(canvasMessages().spacing(), &MeshSpacing::minSpacing, 1,
                         [](MeshSpacing& all, double value) { all.setMinSpacing(value); }),
                  slider(canvasMessages().fill(), &MeshSpacing::maxSpacing, 0,
                         [](MeshSpacing& all, double value) { all.setMaxSpacing(value); })});
}

}  // namespace quillo
