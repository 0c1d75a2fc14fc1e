#pragma once

#include <memory>

#include "app/animation/physics/physics_tune_preview.h"
#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"

namespace quillo {

class EngineWorkerService;

/// Keeps the answer to a test motion up to date, away from the UI thread. Listeners hear of each new one.
class PhysicsTuner final : public ChangeNotifier {
public:
    /// Without workers it is computed at once.
    PhysicsTuner(const EngineBindings& engine, const EngineWorkerService* workers) : engine_(engine), workers_(workers) {}

    /// Asks for a test. Nothing when it is the one that was asked for last; of several that are asked for while one is
    /// computed, only the last is computed.
    void show(PhysicsModel model, int selectedNode, const TuneMotion& motion);
    /// Of the latest test that is ready; never null.
    const std::shared_ptr<const PhysicsTuneResult>& result() const { return result_; }

private:
    struct Test {
        PhysicsModel model;
        int selectedNode = 0;
        TuneMotion motion;
        friend bool operator==(const Test&, const Test&) = default;
    };
    Task<> compute();
    void set(PhysicsTuneResult result);

    const EngineBindings& engine_;
    const EngineWorkerService* const workers_;
    std::optional<Test> asked_;
    bool isStale_ = false;
    bool isComputing_ = false;
    std::shared_ptr<const PhysicsTuneResult> result_ = std::make_shared<PhysicsTuneResult>();
    LifetimeGuard guard_;
};

}  // namespace quillo
