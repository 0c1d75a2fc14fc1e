#pragma once

#include <memory>
#include <stdexcept>
#include <vector>

#include <QByteArrayView>
#include <QString>

namespace quillo {

/// YAML that can't be read, or not be changed as asked.
class YamlError : public std::runtime_error {
public:
    explicit YamlError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

struct YamlNode;
/// Never null. An alias is the very node that its anchor names.
using YamlRef = std::shared_ptr<const YamlNode>;

struct YamlEntry {
    QString name;
    YamlRef value;
};

/// One value of a YAML document.
struct YamlNode {
    enum class Kind { Null, Scalar, Sequence, Map };

    Kind kind = Kind::Null;
    QString text;                    // of a scalar, without quotes
    std::vector<YamlRef> items;      // of a sequence
    std::vector<YamlEntry> entries;  // of a map, in the document's order; every name once

    bool isMap() const { return kind == Kind::Map; }
    /// The value under a name; null when this is no map or has no such entry.
    const YamlNode* find(QStringView name) const;
    /// The text of a scalar; a map or sequence in YAML's one-line form.
    QString toText() const;
};

/// The value of the text's document, a Null node for a text without one. Throws YamlError.
YamlRef parseYaml(QByteArrayView text);

/// The same, but throws "root is not a map" for any other value.
YamlRef parseYamlRootMap(QByteArrayView text);

}  // namespace quillo
