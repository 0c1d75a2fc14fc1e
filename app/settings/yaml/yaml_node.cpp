/*
 * Turns a YAML text into a tree of nodes in two steps. readYamlEvents lets yaml-cpp parse the
 * first document and records its callbacks as a flat list of events with byte positions; buildYaml
 * then walks that list once, recursively, and makes the nodes. The list is also of use by itself,
 * with afterYamlValue to step over a whole value in it. Errors of either step leave as YamlError.
 */
#include "app/settings/yaml/yaml_node.h"

#include <sstream>

#include <QStringList>
#include <yaml-cpp/eventhandler.h>
#include <yaml-cpp/exceptions.h>
#include <yaml-cpp/parser.h>

#include "app/settings/yaml/yaml_events.h"

namespace quillo {

namespace {

using Kind = YamlEvent::Kind;

// Flattens the parser's callbacks. "a: [1]" gives MapStart, Scalar a, SequenceStart, Scalar 1,
// SequenceEnd, MapEnd.
class Collector : public YAML::EventHandler {
public:
    explicit Collector(qsizetype offset) : offset_(offset) {}

    YamlEvents events;

    void OnDocumentStart(const YAML::Mark&) override {}
    void OnDocumentEnd() override {}
    void OnNull(const YAML::Mark& mark, YAML::anchor_t anchor) override { add(Kind::Null, mark, anchor); }
    void OnAlias(const YAML::Mark& mark, YAML::anchor_t anchor) override { add(Kind::Alias, mark, anchor); }
    void OnScalar(const YAML::Mark& mark, const std::string& tag, YAML::anchor_t anchor,
                  const std::string& value) override {
        add(Kind::Scalar, mark, anchor, tag).text = value;
    }
    void OnSequenceStart(const YAML::Mark& mark, const std::string& tag, YAML::anchor_t anchor,
                         YAML::EmitterStyle::value style) override {
        add(Kind::SequenceStart, mark, anchor, tag).flow = style == YAML::EmitterStyle::Flow;
    }
    // The parser passes no mark for an end, so end events have no position of their own.
    void OnSequenceEnd() override { events.push_back({Kind::SequenceEnd}); }
    void OnMapStart(const YAML::Mark& mark, const std::string& tag, YAML::anchor_t anchor,
                    YAML::EmitterStyle::value style) override {
        add(Kind::MapStart, mark, anchor, tag).flow = style == YAML::EmitterStyle::Flow;
    }
    void OnMapEnd() override { events.push_back({Kind::MapEnd}); }

private:
    // The reference points into events and holds only until the next event is added, so callers
    // fill in text or flow at once.
    YamlEvent& add(Kind kind, const YAML::Mark& mark, YAML::anchor_t anchor, const std::string& tag = {}) {
        return events.emplace_back(YamlEvent{kind, mark.pos + offset_, false, anchor, tag, {}});
    }

    qsizetype offset_;
};

/// Makes the tree of a list of events.
class Builder {
public:
    explicit Builder(const YamlEvents& events) : events_(events) {}

    // Reads one value from at_ and leaves at_ behind its last event; containers call it again for
    // their content. A Null event matches no branch and keeps the node's default kind.
    YamlRef next() {
        const YamlEvent& event = events_[at_++];
        if (event.kind == Kind::Alias) return anchored(event.anchor);
        auto node = std::make_shared<YamlNode>();
        if (event.kind == Kind::Scalar) {
            node->kind = YamlNode::Kind::Scalar;
            node->text = QString::fromStdString(event.text);
        } else if (event.kind == Kind::SequenceStart) {
            node->kind = YamlNode::Kind::Sequence;
            while (events_[at_].kind != Kind::SequenceEnd) node->items.push_back(next());
            ++at_;
        } else if (event.kind == Kind::MapStart) {
            node->kind = YamlNode::Kind::Map;
            while (events_[at_].kind != Kind::MapEnd) addEntry(*node);
            ++at_;
        }
        // An anchor becomes known only once its node is complete. In "a: &a {b: *a}" the alias
        // comes before that and anchored throws, so the shared pointers can't form a cycle.
        if (event.anchor) anchors_.emplace_back(event.anchor, node);
        return node;
    }

private:
    void addEntry(YamlNode& map) {
        // A name may itself be a list or map, which toText brings into a form such as [1, 2].
        QString name = next()->toText();
        // Names are compared as text, so 1 and "1" count as the same name.
        if (map.find(name)) throw YamlError(QStringLiteral("\"%1\" stands twice in one map").arg(name));
        map.entries.push_back({std::move(name), next()});
    }

    YamlRef anchored(std::size_t anchor) const {
        for (const auto& [number, node] : anchors_)
            if (number == anchor) return node;
        throw YamlError(QStringLiteral("a value refers to itself"));
    }

    const YamlEvents& events_;
    std::size_t at_ = 0;
    std::vector<std::pair<std::size_t, YamlRef>> anchors_;
};

}  // namespace

YamlEvents readYamlEvents(QByteArrayView text) {
    // The reader counts from behind a byte order mark.
    Collector collector(text.startsWith("\xEF\xBB\xBF") ? 3 : 0);
    try {
        std::istringstream stream(std::string(text.data(), std::size_t(text.size())));
        YAML::Parser(stream).HandleNextDocument(collector);
    } catch (const YAML::Exception& error) {
        // The parser counts lines and columns from 0, the message from 1.
        throw YamlError(QStringLiteral("line %1, column %2: %3")
                            .arg(error.mark.line + 1)
                            .arg(error.mark.column + 1)
                            .arg(QString::fromStdString(error.msg)));
    }
    // A text that is empty or has only comments gives no events. This one spares buildYaml and
    // others that take the first event an empty case.
    if (collector.events.empty()) collector.events.push_back({Kind::Null, text.size()});
    return std::move(collector.events);
}

YamlRef buildYaml(const YamlEvents& events) { return Builder(events).next(); }

// first must be where a value starts, not an end event. A scalar, null or alias gives first + 1.
// For SequenceStart, Scalar, SequenceEnd at 2, 3, 4 the depth goes 1, 1, 0 and the result is 5.
std::size_t afterYamlValue(const YamlEvents& events, std::size_t first) {
    int depth = 0;
    for (std::size_t i = first;; ++i) {
        const Kind kind = events[i].kind;
        if (kind == Kind::SequenceStart || kind == Kind::MapStart) ++depth;
        if (kind == Kind::SequenceEnd || kind == Kind::MapEnd) --depth;
        if (depth == 0) return i + 1;
    }
}

YamlRef parseYaml(QByteArrayView text) { return buildYaml(readYamlEvents(text)); }

YamlRef parseYamlRootMap(QByteArrayView text) {
    YamlRef root = parseYaml(text);
    if (!root->isMap()) throw YamlError(QStringLiteral("root is not a map"));
    return root;
}

const YamlNode* YamlNode::find(QStringView name) const {
    for (const YamlEntry& entry : entries)
        if (entry.name == name) return entry.value.get();
    return nullptr;
}

// The result is not meant to be parsed again: quotes are gone, so the list ["a, b"] comes out as
// [a, b], which reads as two items.
QString YamlNode::toText() const {
    QStringList parts;
    switch (kind) {
        case Kind::Null: return QStringLiteral("null");
        case Kind::Scalar: return text;
        case Kind::Sequence:
            for (const YamlRef& item : items) parts << item->toText();
            return u'[' + parts.join(QLatin1String(", ")) + u']';
        case Kind::Map:
            for (const YamlEntry& entry : entries) parts << entry.name + QLatin1String(": ") + entry.value->toText();
            return u'{' + parts.join(QLatin1String(", ")) + u'}';
    }
    return {};
}

}  // namespace quillo
