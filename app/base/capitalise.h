#pragma once

#include <QString>

namespace quillo {

/// With its first letter in upper case.
inline QString capitalise(const QString& text) { return text.left(1).toUpper() + text.mid(1); }

}  // namespace quillo
