#pragma once

namespace quillo::platform {

/// Whether there is a screen to open windows on. Works before there is an application object.
bool hasDisplay();

}  // namespace quillo::platform
