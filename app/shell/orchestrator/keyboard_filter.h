#pragma once

#include <memory>

#include <QKeyEvent>

#include "app/base/timers.h"

namespace quillo {

class AppOrchestrator;

/// Shows the orchestrator every key of the app before the control that has the focus gets it.
class KeyboardFilter final : public QObject {
public:
    /// Needs the application object.
    explicit KeyboardFilter(AppOrchestrator& orchestrator, QObject* parent = nullptr);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool handleKey(const QKeyEvent& event);

    AppOrchestrator& orchestrator_;
    std::unique_ptr<const QKeyEvent> release_;  // the last one
    quint32 justReleased_ = 0;                  // the key of the last event, when that was a release
    Debouncer letGo_;
};

}  // namespace quillo
