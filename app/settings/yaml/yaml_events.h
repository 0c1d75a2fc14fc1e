#pragma once

#include <string>
#include <vector>

#include <QByteArrayView>

#include "app/settings/yaml/yaml_node.h"

namespace quillo {

/// One step of reading a YAML text: a value, or the start or end of a map or sequence.
struct YamlEvent {
    enum class Kind { Null, Alias, Scalar, SequenceStart, SequenceEnd, MapStart, MapEnd };

    Kind kind;
    qsizetype begin = 0;     // byte position; of a Null without text, that of whatever follows it
    bool flow = false;       // a map in braces or a sequence in brackets
    std::size_t anchor = 0;  // the anchor's number, 0 for none
    std::string tag = {};
    std::string text = {};

    /// Whether both say the same, wherever they stand and however they are laid out.
    bool sameContent(const YamlEvent& other) const {
        return kind == other.kind && anchor == other.anchor && tag == other.tag && text == other.text;
    }
};

using YamlEvents = std::vector<YamlEvent>;

YamlEvents readYamlEvents(QByteArrayView text);
YamlRef buildYaml(const YamlEvents& events);

/// The position after the whole value that begins at `first`.
std::size_t afterYamlValue(const YamlEvents& events, std::size_t first);

}  // namespace quillo
