#pragma once

#include <QString>

namespace quillo::platform {

/// Moves a file to a place where none lies. False when there is one: nothing has changed then. Throws
/// std::system_error for any other reason not to.
bool moveToFreePlace(const QString& from, const QString& to);

}  // namespace quillo::platform
