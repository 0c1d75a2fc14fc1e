/*
 * Folds text into one comparable form and cuts it into tokens. prepareSearchText has normalise
 * write lower-case text in which full-width, half-width and katakana forms are merged and Hangul
 * syllables are spelled out as single letters. It then walks that text once, classes each
 * character with letterOf, and appends what is no separator to `joined`, while `tokenEnds` records
 * where the tokens stop.
 */
#include "app/document/model/search_text.h"

#include <QChar>

namespace quillo {

namespace {

constexpr std::u32string_view kHalfWidthKana =  // from U+FF66 on
    U"ヲァィゥェォャュョッーアイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワン";
constexpr std::u32string_view kHangulLeads = U"ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ";
constexpr std::u32string_view kHangulTails = U"ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ";
constexpr char32_t kFirstVowel = U'ㅏ';
constexpr char32_t kVoicedMark = 0xFF9E;
constexpr char32_t kSemiVoicedMark = 0xFF9F;
static_assert(kHalfWidthKana.size() == 56 && kHangulLeads.size() == 19 && kHangulTails.size() == 27);

/// The kana with the mark that follows it, or 0 when it takes none.
char32_t marked(char32_t kana, char32_t mark) {
    constexpr std::u32string_view voiceable = U"カキクケコサシスセソタチツテトハヒフヘホ";
    constexpr std::u32string_view semiVoiceable = U"ハヒフヘホ";
    if (mark == kVoicedMark) {
        if (kana == U'ウ') return U'ヴ';
        return voiceable.find(kana) == voiceable.npos ? 0 : kana + 1;
    }
    if (mark == kSemiVoicedMark) return semiVoiceable.find(kana) == semiVoiceable.npos ? 0 : kana + 2;
    return 0;
}

// Takes only U+AC00 to U+D7A3; other codes would index past the tables. Syllables are ordered by
// lead, vowel and tail, with 588 = 21 vowels × 28 tails. 한 is U+D55C, place 10588: lead 18 is ㅎ,
// vowel 4 / 28 = 0 is ㅏ, tail 4 is ㄴ.
void appendHangul(char32_t syllable, std::u32string& out) {
    const char32_t place = syllable - 0xAC00;
    out += kHangulLeads[place / 588];
    out += kFirstVowel + place % 588 / 28;
    if (const char32_t tail = place % 28) out += kHangulTails[tail - 1];
}

void normalise(const QString& text, std::u32string& out) {
    out.clear();
    const auto codeAt = [&](qsizetype i) -> char32_t {
        if (i >= text.size()) return 0;
        const QChar unit = text[i];
        const bool isPair = unit.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate();
        return isPair ? QChar::surrogateToUcs4(unit, text[i + 1]) : char32_t(unit.unicode());
    };
    for (qsizetype i = 0; i < text.size(); ++i) {
        char32_t code = codeAt(i);
        if (code > 0xFFFF) ++i;
        if (code < 0x80) {
            out += code >= 'A' && code <= 'Z' ? code + 32 : code;
            continue;
        }
        // Must come before the full-width shift, as the ASCII capitals were dealt with above: Ａ
        // U+FF21 becomes U+FF41 here and 'a' below.
        code = QChar::toLower(code);
        if (code == 0x3000) {
            code = ' ';
        } else if (code >= 0xFF01 && code <= 0xFF5E) {
            code -= 0xFEE0;
        } else if (code >= 0xFF66 && code <= 0xFF9D) {
            code = kHalfWidthKana[code - 0xFF66];
            // A mark that fits is used up together with its kana: ｶﾞ becomes カ, then ガ, then が
            // below. Past the end codeAt gives 0, which marked refuses.
            if (const char32_t withMark = marked(code, codeAt(i + 1))) {
                code = withMark;
                ++i;
            }
        } else if (code == kVoicedMark || code == kSemiVoicedMark) {
            continue;
        }
        if (code >= 0x30A1 && code <= 0x30F6) code -= 96;  // katakana to hiragana
        if (code >= 0xAC00 && code <= 0xD7A3) {
            appendHangul(code, out);
        } else {
            out += code;
        }
    }
}

enum class Letter { separator, digit, latin, kana, han, jamo, other };

Letter letterOf(char32_t c) {
    constexpr std::u32string_view separators = U"\t\n\r !\"#&'()*+,-./:;<=>?@[\\]_`{|}~·•・／";
    const auto within = [c](char32_t first, char32_t last) { return c >= first && c <= last; };
    if (within('a', 'z') || within('A', 'Z')) return Letter::latin;
    if (within('0', '9')) return Letter::digit;
    // Tested before the kana range, which would otherwise claim ・.
    if (separators.find(c) != separators.npos) return Letter::separator;
    if (within(0xC0, 0x24F) || within(0x370, 0x52F)) return Letter::latin;  // with Greek and Cyrillic
    if (within(0x3041, 0x30FF)) return Letter::kana;
    if (within(0x4E00, 0x9FFF) || within(0x3400, 0x4DBF)) return Letter::han;
    if (within(0x3131, 0x318E)) return Letter::jamo;
    return Letter::other;
}

}  // namespace

void prepareSearchText(const QString& text, SearchText& prepared) {
    normalise(text, prepared.normalised);
    prepared.joined.clear();
    prepared.tokenEnds.clear();
    // Makes the first letter begin a token, so that tokenEnds has an entry when back() is written.
    Letter previous = Letter::separator;
    for (const char32_t code : prepared.normalised) {
        const Letter letter = letterOf(code);
        if (letter != Letter::separator) {
            // Each Han character is a token of its own: "Ab 12漢字" gives joined "ab12漢字" and ends
            // 2, 4, 5, 6.
            const bool beginsToken = letter != previous || letter == Letter::han;
            if (beginsToken) prepared.tokenEnds.push_back(prepared.joined.size());
            prepared.joined += code;
            prepared.tokenEnds.back() = prepared.joined.size();
        }
        previous = letter;
    }
}

}  // namespace quillo
