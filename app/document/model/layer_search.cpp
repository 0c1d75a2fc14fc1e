/*
 * Ranks layers by how well their names fit a query, or gives the set of layers to show for it.
 * searchEntries() flattens the tree into names with group paths, searchLayers() scores and sorts
 * them, and searchFilter() uses both and adds the groups above the matches. Matcher tries its
 * kinds of match from strict to loose and takes the first that holds. Its match methods read
 * name_, which score() overwrites for each entry, so they must run after that.
 */
#include "app/document/model/layer_search.h"

#include <algorithm>
#include <limits>
#include <optional>

#include <QHash>

#include "app/document/model/search_text.h"

namespace quillo {

namespace {

// A group comes before its children, and its name joins only their path: a layer in B within A
// gets the path A / B.
void collectEntries(const LayerList& layers, const QString& path, std::vector<SearchEntry>& entries) {
    for (const auto& layer : layers) {
        entries.push_back({layer->id, layer->name, path});
        if (const auto* group = layerAs<GroupLayer>(layer.get())) {
            const QString inside = path.isEmpty() ? group->name : path + QLatin1StringView(" / ") + group->name;
            collectEntries(group->children, inside, entries);
        }
    }
}

/// Compares one query with many layers.
class Matcher {
public:
    explicit Matcher(const QString& query) { prepareSearchText(query, query_); }

    bool canMatch() const { return query_.tokenCount() > 0; }

    /// 0 for no match.
    int score(const SearchEntry& entry) {
        prepareSearchText(entry.name, name_);
        const int nameTokens = int(name_.tokenCount());
        if (name_.normalised == query_.normalised) return 1000;
        // Longer names lose a point a word. For the words blue sky, a name of blue, sky and large
        // gets 800 + 3 + 3 + 2 - 3 = 805; for sky blue it falls through to the next line and gets
        // 600 + 3 * 2 - 3 = 603.
        if (const auto bonus = orderedMatch()) return 800 + *bonus - nameTokens;
        if (const auto equal = unorderedMatch(nullptr)) return 600 + 3 * *equal - nameTokens;
        if (name_.joined.find(query_.joined) != name_.joined.npos) {
            return 400 - int(std::min<std::size_t>(name_.joined.size() - query_.joined.size(), 99));
        }
        if (!entry.path.isEmpty()) {
            if (const auto equal = unorderedMatch(&preparedPath(entry.path))) return 300 + 3 * *equal - nameTokens;
        }
        const std::size_t window = shortestWindow();
        // Three letters spread over six give 100 + 100 * 3 / 6 = 150.
        return window ? 100 + int(std::min<std::size_t>(100 * query_.joined.size() / window, 99)) : 0;
    }

private:
    /// Every word of the query begins a word of the name, in the same order. Gives what exact and
    /// neighbouring words add.
    std::optional<int> orderedMatch() const {
        int bonus = 0;
        std::size_t next = 0;
        std::size_t lastMatch = 0;
        for (std::size_t i = 0; i < name_.tokenCount() && next < query_.tokenCount(); ++i) {
            const auto word = name_.token(i);
            if (!word.starts_with(query_.token(next))) continue;
            if (word == query_.token(next)) bonus += 3;
            // Compared before lastMatch moves on. Without next > 0, a first match at word 1 would
            // count as the neighbour of the initial 0.
            if (next > 0 && i == lastMatch + 1) bonus += 2;
            lastMatch = i;
            ++next;
        }
        return next == query_.tokenCount() ? std::optional(bonus) : std::nullopt;
    }

    /// Every word of the query begins a word of its own in the name or the path. Gives the number of
    /// exact ones.
    std::optional<int> unorderedMatch(const SearchText* path) {
        const std::size_t nameTokens = name_.tokenCount();
        const std::size_t count = nameTokens + (path ? path->tokenCount() : 0);
        if (count < query_.tokenCount()) return std::nullopt;
        // Marks the words already taken, so a query with the same word twice needs two of them.
        // Indices from nameTokens on mean the path: after a name of 2 words, 3 is the path's word
        // 1.
        used_.assign(count, false);
        int exact = 0;
        for (std::size_t q = 0; q < query_.tokenCount(); ++q) {
            const auto wanted = query_.token(q);
            std::size_t i = 0;
            std::u32string_view word;
            for (; i < count; ++i) {
                word = i < nameTokens ? name_.token(i) : path->token(i - nameTokens);
                if (!used_[i] && word.starts_with(wanted)) break;
            }
            if (i == count) return std::nullopt;
            used_[i] = true;
            exact += word == wanted;
        }
        return exact;
    }

    /// The length of the shortest part of the name that holds the query's letters in order; 0 for none.
    std::size_t shortestWindow() const {
        const std::u32string& name = name_.joined;
        const std::u32string& letters = query_.joined;
        // A single letter would make a window of 1 and score 199 wherever it occurs, so it counts
        // as no match.
        if (letters.size() < 2) return 0;
        std::size_t shortest = 0;
        // Each start takes the nearest letters that follow: for ac in abcac the start at 0 gives a
        // length of 3, the one at 3 gives 2.
        for (std::size_t start = name.find(letters[0]); start != name.npos; start = name.find(letters[0], start + 1)) {
            std::size_t end = start;
            for (std::size_t i = 1; i < letters.size() && end != name.npos; ++i) end = name.find(letters[i], end + 1);
            if (end == name.npos) break;  // later starts can't do better
            const std::size_t length = end - start + 1;
            if (!shortest || length < shortest) shortest = length;
        }
        return shortest;
    }

    // The reference holds only until the next insert, which may move the entries of the hash;
    // score() uses it at once.
    const SearchText& preparedPath(const QString& path) {
        const auto found = paths_.find(path);
        if (found != paths_.end()) return *found;
        SearchText text;
        prepareSearchText(path, text);
        return *paths_.insert(path, std::move(text));
    }

    SearchText query_;
    SearchText name_;
    std::vector<bool> used_;
    QHash<QString, SearchText> paths_;  // many layers share one
};

/// Adds the groups that hold a match; true when the layers do.
bool addContainers(const LayerList& layers, std::unordered_set<int>& shown) {
    bool hasMatch = false;
    for (const auto& layer : layers) {
        // The recursion also enters groups that match themselves, since groups inside them may
        // hold matches too. The insert comes before the check below, so that a group added here
        // counts for its parent.
        if (const auto* group = layerAs<GroupLayer>(layer.get()); group && addContainers(group->children, shown)) {
            shown.insert(group->id);
        }
        hasMatch |= shown.contains(layer->id);
    }
    return hasMatch;
}

}  // namespace

std::vector<SearchEntry> searchEntries(const LayerList& roots) {
    std::vector<SearchEntry> entries;
    collectEntries(roots, {}, entries);
    return entries;
}

std::vector<SearchMatch> searchLayers(const QString& query, const std::vector<SearchEntry>& entries,
                                      std::size_t limit) {
    std::vector<SearchMatch> matches;
    Matcher matcher(query);
    if (!matcher.canMatch()) return matches;
    for (const SearchEntry& entry : entries) {
        if (const int score = matcher.score(entry); score > 0) matches.push_back({entry, score});
    }
    // On equal scores the shorter name wins; the stable sort leaves the rest in the order of the
    // entries.
    std::stable_sort(matches.begin(), matches.end(), [](const SearchMatch& a, const SearchMatch& b) {
        return a.score != b.score ? a.score > b.score : a.entry.name.size() < b.entry.name.size();
    });
    if (matches.size() > limit) matches.resize(limit);
    return matches;
}

// An empty set means either a query without words or one without matches. The search runs without
// a limit, because a shortened list would leave matching layers out of the tree.
std::unordered_set<int> searchFilter(const QString& query, const LayerList& roots) {
    std::unordered_set<int> shown;
    for (const SearchMatch& match : searchLayers(query, searchEntries(roots), std::numeric_limits<std::size_t>::max()))
        shown.insert(match.entry.id);
    if (!shown.empty()) addContainers(roots, shown);
    return shown;
}

}  // namespace quillo
