#pragma once

namespace quillo {

/// Whether the artist's last word came from the keyboard: what opens now is then ready for the next key.
bool lastInputWasKey();
void installLastInput();

}  // namespace quillo
