#pragma once

#include "app/base/task.h"

namespace quillo {

class EditorSession;

/// Done when no document is on its way into the session, or when the session has ended: look at its watch().
Task<> untilLoaded(EditorSession& session);

}  // namespace quillo
