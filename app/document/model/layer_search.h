#pragma once

// Finds layers by name, in whatever script the artist writes: half-width and full-width letters, both
// kana, and Hangul that is not yet fully typed match each other.

#include <unordered_set>
#include <vector>

#include <QString>

#include "app/document/model/layer_tree.h"

namespace quillo {

struct SearchEntry {
    int id = 0;
    QString name;
    QString path;  // the names of the groups above it, joined with " / "
};

struct SearchMatch {
    SearchEntry entry;
    int score = 0;  // above 0
};

/// Every layer of the tree.
std::vector<SearchEntry> searchEntries(const LayerList& roots);

/// The best matches first; equally good ones stay in their order.
std::vector<SearchMatch> searchLayers(const QString& query, const std::vector<SearchEntry>& entries,
                                      std::size_t limit = 50);

/// What a filtered list shows: every match and every group that holds one.
std::unordered_set<int> searchFilter(const QString& query, const LayerList& roots);

}  // namespace quillo
