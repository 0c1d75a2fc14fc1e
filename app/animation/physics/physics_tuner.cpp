/*
 * Keeps one wanted test and one finished result. A new test marks the result as stale; a single
 * running coroutine computes until nothing is stale, so quick changes skip the tests in between.
 */
#include "app/animation/physics/physics_tuner.h"

#include "app/base/guarded.h"
#include "app/engine/bindings/engine_worker_service.h"

namespace quillo {

void PhysicsTuner::show(PhysicsModel model, int selectedNode, const TuneMotion& motion) {
    model.layerId = 0;  // the same wherever it hangs
    // Switching the body on or off doesn't make it another test.
    if (model.params) model.params->enabled = true;
    Test test{std::move(model), selectedNode, motion};
    if (asked_ == test) return;
    asked_ = std::move(test);
    isStale_ = true;
    if (!workers_) {
        isStale_ = false;
        set(physicsTunePreview(engine_, asked_->model, selectedNode, motion));
    } else if (!isComputing_) {
        spawn(compute(), "PhysicsTuner");
    }
}

void PhysicsTuner::set(PhysicsTuneResult result) {
    result_ = std::make_shared<PhysicsTuneResult>(std::move(result));
    notifyListeners();
}

Task<> PhysicsTuner::compute() {
    const WeakGuard alive = guard_.watch();
    isComputing_ = true;
    // The mark is cleared before the test is copied: a show() during the wait sets it again and
    // causes another round.
    while (std::exchange(isStale_, false)) {
        PhysicsTuneResult result;
        try {
            const Test test = *asked_;
            result = co_await workers_->runWithEngineInWorker(physicsTunePreview, test.model, test.selectedNode, test.motion);
        } catch (...) {
            logCurrentError("PhysicsTuner");
        }
        // The tuner may be destroyed during the wait, so no member is touched before this check.
        if (!alive) co_return;
        set(std::move(result));
    }
    isComputing_ = false;
}

}  // namespace quillo
