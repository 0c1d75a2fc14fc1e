#pragma once

// One number that is not finite would keep a whole project from being saved. Each is replaced by one that leaves its
// record harmless, and logged.

#include <string>

#include <QByteArray>

#include "app/base/json_fwd.h"

namespace quillo {

struct TrackerDataSet;

/// encodeCanonicalJson() that takes every number; adds to `replaced` how many were replaced.
QByteArray cleanJsonText(const Json& value, int& replaced);
void logReplacedNumbers(const std::string& where, int count);

void cleanNumbers(TrackerDataSet& tracker);

}  // namespace quillo
