#pragma once

#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/signal.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

/// The values that keys and the mouse give the document's key packages at this moment, by package id.
class ParameterValues {
public:
    virtual double valueOf(const QString& id) const = 0;
    /// Of a package that is steered in two dimensions.
    virtual QPointF directionOf(const QString& id) const = 0;

protected:
    ~ParameterValues() = default;
};

/// Whoever starts and stops the document's clips.
class ClipRequests {
public:
    virtual const Signal<ClipRequest>& requested() const = 0;
    /// In the order in which they were started.
    virtual std::vector<QString> runningClipIds() const = 0;

protected:
    ~ClipRequests() = default;
};

}  // namespace quillo
