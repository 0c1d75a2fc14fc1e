#pragma once

namespace quillo {

/// Whether somebody is typing a text, to which every key belongs.
bool primaryFocusIsTextInput();
/// Ends the typing.
void unfocusTextInput();

}  // namespace quillo
