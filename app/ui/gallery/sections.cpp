#include "app/ui/gallery/sections.h"

namespace quillo {

const std::vector<GallerySection>& gallerySections() {
    static const std::vector<GallerySection> sections{
        {"Texts", textSamples},
        {"Buttons", buttonSamples},
        {"Icon buttons", iconButtonSamples},
        {"Fields", fieldSamples},
        {"Checks", checkSamples},
        {"Badges and marks", badgeSamples},
        {"Headers", headerSamples},
        {"Groups and strips", groupSamples},
        {"Cards", cardSamples},
        {"Progress", progressSamples},
        {"Long lists", listSamples},
        {"A whole panel", wholePanel},
    };
    return sections;
}

}  // namespace quillo
