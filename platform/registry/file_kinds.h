#pragma once

namespace quillo::platform {

class UserRegistry;

/// Makes the desktop name the files whose extensions stand under "Software\Classes" as the registry
/// says: writes them as a package of the user's MIME database and updates that database, so that a
/// file manager shows "Quillo Project" for *.qilproject. Throws std::runtime_error when it cannot.
void notifyAssociationsChanged(const UserRegistry& registry);

}  // namespace quillo::platform
