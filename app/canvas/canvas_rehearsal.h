#pragma once

namespace quillo {

class CanvasDevice;

/// Drivers finish a program only when it first draws something, and again for each new kind of texture or blending.
/// That can take as long as many frames, so it is done before there is a document: every step draws something small
/// that nobody sees. False when there is no such step.
bool rehearsePainting(CanvasDevice& device, int step);

}  // namespace quillo
