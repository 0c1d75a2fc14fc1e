#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <QString>

namespace quillo {

/// A text prepared for matching: lower case, one form for each letter, cut into words.
struct SearchText {
    std::u32string normalised;
    std::u32string joined;  // its tokens without what separated them
    std::vector<std::size_t> tokenEnds;

    std::size_t tokenCount() const { return tokenEnds.size(); }
    std::u32string_view token(std::size_t index) const {
        const std::size_t begin = index == 0 ? 0 : tokenEnds[index - 1];
        return std::u32string_view(joined).substr(begin, tokenEnds[index] - begin);
    }
};

/// Writes over `prepared`, whose memory is used again.
void prepareSearchText(const QString& text, SearchText& prepared);

}  // namespace quillo
