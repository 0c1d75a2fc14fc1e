/*
 * Reads the English messages and their translations from JSON and lays the texts out in numbered
 * rows, one list of rows per language in each topic. English comes first, because it declares the
 * messages, their arguments and their row numbers, and a translation can only fill rows that exist
 * by then. Texts are compared with the English ones by the placeholders they use. Faults are
 * gathered with the file and name at hand and thrown together after the English pass and again
 * after the translations, so one run reports many of them.
 */
#include "app/l10n/generator/message_files.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>

#include <nlohmann/json.hpp>

#include "app/l10n/table/languages.h"

namespace quillo {

namespace {

using Json = nlohmann::ordered_json;

// A placeholder is stored as one character, its argument's index plus one, so the characters 1 to
// 8 are reserved and refused in the texts. A limit of 9 would take the tab as well, and 10 the
// newline.
constexpr std::size_t kMostArguments = 8;

// The forms that a file can give, and the rows that each of them fills.
struct Form {
    const char* name;
    // This row serves a single number, while rule is the row of a plural category. Only a form
    // with an exact row may leave the number out of its text.
    std::optional<PluralRow> exactly;
    std::optional<PluralRow> rule;
};
constexpr Form kForms[] = {{"zero", PluralRow::exactlyZero, {}},
                           {"one", PluralRow::exactlyOne, PluralRow::one},
                           {"two", PluralRow::exactlyTwo, {}},
                           {"few", {}, PluralRow::few},
                           {"many", {}, PluralRow::many},
                           {"other", {}, PluralRow::other}};

// The set makes the order and repetition of placeholders irrelevant when two texts are compared:
// "{a} in {b}" and "{b}: {a}, {a}" both give 0 and 1.
struct MarkedText {
    std::string text;
    std::set<std::size_t> arguments;  // those that have a place in it
};

class Reader {
public:
    std::vector<MessageTopic> read(const std::vector<MessageFile>& english,
                                   const std::vector<MessageFile>& translations) {
        for (const MessageFile& file : english) {
            // The one empty list holds the English rows and grows as declare adds messages.
            topics_.push_back({.name = file.name, .messages = {}, .rows = {{}}});
            readEnglish(topics_.back(), file);
        }
        throwFaults();  // the other files would only repeat them
        for (const MessageFile& file : translations) readTranslation(file);
        throwFaults();
        return std::move(topics_);
    }

private:
    void throwFaults() const {
        if (!faults_.empty()) throw MessageFault(faults_);
    }

    void readEnglish(MessageTopic& topic, const MessageFile& file) {
        const Json messages = parse("en/" + file.name + ".json", file.content, 1);
        for (const auto& [name, entry] : messages.items()) {
            // This has to be set before declare, which takes the message's name from it.
            name_ = name;
            // The reference that declare returns holds only until the next message is added, since
            // topic.messages may then move its elements.
            readTexts(topic, declare(topic, entry), entry);
        }
    }

    void readTranslation(const MessageFile& file) {
        // Each topic gets its rows, even if this file leaves it out, so every language has as many
        // rows as English. What is not translated stays empty and is no fault.
        for (MessageTopic& topic : topics_) topic.rows.emplace_back(topic.rows[0].size());
        const Json topics = parse(file.name + ".json", file.content, 2);
        for (const auto& [topicName, messages] : topics.items()) {
            name_ = topicName;
            const auto topic = std::ranges::find(topics_, topicName, &MessageTopic::name);
            if (topic == topics_.end() || !messages.is_object()) {
                fault("is no topic");
                continue;
            }
            for (const auto& [name, entry] : messages.items()) {
                name_ = name;
                const auto message = std::ranges::find(topic->messages, name, &Message::name);
                if (message == topic->messages.end())
                    fault("en/" + topicName + ".json has no message of this name");
                else
                    readTexts(*topic, *message, entry);
            }
        }
    }

    // A name given twice would otherwise lose one of its texts in silence.
    Json parse(std::string file, const std::string& content, int depthOfMessages) {
        file_ = std::move(file);
        name_.clear();
        std::set<std::string> topics;
        std::set<std::string> names;  // in the topic at hand
        try {
            Json root = Json::parse(content, [&](int depth, Json::parse_event_t event, Json& value) {
                // Keys of the outermost object have depth 1. In an English file these are the
                // messages, while in a translation they are topics with the messages at depth 2.
                // Deeper keys, such as forms and arguments, are not compared.
                if (event != Json::parse_event_t::key || depth > depthOfMessages) return true;
                // When parsing fails, the fault then names the last topic or message reached.
                name_ = value.get<std::string>();
                const bool topic = depth < depthOfMessages;
                if (topic) names.clear();
                if (!(topic ? topics : names).insert(name_).second) fault("stands here twice");
                return true;
            });
            if (root.is_object()) return root;
            fault("is no group of messages");
        } catch (const Json::exception& error) {
            fault(error.what());
        }
        // After a fault the caller gets an empty object and loops over nothing, so the next file
        // can still be read.
        return Json::object();
    }

    const Message& declare(MessageTopic& topic, const Json& entry) {
        std::vector<std::string>& rows = topic.rows[kEnglish];
        // The message starts at the first free row. After one plain and one plural message this is
        // 1 + kPluralRows.
        Message message{name_, {}, entry.is_object() && !entry.contains("text"), {}, int(rows.size())};
        const bool goodName = name_[0] >= 'a' && name_[0] <= 'z' && std::all_of(name_.begin(), name_.end(), [](char c) {
            return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
        });
        if (!goodName) fault("is no name for a function");
        // The ordered JSON type keeps the order of the file, which thus decides the order of the
        // function's parameters and the placeholder numbers.
        if (entry.is_object() && entry.contains("arguments") && entry["arguments"].is_object())
            for (const auto& [name, kind] : entry["arguments"].items()) {
                const bool plural = kind == "plural";
                if (!plural && kind != "text" && kind != "integer") fault("{" + name + "} is neither text, integer nor plural");
                message.arguments.push_back({name, plural              ? ArgumentKind::plural
                                                   : kind == "integer" ? ArgumentKind::integer
                                                                       : ArgumentKind::text});
            }
        if (message.arguments.size() > kMostArguments) fault("takes too many arguments");
        // The bool compares as 1 or 0. accessorOf relies on this count, as it adds each plural
        // argument to the call by itself.
        if (std::count_if(message.arguments.begin(), message.arguments.end(),
                          [](const auto& argument) { return argument.kind == ArgumentKind::plural; }) != message.plural)
            fault("needs one plural argument when it has forms, and none otherwise");
        // For a plural message the form "other" stands for the English text, and the placeholders
        // of all forms are measured against it.
        const Json& shown = entry.is_object() ? entry.value("text", entry.value("other", Json())) : entry;
        if (shown.is_string()) message.english = shown.get<std::string>();

        rows.resize(rows.size() + (message.plural ? kPluralRows : 1));
        return topic.messages.emplace_back(std::move(message));
    }

    void readTexts(MessageTopic& topic, const Message& message, const Json& entry) {
        // The last list belongs to the language being read, English in the first pass and the
        // current translation later.
        std::string* const rows = topic.rows.back().data() + message.row;
        if (message.plural) return readForms(message, entry, rows);
        const MarkedText text = marked(message, entry.is_object() ? entry.value("text", Json()) : entry);
        if (text.arguments != marked(message, message.english).arguments) fault("its placeholders differ from the English text");
        rows[0] = text.text;
    }

    void readForms(const Message& message, const Json& entry, std::string* rows) {
        if (!entry.is_object() || !entry.contains("other")) return fault("needs at least the form \"other\"");
        // Without a plural argument this is the number of arguments, an index that no placeholder
        // has, so the erase below changes nothing.
        const std::size_t count = std::find_if(message.arguments.begin(), message.arguments.end(), [](const auto& argument) {
                                      return argument.kind == ArgumentKind::plural;
                                  }) - message.arguments.begin();
        const auto english = marked(message, message.english).arguments;
        for (const auto& [name, value] : entry.items()) {
            if (name == "arguments") continue;
            const auto form = std::find_if(std::begin(kForms), std::end(kForms), [&](const Form& f) { return name == f.name; });
            if (form == std::end(kForms)) {
                fault("there is no form \"" + name + "\"");
                continue;
            }
            const MarkedText text = marked(message, value);
            auto expected = english;
            // With the arguments name and count, let "other" be "{count} files in {name}", which
            // gives 0 and 1. For "one", "The file in {name}" gives only 0, and it passes because
            // count's index 1 is taken out of the expected set. The same text under "few" is a
            // fault.
            const bool numberless = form->exactly && !text.arguments.contains(count);  // "the open project"
            if (numberless) expected.erase(count);
            if (text.arguments != expected) fault("the placeholders of \"" + name + "\" differ from the English text");

            // Russian 21 takes the form of 1, but not when that form leaves the number out.
            if (form->exactly) rows[int(*form->exactly)] = text.text;
            if (form->rule && !numberless) rows[int(*form->rule)] = text.text;
        }
    }

    MarkedText marked(const Message& message, const Json& value) {
        MarkedText result;
        if (!value.is_string() || value.get_ref<const std::string&>().empty()) {
            fault("has no text");
            return result;
        }
        const std::string& text = value.get_ref<const std::string&>();
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (text[i] != '{') {
                // Without the cast, the bytes of UTF-8 letters would be negative where char is
                // signed and would be refused here.
                if (static_cast<unsigned char>(text[i]) <= kMostArguments) fault("holds a control character");
                result.text += text[i];
                continue;
            }
            const std::size_t end = std::min(text.find('}', i), text.size());
            const std::string name = text.substr(i + 1, end - i - 1);
            const auto argument = std::find_if(message.arguments.begin(), message.arguments.end(),
                                               [&](const MessageArgument& a) { return a.name == name; });
            if (argument == message.arguments.end()) {
                fault("{" + name + "} is none of its arguments");
            } else {
                const std::size_t index = argument - message.arguments.begin();
                result.arguments.insert(index);
                result.text += char(index + 1);
            }
            // This is the closing brace, which the loop's own step then passes. In "Open {name}"
            // the name runs from 6 to 9 and i goes from 5 to 10.
            i = end;
        }
        return result;
    }

    // Only records the fault, so callers go on with whatever value they have until throwFaults
    // ends the read.
    void fault(const std::string& text) { faults_ += file_ + ": " + (name_.empty() ? "" : name_ + ": ") + text + "\n"; }

    std::vector<MessageTopic> topics_;
    std::string file_;
    std::string name_;
    std::string faults_;
};

}  // namespace

std::vector<MessageTopic> readMessages(const std::vector<MessageFile>& english,
                                       const std::vector<MessageFile>& translations) {
    // A Reader serves for one read, since its topics are moved out at the end. The translations'
    // order sets the order of the row lists: the first one fills topic.rows[1].
    return Reader().read(english, translations);
}

std::string readFile(const std::filesystem::path& path) {
    // Binary mode keeps the bytes as they are, with no change of line ends on Windows.
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error(path.string() + " cannot be read\n");
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<MessageTopic> readMessageFolder(const std::filesystem::path& folder) {
    std::vector<MessageFile> english, translations;
    // Each English file is a topic named by its stem, so en/pose.json gives "pose". The iterator
    // promises no order, and the topics take the order it gives.
    for (const auto& entry : std::filesystem::directory_iterator(folder / "en"))
        english.push_back({entry.path().stem().string(), readFile(entry.path())});
    // The first language is skipped because English was read above. The others have one file each,
    // and a file that cannot be opened ends the run.
    for (const Language& language : languages().subspan(1)) {
        const std::string tag(language.tag);
        translations.push_back({tag, readFile(folder / (tag + ".json"))});
    }
    return readMessages(english, translations);
}

}  // namespace quillo
