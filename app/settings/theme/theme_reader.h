#pragma once

#include <QStringList>

#include "app/settings/theme/theme_tokens.h"
#include "app/settings/yaml/yaml_node.h"

namespace quillo {

/// The look that a theme file describes. A missing value takes its default; a bad one does too, and
/// adds one text to `problems`, in reading order.
ThemeTokens readThemeTokens(const YamlNode& root, QStringList& problems);

/// `base` with the entries of `overlay` laid over it; where both hold a map, the maps are merged.
YamlRef mergeThemeMaps(const YamlRef& base, const YamlRef& overlay);

}  // namespace quillo
