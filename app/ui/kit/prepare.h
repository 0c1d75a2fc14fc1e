#pragma once

namespace quillo {

/// Readies the application for the kit: its fonts, the style of the toolkit's stock elements, tooltips
/// and what controls say to assistive technology. The first control does it by itself; only the first
/// call counts.
void prepareKit();

/// After a change of theme or language: the stock elements take it over, and every window shows itself
/// anew.
void refreshWindows();

}  // namespace quillo
