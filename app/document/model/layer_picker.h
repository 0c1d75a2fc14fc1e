#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include <QPointF>

#include "app/document/model/layer_tree.h"

namespace quillo {

class DocumentState;

/// Finds the layer under the pointer. Picking again at the same place steps through the layers that lie
/// over each other there.
class LayerPicker {
public:
    /// Borrows the document. Only layers that pass the test are picked; without one, all are.
    explicit LayerPicker(DocumentState& document, std::function<bool(int)> canBePicked = {})
        : document_(document), canBePicked_(std::move(canBePicked)) {}

    /// The visible layers under a document point, top-most first.
    std::vector<int> layersAt(QPointF point) const;

    /// `zoom` is the view's scale, `now` the time in milliseconds; a step of -1 goes the other way.
    std::optional<int> cycle(QPointF point, double zoom, qint64 now, int step = 1);

private:
    struct Pick {
        std::vector<int> candidates;
        int index = 0;
        QPointF point;
        qint64 time = 0;
    };

    void collectAt(QPointF point, const LayerList& layers, std::vector<int>& found) const;
    bool isHit(const LayerNode& layer, QPointF point) const;

    DocumentState& document_;
    const std::function<bool(int)> canBePicked_;
    std::optional<Pick> last_;
};

}  // namespace quillo
