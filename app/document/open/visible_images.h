#pragma once

#include "app/base/task.h"

namespace quillo {

class EditorSession;

/// Done when the images of all visible layers are there, or when the session has ended: look at its watch(). A document
/// must be open.
Task<> loadVisibleImages(EditorSession& session);

}  // namespace quillo
