#pragma once

#include <QString>

namespace quillo {

/// The address of the cloud service, whatever the environment chooses.
QString builtInApiUrl();

}  // namespace quillo
