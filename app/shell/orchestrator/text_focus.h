#pragma once

namespace quillo {

/// Whether somebody is typing a text, to which every key belongs.
bool primaryFocusIsTextInput();
/// Lets the field take what was typed so far, as when it is left.
void takeTypedText();
/// Ends the typing.
void unfocusTextInput();

}  // namespace quillo
