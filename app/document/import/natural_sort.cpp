/*
 * Sorts paths by keys that are made once for each path: its small-letter form, cut into runs of
 * digits and runs of other characters. Two keys are compared run by run, digits by their value and
 * everything else as text, until a pair differs. When no run decides, the number of runs does,
 * then the original spelling, which is also what the caller gets back.
 */
#include "app/document/import/natural_sort.h"

#include <algorithm>
#include <vector>

namespace quillo {

namespace {

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

/// A path in small letters, cut where digits begin and end.
struct SortKey {
    explicit SortKey(const QString& path) : original(path), lower(path.toLower()) {
        const QStringView text = lower;
        for (qsizetype begin = 0; begin < text.size();) {
            qsizetype end = begin + 1;
            while (end < text.size() && isDigit(text[end]) == isDigit(text[begin])) ++end;
            runs.push_back(text.sliced(begin, end - begin));
            begin = end;
        }
    }

    QString original;
    QString lower;
    // They point into the characters of `lower`, which must not change afterwards. Sorting may
    // move keys, since a moved QString hands its buffer on.
    std::vector<QStringView> runs;  // of `lower`
};

// Never turns the digits into a number, so none is too long: without leading zeros the longer one
// is larger, and equal lengths compare as text. "007" against "12" becomes "7" against "12", and 7
// comes first.
int compareNumbers(QStringView a, QStringView b) {
    const auto significant = [](QStringView digits) {
        while (digits.size() > 1 && digits.front() == u'0') digits = digits.sliced(1);
        return digits;
    };
    a = significant(a);
    b = significant(b);
    return a.size() != b.size() ? (a.size() < b.size() ? -1 : 1) : a.compare(b);
}

bool comesBefore(const SortKey& a, const SortKey& b) {
    for (std::size_t i = 0; i < std::min(a.runs.size(), b.runs.size()); ++i) {
        const bool areNumbers = isDigit(a.runs[i].front()) && isDigit(b.runs[i].front());
        const int order = areNumbers ? compareNumbers(a.runs[i], b.runs[i]) : a.runs[i].compare(b.runs[i]);
        if (order != 0) return order < 0;
    }
    if (a.runs.size() != b.runs.size()) return a.runs.size() < b.runs.size();
    return a.original < b.original;  // "A1" and "a01": the same order each time
}

}  // namespace

QStringList naturalSort(QStringList paths) {
    std::vector<SortKey> keys(paths.begin(), paths.end());
    std::sort(keys.begin(), keys.end(), comesBefore);
    std::transform(keys.begin(), keys.end(), paths.begin(), [](const SortKey& key) { return key.original; });
    return paths;
}

}  // namespace quillo
