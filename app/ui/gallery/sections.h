/*
 * Declares the state that the samples read and change, and the common signature that lets a table
 * hold their builders.
 */
#pragma once

#include <set>

#include "app/ui/gallery/clip_panel.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct SampleLayer {
    int id;
    QString name;
    int level = 1;
    bool visible = true;
};

std::vector<SampleLayer> sampleLayers();

/// Everything that one half of the gallery lets its visitor change.
struct GalleryState : ChangeNotifier {
    bool checked = true;
    bool collapsed = false;
    // Read as an id, an index or an option value depending on the section, so a choice made in one
    // place can match nothing in another.
    int chosen = 1;
    int taps = 0;
    TextController search{QStringLiteral("smile")};
    QString name = QStringLiteral("Left eye");
    std::set<int> ticked{1, 2};
    ValueNotifier<double> progress{0.4};
    ValueNotifier<double> number{0.3};
    SampleClips clips;
    QColor color{0x5472E4};
    QPointF stick{0.4, 0.3};
    QPointF point{0.6, 0.5};
    std::vector<SampleLayer> tree = sampleLayers();
    // Id of the layer whose name is being edited; 0 means none.
    int renaming = 0;

    template <class Change>
    void change(Change change) {
        // The change runs before the notification, so listeners see the new values, and they are
        // told once however many fields it sets.
        change();
        notifyListeners();
    }
};

/// The controls of one family in all their states.
using GallerySamples = View(GalleryState& state, const ThemeTokens& theme);
// GallerySamples is a function type, so these lines declare functions, not variables, and naming
// one twice is harmless.
GallerySamples sliderSamples, numberSamples, padSamples;
GallerySamples floatingSamples, tabSamples, toolCardSamples;
GallerySamples floatingSamples, tabSamples, toolCardSamples, tableSamples, pickerSamples;
GallerySamples sliderSamples, numberSamples, padSamples, curveSamples, chartSamples;
GallerySamples textSamples, buttonSamples, iconButtonSamples, fieldSamples, checkSamples, badgeSamples, progressSamples,
    headerSamples, groupSamples, cardSamples, listSamples, wholePanel;
GallerySamples stripSamples, swatchSamples, rowSamples, treeSamples;

struct GallerySection {
    const char* title;
    GallerySamples* build;
};
const std::vector<GallerySection>& gallerySections();

}  // namespace quillo
