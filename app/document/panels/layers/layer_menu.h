#pragma once

#include <functional>
#include <vector>

#include "app/ui/kit/menu.h"

namespace quillo {

struct EditorContext;

/// The key that renames the highlighted row. None in Rig, where it opens a panel.
QString renameKey(const EditorContext& session);

/// What can be done with a layer of a list, or with all selected ones when it is one of several. `rename` begins to
/// rename it in its row. The entries may be chosen as long as the session lives.
std::vector<KMenuItem> layerMenu(EditorContext& session, int layer, std::function<void()> rename);

}  // namespace quillo
