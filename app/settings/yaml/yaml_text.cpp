/*
 * Edits single entries of a YAML text and leaves the bytes around them alone, comments and spacing
 * included. A path is resolved in the event list, entryAt finds the byte ranges of an entry, and
 * the editing methods turn these into one splice. Events tell where values begin but not where
 * they end, so endOfText and its helpers scan the text for that. Each splice goes through replace,
 * which parses the new text, compares its events with the expected ones and only then takes over
 * text, events and tree together.
 */
#include "app/settings/yaml/yaml_text.h"

#include <algorithm>

namespace quillo {

namespace {

using Kind = YamlEvent::Kind;

bool isSpace(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

QByteArray trimmedEnd(QByteArray text) {
    while (!text.isEmpty() && isSpace(text.back())) text.chop(1);
    return text;
}

/// The events of `name: value`, without those of the map around it.
YamlEvents entryEvents(const QByteArray& entry) {
    YamlEvents events = readYamlEvents(entry);
    if (events.front().kind != Kind::MapStart || afterYamlValue(events, 1) == events.size() - 1)
        throw YamlError(QStringLiteral("no entry: ") + QString::fromUtf8(entry));
    // Without the start and end of their map, the events can be spliced into those of another map.
    return {events.begin() + 1, events.end() - 1};
}

/// A name as it may stand before a colon.
QByteArray nameText(const QString& name) {
    // Digits don't count as plain, so f1 is written 'f1'; the quotes don't change the name that is
    // read back.
    const bool plain = !name.isEmpty() && std::all_of(name.begin(), name.end(), [](QChar c) {
        return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || c == u'_' || c == u'-';
    });
    // A leading hyphen could be read as a list item or a document marker.
    if (plain && !name.startsWith(u'-')) return name.toUtf8();
    QString quoted = name;
    // Within single quotes a quote is written twice: it's becomes 'it''s'.
    quoted.replace(u'\'', QLatin1String("''"));
    return '\'' + quoted.toUtf8() + '\'';
}

}  // namespace

// Members are initialised in the order of their declaration, and each needs the one before it:
// events_ is read from text_, root_ is built from events_.
YamlText::YamlText(QByteArray text)
    : text_(std::move(text)), events_(readYamlEvents(text_)), root_(buildYaml(events_)) {}

// Walks the tree, in which aliases are already their target nodes. A scalar has no entries, so a
// step into it gives null. The result belongs to the tree, which the next successful change
// replaces.
const YamlNode* YamlText::find(const QStringList& path) const {
    const YamlNode* node = root_.get();
    for (const QString& step : path) {
        if (node->kind == YamlNode::Kind::Sequence) {
            bool ok = false;
            const uint index = step.toUInt(&ok);
            node = ok && index < node->items.size() ? node->items[index].get() : nullptr;
        } else {
            node = node->find(step);
        }
        if (!node) return nullptr;
    }
    return node;
}

// path must not be empty: its last step names the entry, the ones before lead to the map. Only
// bytes from the colon to the end of the value are exchanged, so a comment behind the value stays.
void YamlText::setValue(const QStringList& path, const QByteArray& value, const QString& after) {
    const std::size_t map = mapAt(path.first(path.size() - 1));
    for (const Entry& entry : entriesOf(map)) {
        if (!isNamed(entry, path.last())) continue;
        // What separates colon and value. With "list:   # held keys" and its items below, the
        // value [z] gives "list: [z]   # held keys". It is empty for an entry without a value,
        // which then gets one space.
        const QByteArray between = text_.mid(entry.colonEnd, entry.valueBegin - entry.colonEnd);
        // A value that began on a later line moves up behind the colon, before the comment there.
        const QByteArray by =
            between.contains('\n') ? ' ' + value + trimmedEnd(between) : (between.isEmpty() ? " " : between) + value;
        replace(entry.colonEnd, entry.valueEnd, by, entry.value, entry.end, readYamlEvents(value));
        // The events have been replaced, so map and the remaining entries no longer fit them.
        return;
    }
    addEntry(map, path.last(), value, after);
}

void YamlText::addEntry(std::size_t map, const QString& name, const QByteArray& value, const QString& after) {
    const QByteArray added = nameText(name) + ": " + value;
    const YamlEvents addedEvents = entryEvents(added);
    const std::vector<Entry> entries = entriesOf(map);
    // Only a map written with braces can be empty, so the entry goes right behind the opening one.
    if (entries.empty()) {
        const qsizetype inside = skipProperties(events_[map].begin) + 1;
        replace(inside, inside, added, map + 1, map + 1, addedEvents);
        return;
    }
    const auto named = std::find_if(entries.begin(), entries.end(), [&](const Entry& e) { return isNamed(e, after); });
    const Entry& before = named == entries.end() ? entries.back() : *named;
    if (events_[map].flow) {
        replace(before.valueEnd, before.valueEnd, ", " + added, before.end, before.end, addedEvents);
        return;
    }
    // Going behind the whole line keeps its comment with the entry before. The indent is the
    // column of that entry's name: after "- b: 1" it is 2, which lines the new name up with b, not
    // with the dash.
    const qsizetype end = lineEnd(before.valueEnd);
    const QByteArray indent(before.nameBegin - lineBegin(before.nameBegin), ' ');
    const QByteArray lineBreak = text_.contains("\r\n") ? "\r\n" : "\n";
    replace(end, end, lineBreak + indent + added, before.end, before.end, addedEvents);
}

// A name that the map lacks changes nothing, while a path that leads to no map throws in mapAt.
void YamlText::removeEntry(const QStringList& path) {
    const std::size_t map = mapAt(path.first(path.size() - 1));
    const std::vector<Entry> entries = entriesOf(map);
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const Entry& entry = entries[i];
        if (!isNamed(entry, path.last())) continue;
        qsizetype first = entry.nameBegin;
        qsizetype last = entry.valueEnd;
        const qsizetype line = lineBegin(first);
        // An entry that starts its line is removed with its whole lines, trailing comment
        // included.
        if (!events_[map].flow && text_.mid(line, first - line).trimmed().isEmpty()) {
            first = line;
            // The line break goes too, as one byte or two; min covers a last line that has none.
            last = std::min(lineEnd(last) + (text_.mid(lineEnd(last), 2) == "\r\n" ? 2 : 1), text_.size());
        } else if (i + 1 < entries.size()) {
            // The next name moves into this place: "- b: 1" above "c: 2" becomes "- c: 2", and {b:
            // 1, c: [2], d: 3} without c keeps one comma.
            last = entries[i + 1].nameBegin;
        } else if (i > 0) {
            // The comma before the last entry has to go with it: {b: 1, c: [2]} becomes {b: 1}.
            first = entries[i - 1].valueEnd;
        }
        replace(first, last, {}, entry.name, entry.end, {});
        return;
    }
}

QByteArray YamlText::entryLines(const QStringList& path) const {
    for (const Entry& entry : entriesOf(mapAt(path.first(path.size() - 1))))
        if (isNamed(entry, path.last())) {
            // The indentation is included because insertFirst measures it on the first line.
            const qsizetype begin = lineBegin(entry.nameBegin);
            return text_.mid(begin, lineEnd(entry.valueEnd) - begin);
        }
    throw YamlError(QStringLiteral("no entry at ") + path.join(u'.'));
}

void YamlText::insertFirst(const QStringList& mapPath, QByteArray entryLines) {
    const std::size_t map = mapAt(mapPath);
    const std::vector<Entry> entries = entriesOf(map);
    if (events_[map].flow || entries.empty()) throw YamlError(QStringLiteral("the map has no lines of its own"));
    const YamlEvents added = entryEvents(entryLines);

    const QByteArray indent(entries.front().nameBegin - lineBegin(entries.front().nameBegin), ' ');
    const QByteArray lineBreak = text_.contains("\r\n") ? "\r\n" : "\n";
    // The first line tells how many spaces to take off; deeper lines keep the rest. With 2 here
    // and a new indent of 6, a line indented by 4 ends up at 8.
    qsizetype oldIndent = 0;
    while (oldIndent < entryLines.size() && entryLines[oldIndent] == ' ') ++oldIndent;
    QByteArray lines;
    for (QByteArray line : entryLines.split('\n')) {
        // Lines from a CRLF text still end in a carriage return after the split. Trimming drops
        // it, and lineBreak adds the ending this text uses.
        line = trimmedEnd(line);
        qsizetype drop = 0;
        while (drop < oldIndent && drop < line.size() && line[drop] == ' ') ++drop;
        lines += (line.isEmpty() ? QByteArray() : indent + line.mid(drop)) + lineBreak;
    }
    lines += lineBreak;

    // Behind the line of the map's own name, which leaves the comment of the first entry with it.
    qsizetype at = lineBegin(entries.front().nameBegin);
    // In "top:  # mine" the line ends at byte 12, so at becomes 13, ahead of a comment above the
    // first entry. The minimum matters when the first entry shares the line, as behind a dash.
    if (map > 0) at = std::min(lineEnd(endOfText(map - 1, map, events_[map - 1].begin)) + 1, at);
    // lineEnd stops before a carriage return, so one byte further is still inside the line break.
    if (at > 0 && byteAt(at) == '\n' && byteAt(at - 1) == '\r') ++at;
    replace(at, at, lines, map + 1, map + 1, added);
}

// Finds the event that starts the value at a path. Each alias is followed to its anchor, so an
// edit below the alias is made there: with "a: *x", the path a, b leads to the b inside x.
std::optional<std::size_t> YamlText::eventAt(const QStringList& path) const {
    const auto resolve = [this](std::size_t at) {
        if (events_[at].kind != Kind::Alias) return at;
        // The search ends at the alias itself at the latest, and the anchored value stands before
        // it.
        std::size_t anchor = 0;
        while (events_[anchor].anchor != events_[at].anchor) ++anchor;
        return anchor;
    };
    std::size_t at = resolve(0);
    for (const QString& step : path) {
        const bool map = events_[at].kind == Kind::MapStart;
        if (!map && events_[at].kind != Kind::SequenceStart) return std::nullopt;
        std::size_t child = at + 1;
        for (int index = 0;; ++index) {
            const Kind kind = events_[child].kind;
            if (kind == Kind::MapEnd || kind == Kind::SequenceEnd) return std::nullopt;
            // A child is a name and a value in a map, but one value in a list.
            const std::size_t value = map ? afterYamlValue(events_, child) : child;
            if (map ? QString::fromStdString(events_[child].text) == step : QString::number(index) == step) {
                at = resolve(value);
                break;
            }
            child = afterYamlValue(events_, value);
        }
    }
    return at;
}

std::size_t YamlText::mapAt(const QStringList& path) const {
    const auto at = eventAt(path);
    if (!at || events_[*at].kind != Kind::MapStart) throw YamlError(QStringLiteral("no map at ") + path.join(u'.'));
    return *at;
}

bool YamlText::isNamed(const Entry& entry, const QString& name) const {
    return QString::fromStdString(events_[entry.name].text) == name;
}

std::vector<YamlText::Entry> YamlText::entriesOf(std::size_t map) const {
    std::vector<Entry> entries;
    for (std::size_t at = map + 1; events_[at].kind != Kind::MapEnd; at = entries.back().end)
        entries.push_back(entryAt(at));
    return entries;
}

// Relates the events of an entry to its bytes. In "a: {b: , c: ~}", c has nameBegin 9, colonEnd
// 11, valueBegin 12 and valueEnd 13; b has no value text, so its valueBegin and valueEnd are both
// colonEnd, 6.
YamlText::Entry YamlText::entryAt(std::size_t name) const {
    Entry entry;
    entry.name = name;
    entry.value = afterYamlValue(events_, name);
    entry.end = afterYamlValue(events_, entry.value);
    entry.nameBegin = events_[name].begin;
    entry.colonEnd = skipBetween(endOfText(name, entry.value, entry.nameBegin), "") + 1;
    entry.valueEnd = endOfText(entry.value, entry.end, entry.colonEnd);
    const bool hasText = events_[entry.value].kind != Kind::Null || entry.valueEnd > entry.colonEnd;
    entry.valueBegin = hasText ? events_[entry.value].begin : entry.colonEnd;
    return entry;
}

/// Where the text of the events [first, last) ends, which begins at `from` or later.
qsizetype YamlText::endOfText(std::size_t first, std::size_t last, qsizetype from) const {
    qsizetype at = from;
    // One flag for each open container, as only a flow one has a closing bracket to step over.
    std::vector<bool> flow;
    for (std::size_t i = first; i < last; ++i) {
        const YamlEvent& event = events_[i];
        switch (event.kind) {
            case Kind::Null:
                // A null may have no text, as in "b:", and then at stays. Separators are skipped
                // because at may still be behind an earlier value, as in [~, ~].
                if (skipBetween(at, ",:-") == event.begin)
                    for (const char* word : {"~", "null", "Null", "NULL"})
                        if (text_.mid(event.begin, qsizetype(qstrlen(word))) == word)
                            at = event.begin + qsizetype(qstrlen(word));
                break;
            case Kind::Alias:
                at = event.begin;
                while (at < text_.size() && !isSpace(text_[at]) && !strchr(",]}", text_[at])) ++at;
                break;
            // An event begins at its anchor or tag if it has one, and the scalar follows these.
            case Kind::Scalar: at = endOfScalar(skipProperties(event.begin), event.text); break;
            case Kind::SequenceStart:
            case Kind::MapStart:
                flow.push_back(event.flow);
                if (event.flow) at = skipProperties(event.begin) + 1;
                break;
            case Kind::SequenceEnd:
            case Kind::MapEnd:
                // A comma may still come before the bracket, as in [1, 2, ]. A block container
                // ends with its last value.
                if (flow.back()) at = skipBetween(at, ",:") + 1;
                flow.pop_back();
                break;
        }
    }
    return at;
}

// Returns the position behind the scalar. In 'it''s' the quote at 3 is followed by another, so
// both are skipped, and the one at 6 closes it: the result is 7.
qsizetype YamlText::endOfScalar(qsizetype begin, const std::string& value) const {
    qsizetype at = begin;
    const char quote = byteAt(begin);
    if (quote == '"' || quote == '\'') {
        for (++at; at < text_.size(); ++at) {
            if (quote == '"' && text_[at] == '\\') {
                ++at;
            } else if (text_[at] == quote) {
                if (quote == '"' || byteAt(at + 1) != quote) return at + 1;
                ++at;
            }
        }
        return at;
    }
    // The header line has only indicators and perhaps a comment, none of them part of the value.
    if (quote == '|' || quote == '>') at = lineEnd(at);
    // Only white space differs between the value and its text.
    for (const char c : value) {
        // The value "one two" may be written over two lines; skipping white space on both sides
        // lets at cross the break and stop behind the last letter. Blank lines after a block
        // scalar are thus left out.
        if (isSpace(c)) continue;
        while (isSpace(byteAt(at))) ++at;
        ++at;
    }
    return at;
}

/// Skips an anchor and a tag before a value.
qsizetype YamlText::skipProperties(qsizetype at) const {
    while (byteAt(at) == '&' || byteAt(at) == '!') {
        while (at < text_.size() && !isSpace(text_[at])) ++at;
        at = skipBetween(at, "");
    }
    return at;
}

/// Skips white space, comments and the given characters.
qsizetype YamlText::skipBetween(qsizetype at, const char* separators) const {
    while (at < text_.size()) {
        if (text_[at] == '#') {
            at = lineEnd(at);
        } else if (isSpace(text_[at]) || (text_[at] && strchr(separators, text_[at]))) {
            // strchr also finds the zero that ends its string, so a zero byte is ruled out before
            // the call.
            ++at;
        } else {
            break;
        }
    }
    return at;
}

// At 0 the search would start from -1, which Qt takes as the last byte. Without an earlier line
// break, -1 + 1 gives 0.
qsizetype YamlText::lineBegin(qsizetype at) const { return at == 0 ? 0 : text_.lastIndexOf('\n', at - 1) + 1; }

/// The end of the line's text, before its line break.
qsizetype YamlText::lineEnd(qsizetype at) const {
    const qsizetype end = text_.indexOf('\n', at);
    if (end < 0) return text_.size();
    return end > at && text_[end - 1] == '\r' ? end - 1 : end;
}

void YamlText::replace(qsizetype first, qsizetype last, const QByteArray& by, std::size_t eventFirst,
                       std::size_t eventLast, const YamlEvents& eventsBy) {
    YamlEvents expected(events_.begin(), events_.begin() + std::ptrdiff_t(eventFirst));
    expected.insert(expected.end(), eventsBy.begin(), eventsBy.end());
    expected.insert(expected.end(), events_.begin() + std::ptrdiff_t(eventLast), events_.end());

    // The constructor throws if the new text can't be parsed, and nothing of this object has
    // changed by then.
    YamlText result(QByteArray(text_).replace(first, last - first, by));
    const auto same = [](const YamlEvent& a, const YamlEvent& b) { return a.sameContent(b); };
    // The events in eventsBy have positions in a text of their own, so the comparison is by
    // content.
    if (!std::equal(expected.begin(), expected.end(), result.events_.begin(), result.events_.end(), same))
        throw YamlError(QStringLiteral("line %1 can't be changed without changing other entries")
                            .arg(text_.first(std::min(first, text_.size())).count('\n') + 1));
    *this = std::move(result);
}

}  // namespace quillo
