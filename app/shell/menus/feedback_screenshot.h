#pragma once

#include <QByteArray>
#include <QPointer>
#include <QWidget>

#include "app/base/task.h"

namespace quillo {

/// A PNG of the window as it is after its next frame, small enough to be sent with feedback; empty when even half
/// its size is too large.
Task<QByteArray> captureFeedbackScreenshot(QPointer<QWidget> window);

}  // namespace quillo
