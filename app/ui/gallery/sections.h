#pragma once

#include "app/ui/gallery/clip_panel.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// Everything that one half of the gallery lets its visitor change.
struct GalleryState : ChangeNotifier {
    bool checked = true;
    bool collapsed = false;
    int chosen = 1;
    int taps = 0;
    TextController search{QStringLiteral("smile")};
    QString name = QStringLiteral("Left eye");
    ValueNotifier<double> progress{0.4};
    SampleClips clips;

    template <class Change>
    void change(Change change) {
        change();
        notifyListeners();
    }
};

/// The controls of one family in all their states.
using GallerySamples = View(GalleryState& state, const ThemeTokens& theme);
GallerySamples textSamples, buttonSamples, iconButtonSamples, fieldSamples, checkSamples, badgeSamples, progressSamples,
    headerSamples, groupSamples, cardSamples, listSamples, wholePanel;

struct GallerySection {
    const char* title;
    GallerySamples* build;
};
const std::vector<GallerySection>& gallerySections();

}  // namespace quillo
