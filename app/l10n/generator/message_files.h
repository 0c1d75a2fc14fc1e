#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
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
    std::string english;
    int row;  // its first in the tables
};

struct MessageTopic {
    std::string name;
    std::vector<Message> messages;
    std::vector<std::vector<std::string>> rows;  // by language and row, as MessageTable tells; empty: not translated
};

struct MessageFile {
    std::string name;  // without its ending: a topic or a locale
    std::string content;
};

/// Everything in a file; throws when it can't be read.
std::string readFile(const std::filesystem::path& path);

/// Everything that is wrong with the files, one fault a line.
class MessageFault : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// The English files, one for each topic, say which messages there are and what arguments they take. A
/// translation holds all topics of a language.
std::vector<MessageTopic> readMessages(const std::vector<MessageFile>& english,
                                       const std::vector<MessageFile>& translations);

/// The same for the files of a folder: the English ones lie in `en`, beside it a file for every other language.
std::vector<MessageTopic> readMessageFolder(const std::filesystem::path& folder);

}  // namespace quillo
