#pragma once

#include <functional>
#include <optional>

#include <QByteArrayView>
#include <QString>

#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// The forms in which frames come as JSON text: a list of them, or {"name": …, "frames": […]}.
enum class ClipForm { list, record };

/// Reads such a text while it arrives, however long it is, and hands out each frame as soon as it is complete. `more`
/// gives the next piece of the text, and an empty one at its end. Gives the name, if there is one. Throws JsonError.
std::optional<QString> readClipJson(ClipForm form, const std::function<QByteArrayView()>& more,
                                    const std::function<void(TrackerFrame)>& take);

/// The same for a text that is there as a whole.
std::vector<TrackerFrame> readFrameList(QByteArrayView text);

}  // namespace quillo
