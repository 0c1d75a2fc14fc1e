/*
 * Pairs each section title with the function that builds its samples, in one fixed table that
 * callers read by reference. A new section needs a builder declared in sections.h and an entry
 * here.
 */
#include "app/ui/gallery/sections.h"

namespace quillo {

const std::vector<GallerySection>& gallerySections() {
    // Built on the first call and kept until the program ends, so the returned reference stays
    // valid and later calls cost no new table.
    static const std::vector<GallerySection> sections{
        {"Texts", textSamples},
        {"Buttons", buttonSamples},
        {"Icon buttons", iconButtonSamples},
        {"Fields", fieldSamples},
        {"Checks", checkSamples},
        {"Sliders", sliderSamples},
        {"Numbers", numberSamples},
        {"Knobs and pads", padSamples},
        {"Curves", curveSamples},
        {"Charts", chartSamples},
        {"Badges and marks", badgeSamples},
        {"Headers", headerSamples},
        {"Groups and strips", groupSamples},
        {"Cards", cardSamples},
        {"Progress", progressSamples},
        {"Strips", stripSamples},
        {"Swatches, toggles and pads", swatchSamples},
        {"Rows", rowSamples},
        {"Trees", treeSamples},
        {"Menus and dialogs", floatingSamples},
        {"Document tabs", tabSamples},
        {"Tool cards", toolCardSamples},
        {"Tables", tableSamples},
        {"Pickers and text rows", pickerSamples},
        {"Long lists", listSamples},
        {"A whole panel", wholePanel},
    };
    return sections;
}

}  // namespace quillo
