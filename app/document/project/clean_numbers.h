#pragma once

#include "app/base/json_fwd.h"

namespace quillo {

class Recording;
struct ProjectBundle;

/// One number that is not finite would keep a whole project from being saved. Each is replaced by one that leaves
/// the record harmless, and logged.
void cleanNumbers(ProjectBundle& bundle);

/// The same for one value; gives how many numbers it replaced.
int cleanNumbers(Json& value);

/// Recording::stored() that takes every recording.
Recording storedRecording(const Recording& recording);

}  // namespace quillo
