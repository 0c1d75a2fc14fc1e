#pragma once

#include <QString>

#include "app/base/task.h"

namespace quillo {

struct EditorContext;

// Each asks for files and gives what is to be told afterwards; nothing when the artist cancelled, or closed the document
// meanwhile.

Task<QString> importMocap(EditorContext& session);
Task<QString> loadMocap(EditorContext& session);  // the same, and whole sets
Task<QString> loadMocapSet(EditorContext& session);
Task<QString> exportMocapSet(EditorContext& session);

}  // namespace quillo
