#pragma once

#include <QObject>

namespace quillo {

class AppOrchestrator;

/// Shows the orchestrator every key of the app before the control that has the focus gets it.
class KeyboardFilter final : public QObject {
public:
    /// Needs the application object.
    explicit KeyboardFilter(AppOrchestrator& orchestrator, QObject* parent = nullptr);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    AppOrchestrator& orchestrator_;
};

}  // namespace quillo
