#pragma once

#include <optional>

#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class DocumentState;
class LayerNode;

/// The layer that the section shows: the one that is being clipped, else the one that was selected first.
int currentLayerOf(EditorContext& session);  // -1 for none

/// What the chosen layer is, where it lies, and the blend mode and opacity of the images that are selected.
class LayerFactsPanel final : public Panel {
public:
    explicit LayerFactsPanel(EditorContext& session) : session_(session) {}

protected:
    View build() override;

private:
    QRect areaOf(const LayerNode& layer);
    Views looks(double labelWidth);
    std::vector<int> chosenImages();

    EditorContext& session_;
};

/// What the chosen layer is clipped to, and how that is changed.
class LayerClipPanel final : public Panel {
public:
    explicit LayerClipPanel(EditorContext& session) : session_(session) {}

protected:
    View build() override;

private:
    EditorContext& session_;
};

/// The card of the control dock with both.
class LayerSection final : public Panel {
public:
    explicit LayerSection(EditorContext& session) : session_(session) {}

protected:
    View build() override;

private:
    EditorContext& session_;
};

}  // namespace quillo
