#pragma once

// The rows of the layers panel, from top to bottom.

#include <optional>
#include <unordered_set>
#include <vector>

#include <QString>

#include "app/ui/kit/row.h"

namespace quillo {

class DocumentState;

struct LayerRow {
    enum class Kind : std::uint8_t {
        layer,
        editorGroup,  // layers that the artist keeps together
        heading,      // over some of the layers of such a group
    };

    Kind kind = Kind::layer;
    int layer = 0;
    std::size_t key = 0;  // tells it from other rows of the same layer, whatever is folded
    int level = 0;
    KRowFold fold = KRowFold::leaf;
    QString group{};             // of an editor group's row, its id
    QString title{};             // of all but layers
    std::vector<int> members{};  // that are listed below a group or a heading

    bool operator==(const LayerRow&) const = default;
};
using LayerRows = std::vector<LayerRow>;

/// The layers that a search lets through; none for no search.
using LayerFilter = std::optional<std::unordered_set<int>>;

/// The tree as the artwork file built it. Members of unified images and layers that follow a pose layer stand below
/// these too. With a filter everything is unfolded.
LayerRows treeRows(DocumentState& document, const std::unordered_set<int>& open, const LayerFilter& filter);

/// The artist's groups, and then the image layers that are in none.
LayerRows editorGroupRows(DocumentState& document, const std::unordered_set<QString>& open, const LayerFilter& filter);

/// The name that a group shows.
QString editorGroupTitle(DocumentState& document, const QString& group);

/// The groups above a layer, the outermost first.
std::vector<int> groupsAbove(const DocumentState& document, int layer);

}  // namespace quillo
