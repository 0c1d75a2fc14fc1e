#include "app/l10n/generator/message_code.h"

namespace quillo {

namespace {

std::string signatureOf(const Message& message, const std::string& scope) {
    std::string text = "QString " + scope + message.name + "(";
    for (const MessageArgument& argument : message.arguments) {
        if (&argument != &message.arguments.front()) text += ", ";
        text += (argument.kind == ArgumentKind::text ? "const QString& " : "MessageNumber ") + argument.name;
    }
    return text + ") const";
}

/// The text as it stands between the quotes of a literal.
std::string escaped(const std::string& text) {
    std::string result;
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
    for (const unsigned char c : utf8) length += (c & 0xC0) != 0x80 ? (c >= 0xF0 ? 2 : 1) : 0;
    return length;
}

}  // namespace

std::string accessorDeclarations(const MessageCatalogue& catalogue) {
    std::string code;
    for (const Message& message : catalogue.messages)
        code += signatureOf(message, "") + ";  // \"" + escaped(message.english) + "\"\n";
    return code;
}

std::string accessorDefinitions(const MessageCatalogue& catalogue) {
    std::string code = "#include \"app/l10n/app_localizations.h\"\n\nnamespace quillo {\n\n";
    for (const Message& message : catalogue.messages) {
        std::string places;
        std::string call = (message.plural ? "pluralRowText(" : "rowText(") + std::to_string(message.row);
        for (const MessageArgument& argument : message.arguments) {
            places += (places.empty() ? "" : ", ") + argument.name;
            if (argument.kind == ArgumentKind::plural) call += ", " + argument.name;
        }
        if (!places.empty()) call += ", {" + places + "}";
        code += signatureOf(message, "AppLocalizations::") + " { return " + call + "); }\n";
    }
    return code + "\n}  // namespace quillo\n";
}

std::string tableSource(const LocaleTexts& texts) {
    std::string literals;
    std::string starts;
    std::size_t length = 0;
    for (const std::string& row : texts.rows) {
        starts += std::to_string(length) + ",\n";
        if (row.empty()) continue;
        literals += "u\"" + escaped(row) + "\"\n";
        length += utf16Length(row);
    }
    return "#include \"app/l10n/table/message_table.h\"\n\n"
           "namespace quillo::messages {\n\n"
           "static constexpr char16_t kTexts[] = u\"\"\n" + literals + ";\n"
           "static constexpr std::uint32_t kStarts[] = {\n" + starts + std::to_string(length) + "};\n\n"
           "extern const MessageTable " + texts.locale + "{\"" + texts.locale + "\", kTexts, kStarts};\n\n"
           "}  // namespace quillo::messages\n";
}

}  // namespace quillo
