#pragma once

#include <optional>

#include <QByteArray>
#include <QStringList>

#include "app/settings/yaml/yaml_events.h"
#include "app/settings/yaml/yaml_node.h"

namespace quillo {

/// A YAML text whose entries can be changed one by one.
///
/// A change touches the text of its entry only. Its result is read again and must differ from before
/// in that entry alone; otherwise the change throws YamlError and the text stays as it was.
///
/// A path leads from the root by the names of map entries and the decimal positions of list items.
class YamlText {
public:
    explicit YamlText(QByteArray text);

    const QByteArray& text() const { return text_; }
    const YamlNode& root() const { return *root_; }
    /// The value at a path, or null.
    const YamlNode* find(const QStringList& path) const;

    /// Gives an entry a new value, `value` being YAML for one line. An entry that is missing from its
    /// map is added behind the one named `after`, or else behind the map's last one.
    void setValue(const QStringList& path, const QByteArray& value, const QString& after = {});
    void removeEntry(const QStringList& path);

    /// The whole lines of an entry.
    QByteArray entryLines(const QStringList& path) const;
    /// Puts an entry, given as such lines, before all others of a map and a blank line after it.
    void insertFirst(const QStringList& mapPath, QByteArray entryLines);

private:
    struct Entry {
        std::size_t name = 0, value = 0, end = 0;  // its events
        qsizetype nameBegin = 0, colonEnd = 0;     // its text
        qsizetype valueBegin = 0, valueEnd = 0;
    };

    std::optional<std::size_t> eventAt(const QStringList& path) const;
    std::size_t mapAt(const QStringList& path) const;
    std::vector<Entry> entriesOf(std::size_t map) const;
    Entry entryAt(std::size_t name) const;
    qsizetype endOfText(std::size_t first, std::size_t last, qsizetype from) const;
    qsizetype endOfScalar(qsizetype begin, const std::string& value) const;
    qsizetype skipProperties(qsizetype at) const;
    qsizetype skipBetween(qsizetype at, const char* separators) const;
    qsizetype lineBegin(qsizetype at) const;
    qsizetype lineEnd(qsizetype at) const;
    char byteAt(qsizetype at) const { return at < text_.size() ? text_[at] : '\0'; }

    void addEntry(std::size_t map, const QString& name, const QByteArray& value, const QString& after);
    bool isNamed(const Entry& entry, const QString& name) const;
    /// Replaces bytes [first, last) and accepts the result if it reads as the events did with
    /// [eventFirst, eventLast) replaced.
    void replace(qsizetype first, qsizetype last, const QByteArray& by, std::size_t eventFirst, std::size_t eventLast,
                 const YamlEvents& eventsBy);

    QByteArray text_;
    YamlEvents events_;
    YamlRef root_;
};

}  // namespace quillo
