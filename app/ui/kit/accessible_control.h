#pragma once

namespace quillo {

/// Lets every KControl say its label, kind and state to assistive technology.
void installAccessibleControls();

}  // namespace quillo
