#pragma once

#include <functional>

#include <QAnyStringView>
#include <QString>

namespace quillo {

/// Writes "component: message" to the app's one log. Works at any time and from any thread.
void logLine(QAnyStringView component, QAnyStringView message);

/// Takes each whole line, without its line end. Called by one thread at a time, and must not wait for
/// another that may log.
using LogSink = std::function<void(const QString& line)>;

/// Start-up replaces the sink; an empty one brings back standard error, where lines go at first.
void setLogSink(LogSink sink);

}  // namespace quillo
