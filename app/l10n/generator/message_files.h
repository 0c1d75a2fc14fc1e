#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace quillo {

enum class ArgumentKind { text, integer, plural };  // plural: the integer that the form depends on

struct MessageArgument {
    std::string name;
    ArgumentKind kind;
};

struct Message {
    std::string name;
    std::vector<MessageArgument> arguments;
    bool plural;
    std::string english;  // as the file shows it, to tell readers of the code what it says
    int row;              // its first in the tables
};

/// One locale's texts by row, with the arguments' places marked as MessageTable tells. What is not
/// translated is empty.
struct LocaleTexts {
    std::string locale;
    std::vector<std::string> rows;
};

struct MessageCatalogue {
    std::vector<Message> messages;
    std::vector<LocaleTexts> locales;  // English first
};

struct MessageFile {
    std::string locale;
    std::string content;
};

/// Everything that is wrong with the files, one fault a line.
class MessageFault : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// The first file is the English one: it says which messages there are and what arguments they take.
MessageCatalogue readMessages(const std::vector<MessageFile>& files);

}  // namespace quillo
