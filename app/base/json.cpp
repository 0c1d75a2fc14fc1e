/*
 * Reads JSON with a nesting limit and writes it either in the order the members are held or in
 * canonical form, with keys sorted by UTF-16 code units. Parsing scans the raw text for depth
 * before the library sees it. Both kinds of writing go through one recursive Writer, so numbers
 * and escapes come out alike. The join functions assemble finished pieces of JSON text without
 * parsing them, and rely on their callers for valid pieces.
 */
#include "app/base/json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>
#include <vector>

namespace quillo {

namespace {

// Writing and canonicalJsonOf recurse once per level, so this also bounds the stack they need for
// parsed values.
constexpr int kDeepest = 500;

using Member = Json::object_t::value_type;

// Whether one key stands before another by UTF-16 code units. Bytes of UTF-8 give the same order,
// but for characters beyond U+FFFF, whose surrogates stand before U+E000 to U+FFFF.
bool keyBefore(std::string_view a, std::string_view b) {
    // When one key runs out first it is a prefix and stands before the longer one, as "ab" before
    // "abc". Equal keys give false, which std::sort requires.
    const auto [x, y] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    if (x == a.end() || y == b.end()) return x == a.end() && y != b.end();
    // Plain char may be signed, which would put bytes from 0x80 up before ASCII.
    const auto p = static_cast<unsigned char>(*x);
    const auto q = static_cast<unsigned char>(*y);
    // Lead bytes 0xEE and 0xEF begin U+E000 to U+FFFF, those from 0xF0 up begin characters beyond.
    // U+1F600 (F0 9F 98 80) thus stands before U+FF01 (EF BC 81), as its first surrogate D83D is
    // less than FF01.
    if (p >= 0xEE && q >= 0xEE && (p >= 0xF0) != (q >= 0xF0)) return p >= 0xF0;
    return p < q;
}

// The pointers lead into `object`, which must outlive them unchanged; sorting them moves no keys
// or values.
std::vector<const Member*> membersOf(const Json::object_t& object, bool sorted) {
    std::vector<const Member*> members;
    members.reserve(object.size());
    for (const Member& member : object) members.push_back(&member);
    if (sorted)
        std::sort(members.begin(), members.end(),
                  [](const Member* a, const Member* b) { return keyBefore(a->first, b->first); });
    return members;
}

// Counts brackets outside strings: 500 open ones pass, the next throws. Whether brackets match is
// left to the parser.
void refuseDeepNesting(QByteArrayView text) {
    int depth = 0;
    bool inText = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (inText) {
            // Skips the escaped character, so that the quote in "a\"[" does not end the string and
            // the bracket after it is not counted.
            if (c == '\\') ++i;
            if (c == '"') inText = false;
        } else if (c == '"') {
            inText = true;
        } else if (c == '[' || c == '{') {
            if (++depth > kDeepest) throw JsonError("JSON is nested too deeply");
        } else if (c == ']' || c == '}') {
            --depth;
        }
    }
}

// Appends everything to one string while it walks down the value, so a Writer serves for one
// document.
class Writer {
public:
    explicit Writer(bool sortKeys) : sortKeys_(sortKeys) {}

    void write(const Json& value) {
        switch (value.type()) {
            case Json::value_t::object:
                return writeObject(value.get_ref<const Json::object_t&>());
            case Json::value_t::array:
                return writeList(value.get_ref<const Json::array_t&>());
            case Json::value_t::string:
                return writeText(value.get_ref<const std::string&>());
            case Json::value_t::boolean:
                out_ += value.get<bool>() ? "true" : "false";
                return;
            case Json::value_t::number_integer:
                return writeInteger(value.get<std::int64_t>());
            case Json::value_t::number_unsigned:
                return writeInteger(value.get<std::uint64_t>());
            case Json::value_t::number_float:
                return writeReal(value.get<double>());
            case Json::value_t::null:
            case Json::value_t::discarded:
                out_ += "null";
                return;
            case Json::value_t::binary:
                throw JsonError("JSON has no place for raw bytes");
        }
    }

    QByteArray take() const { return QByteArray(out_.data(), qsizetype(out_.size())); }

private:
    void writeObject(const Json::object_t& members) {
        out_ += '{';
        const char* separator = "";
        for (const Member* member : membersOf(members, sortKeys_)) {
            out_ += separator;
            separator = ",";
            writeText(member->first);
            out_ += ':';
            write(member->second);
        }
        out_ += '}';
    }

    void writeList(const Json::array_t& elements) {
        out_ += '[';
        const char* separator = "";
        for (const Json& element : elements) {
            out_ += separator;
            separator = ",";
            write(element);
        }
        out_ += ']';
    }

    void writeText(const std::string& text) {
        out_ += '"';
        const QByteArrayView bytes(text);
        // Valid text keeps its bytes; otherwise fromUtf8 puts U+FFFD where it can't decode.
        if (bytes.isValidUtf8()) {
            appendEscaped(text);
        } else {
            // A name from a damaged file must not make the whole record unreadable.
            appendEscaped(QString::fromUtf8(bytes).toStdString());
        }
        out_ += '"';
    }

    void appendEscaped(std::string_view text) {
        constexpr char kHex[] = "0123456789abcdef";
        // Start of the stretch not copied yet. In "a", newline, "b" the newline at 1 first copies
        // "a" and sets this to 2; the copy after the loop adds "b".
        std::size_t written = 0;
        for (std::size_t i = 0; i < text.size(); ++i) {
            const auto c = static_cast<unsigned char>(text[i]);
            if (c >= 0x20 && c != '"' && c != '\\') continue;
            out_ += text.substr(written, i - written);
            written = i + 1;
            out_ += '\\';
            switch (c) {
                case '"': out_ += '"'; break;
                case '\\': out_ += '\\'; break;
                case '\b': out_ += 'b'; break;
                case '\f': out_ += 'f'; break;
                case '\n': out_ += 'n'; break;
                case '\r': out_ += 'r'; break;
                case '\t': out_ += 't'; break;
                default:
                    out_ += "u00";
                    out_ += kHex[c >> 4];
                    out_ += kHex[c & 15];
            }
        }
        out_ += text.substr(written);
    }

    template <class Integer>
    void writeInteger(Integer number) {
        // The longest 64-bit numbers take 20 characters, sign included. to_chars adds no
        // terminating zero, hence the end pointer.
        char buffer[24];
        const auto end = std::to_chars(buffer, buffer + sizeof buffer, number).ptr;
        out_.append(buffer, end);
    }

    void writeReal(double number) {
        // JSON has no notation for NaN or infinity.
        if (!std::isfinite(number)) throw JsonError("a number to be written is not finite");
        char buffer[40];
        const double size = std::abs(number);
        // Without a precision, to_chars gives the shortest digits that read back as the same
        // double. Plain notation covers zero and sizes from 1e-6 up to but not including 1e21,
        // which keeps it well within the buffer; 1e21 itself becomes 1e+21.
        const bool plain = size == 0 || (size >= 1e-6 && size < 1e21);
        const auto format = plain ? std::chars_format::fixed : std::chars_format::scientific;
        const auto end = std::to_chars(buffer, buffer + sizeof buffer, number, format).ptr;
        out_.append(buffer, end);
        // Fixed notation writes 2.0 as "2", which would read back as an integer; the ending keeps
        // it a real number.
        if (plain && std::find(buffer, end, '.') == end) out_ += ".0";
    }

    std::string out_;
    bool sortKeys_;
};

QByteArray written(const Json& value, bool sortKeys) {
    Writer writer(sortKeys);
    writer.write(value);
    return writer.take();
}

}  // namespace

// The parser's own words quote what it read last.
JsonError damagedJson(const nlohmann::detail::exception& error) {
    // A syntax error carries the byte where reading stopped. The other case is a number such as
    // 1e999, which no double can hold.
    const auto* const place = dynamic_cast<const Json::parse_error*>(&error);
    return JsonError(place ? "damaged JSON at byte " + std::to_string(place->byte) : "JSON with too large a number");
}

Json parseJson(QByteArrayView text) {
    refuseDeepNesting(text);
    try {
        return Json::parse(text.begin(), text.end());
    } catch (const Json::exception& error) {
        throw damagedJson(error);
    }
}

QByteArray jsonText(const Json& value) {
    return written(value, false);
}

QByteArray encodeCanonicalJson(const Json& value) {
    return written(value, true);
}

QByteArray joinJsonList(std::span<const QByteArray> elements) {
    // Two brackets and a comma for each element, one byte more than a list with elements needs:
    // pieces of 3 and 4 bytes reserve 11 and fill 10.
    qsizetype size = 2;
    for (const QByteArray& element : elements) size += element.size() + 1;
    QByteArray text;
    text.reserve(size);
    // The text is empty only before the first element, so that one gets the bracket and the others
    // a comma.
    for (const QByteArray& element : elements) text.append(text.isEmpty() ? '[' : ',').append(element);
    return elements.empty() ? QByteArray("[]") : text.append(']');
}

// Takes the members by value to sort them in place. Keys are quoted and escaped here, values go in
// as they are, so the result is canonical only if each value already is. Members b with 1 and a
// with 2 give {"a":2,"b":1}; a repeated key would be written twice.
QByteArray joinCanonicalJson(std::vector<std::pair<std::string, QByteArray>> members) {
    std::sort(members.begin(), members.end(), [](const auto& a, const auto& b) { return keyBefore(a.first, b.first); });
    QByteArray text;
    for (const auto& [key, value] : members)
        text.append(text.isEmpty() ? '{' : ',').append(jsonText(Json(key))).append(':').append(value);
    return members.empty() ? QByteArray("{}") : text.append('}');
}

// Rebuilds the value with sorted keys at every level. Objects keep the order in which members are
// pushed, so jsonText of the result gives the same bytes as encodeCanonicalJson of the original.
// Lists keep their order, as it carries meaning.
Json canonicalJsonOf(const Json& value) {
    if (value.is_object()) {
        Json::object_t sorted;
        sorted.reserve(value.size());
        for (const Member* member : membersOf(value.get_ref<const Json::object_t&>(), true))
            sorted.push_back(Member(member->first, canonicalJsonOf(member->second)));
        return sorted;
    }
    if (value.is_array()) {
        Json::array_t elements;
        elements.reserve(value.size());
        for (const Json& element : value) elements.push_back(canonicalJsonOf(element));
        return elements;
    }
    return value;
}

}  // namespace quillo
