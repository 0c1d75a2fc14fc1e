#pragma once

#include <QStringView>

namespace quillo {

/// Whether two paths name the same file as far as their text tells: "/" and "\" are one, and ASCII
/// letters match in either case.
bool samePath(QStringView a, QStringView b);

}  // namespace quillo
