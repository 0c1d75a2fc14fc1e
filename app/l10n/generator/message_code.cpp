/*
 * Turns one topic into two pieces of C++ code, returned as strings. messageHeader writes a class
 * whose functions pass on a row number and their arguments, and messageTableSource writes the
 * table with the texts of every language in the topic. The two meet in the topic's name, which
 * names the table in both, and in message.row, which must count rows just as topic.rows does.
 */
#include "app/l10n/generator/message_code.h"

namespace quillo {

namespace {

// A plural argument goes into the call twice, by itself and among the places. Row 3 with a text
// argument name and a plural argument count gives pluralText(3, count, {name, count}). The places
// keep the order of message.arguments, because a placeholder in a text is stored as its index
// there plus one.
std::string accessorOf(const Message& message) {
    std::string parameters;
    std::string places;
    std::string call = (message.plural ? "pluralText(" : "text(") + std::to_string(message.row);
    for (const MessageArgument& argument : message.arguments) {
        if (!parameters.empty()) parameters += ", ";
        parameters += (argument.kind == ArgumentKind::text ? "const QString& " : "MessageNumber ") + argument.name;
        places += (places.empty() ? "" : ", ") + argument.name;
        if (argument.kind == ArgumentKind::plural) call += ", " + argument.name;
    }
    if (!places.empty()) call += ", {" + places + "}";
    return "QString " + message.name + "(" + parameters + ") const { return " + call + "); }";
}

/// The text as it stands between the quotes of a literal.
std::string escaped(const std::string& text) {
    std::string result;
    // Control characters other than the newline get an octal escape of three digits, the most that
    // such an escape can take. Character 1 before the digit 5 therefore becomes \0015 and still
    // reads as two characters.
    for (const char c : text) {
        if (c == '\n')
            result += "\\n";
        else if (c == '"' || c == '\\')
            result += {'\\', c};
        else if (c > 0 && c < 32)
            result += {'\\', '0', char('0' + c / 8), char('0' + c % 8)};
        else
            result += c;
    }
    return result;
}

std::size_t utf16Length(const std::string& utf8) {
    std::size_t length = 0;
    // Continuation bytes add nothing, and a lead byte from 0xF0 up adds 2 for its surrogate pair,
    // so the four bytes of an emoji count as 2.
    for (const unsigned char c : utf8) length += (c & 0xC0) != 0x80 ? (c >= 0xF0 ? 2 : 1) : 0;
    return length;
}

}  // namespace

std::string messageClassName(const MessageTopic& topic) {
    std::string name = topic.name + "Messages";
    // The arithmetic needs a topic name that begins with a letter from a to z.
    name[0] = char(name[0] - 'a' + 'A');
    return name;
}

std::string messageHeader(const MessageTopic& topic) {
    const std::string type = messageClassName(topic);
    std::string code = "// Made from app/l10n/messages/en/" + topic.name + ".json\n"
                       "#pragma once\n\n"
                       "#include \"app/l10n/topic_messages.h\"\n\n"
                       "namespace quillo {\n\n"
                       "namespace messages {\nextern const MessageTable " + topic.name + ";\n}\n\n"
                       "class " + type + " : public TopicMessages {\n"
                       "public:\n"
                       "    " + type + "(AppLocalizations language)\n"
                       "        : TopicMessages(language, messages::" + topic.name + ") {}\n\n";
    for (const Message& message : topic.messages) code += "    " + accessorOf(message) + "\n";
    return code + "};\n\n"
                  "inline " + type + " " + topic.name + "Messages() { return currentMessages(); }\n\n"
                  "}  // namespace quillo\n";
}

std::string messageTableSource(const MessageTopic& topic) {
    std::string literals;
    std::string starts;
    std::size_t length = 0;
    for (const std::vector<std::string>& rows : topic.rows) {
        for (const std::string& row : rows) {
            // An empty row still gets a start, equal to the next one, so row numbers hold. The
            // rows "Hi", "" and "é" give 0, 2, 2 and the closing 3, which ends the last row.
            starts += std::to_string(length) + ",\n";
            if (row.empty()) continue;
            literals += "u\"" + escaped(row) + "\"\n";
            length += utf16Length(row);
        }
    }
    const std::string rowCount = std::to_string(topic.rows[0].size());
    // A const at namespace scope is local to its source file by default, so the table needs extern
    // to be reachable from the header's declaration.
    return "#include \"app/l10n/table/message_table.h\"\n\n"
           "namespace quillo::messages {\n\n"
           "static constexpr char16_t kTexts[] = u\"\"\n" + literals + ";\n"
           "static constexpr std::uint32_t kStarts[] = {\n" + starts + std::to_string(length) + "};\n\n"
           "extern const MessageTable " + topic.name + "{" + rowCount + ", kTexts, kStarts};\n\n"
           "}  // namespace quillo::messages\n";
}

}  // namespace quillo
