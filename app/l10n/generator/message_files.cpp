#include "app/l10n/generator/message_files.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include <nlohmann/json.hpp>

#include "app/l10n/table/message_table.h"

namespace quillo {

namespace {

using Json = nlohmann::ordered_json;

constexpr std::size_t kMostArguments = 8;

// The forms that a file can give, and the rows that each of them fills.
struct Form {
    const char* name;
    std::optional<PluralRow> exactly;
    std::optional<PluralRow> rule;
};
constexpr Form kForms[] = {{"zero", PluralRow::exactlyZero, {}},
                           {"one", PluralRow::exactlyOne, PluralRow::one},
                           {"two", PluralRow::exactlyTwo, {}},
                           {"few", {}, PluralRow::few},
                           {"many", {}, PluralRow::many},
                           {"other", {}, PluralRow::other}};

struct MarkedText {
    std::string text;
    std::set<std::size_t> arguments;  // those that have a place in it
};

class Reader {
public:
    MessageCatalogue read(const std::vector<MessageFile>& files) {
        for (const MessageFile& file : files) {
            readFile(file);
            const bool english = catalogue_.locales.size() == 1;
            if (english) throwFaults();  // the other files would only repeat them
        }
        throwFaults();
        return std::move(catalogue_);
    }

private:
    void throwFaults() const {
        if (!faults_.empty()) throw MessageFault(faults_);
    }

    void readFile(const MessageFile& file) {
        file_ = file.locale + ".json";
        name_.clear();
        const bool english = catalogue_.locales.empty();
        catalogue_.locales.push_back({file.locale, std::vector<std::string>(rowCount_)});
        Json topics;
        try {
            topics = parse(file.content);
        } catch (const Json::exception& error) {
            return fault(error.what());
        }
        for (const auto& [topic, messages] : topics.items()) {
            name_ = topic;
            if (!messages.is_object()) {
                fault("is no group of messages");
                continue;
            }
            for (const auto& [name, entry] : messages.items()) {
                name_ = name;
                if (english) declare(entry);
                const auto known = byName_.find(name);
                if (known == byName_.end())
                    fault("en.json has no message of this name");
                else
                    readTexts(catalogue_.messages[known->second], entry);
            }
        }
    }

    // A name given twice would otherwise lose one of its texts in silence.
    Json parse(const std::string& content) {
        std::set<std::string> names;
        return Json::parse(content, [&](int depth, Json::parse_event_t event, Json& value) {
            if (event == Json::parse_event_t::key && depth <= 2) {
                name_ = value.get<std::string>();
                if (!names.insert(name_).second) fault("stands here twice");
            }
            return true;
        });
    }

    void declare(const Json& entry) {
        Message message{name_, {}, entry.is_object() && !entry.contains("text"), {}, rowCount_};
        const bool goodName = name_[0] >= 'a' && name_[0] <= 'z' && std::all_of(name_.begin(), name_.end(), [](char c) {
            return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
        });
        if (!goodName) fault("is no name for a function");
        if (entry.is_object() && entry.contains("arguments") && entry["arguments"].is_object())
            for (const auto& [name, kind] : entry["arguments"].items()) {
                const bool plural = kind == "plural";
                if (!plural && kind != "text" && kind != "integer") fault("{" + name + "} is neither text, integer nor plural");
                message.arguments.push_back({name, plural              ? ArgumentKind::plural
                                                   : kind == "integer" ? ArgumentKind::integer
                                                                       : ArgumentKind::text});
            }
        if (message.arguments.size() > kMostArguments) fault("takes too many arguments");
        if (std::count_if(message.arguments.begin(), message.arguments.end(),
                          [](const auto& argument) { return argument.kind == ArgumentKind::plural; }) != message.plural)
            fault("needs one plural argument when it has forms, and none otherwise");
        const Json& shown = entry.is_object() ? entry.value("text", entry.value("other", Json())) : entry;
        if (shown.is_string()) message.english = shown.get<std::string>();

        byName_[name_] = catalogue_.messages.size();
        rowCount_ += message.plural ? kPluralRows : 1;
        catalogue_.locales.back().rows.resize(rowCount_);
        catalogue_.messages.push_back(std::move(message));
    }

    void readTexts(const Message& message, const Json& entry) {
        if (message.plural) return readForms(message, entry);
        const MarkedText text = marked(message, entry.is_object() ? entry.value("text", Json()) : entry);
        if (text.arguments != marked(message, message.english).arguments) fault("its placeholders differ from the English text");
        rowOf(message) = text.text;
    }

    void readForms(const Message& message, const Json& entry) {
        if (!entry.is_object() || !entry.contains("other")) return fault("needs at least the form \"other\"");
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
            const bool numberless = form->exactly && !text.arguments.contains(count);  // "the open project"
            if (numberless) expected.erase(count);
            if (text.arguments != expected) fault("the placeholders of \"" + name + "\" differ from the English text");

            // Russian 21 takes the form of 1, but not when that form leaves the number out.
            if (form->exactly) rowOf(message, *form->exactly) = text.text;
            if (form->rule && !numberless) rowOf(message, *form->rule) = text.text;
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
            i = end;
        }
        return result;
    }

    std::string& rowOf(const Message& message, PluralRow row = PluralRow(0)) {
        return catalogue_.locales.back().rows[message.row + int(row)];
    }

    void fault(const std::string& text) { faults_ += file_ + ": " + (name_.empty() ? "" : name_ + ": ") + text + "\n"; }

    MessageCatalogue catalogue_;
    std::map<std::string, std::size_t> byName_;
    int rowCount_ = 0;
    std::string file_;
    std::string name_;
    std::string faults_;
};

}  // namespace

MessageCatalogue readMessages(const std::vector<MessageFile>& files) { return Reader().read(files); }

}  // namespace quillo
