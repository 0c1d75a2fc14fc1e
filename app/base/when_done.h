#pragma once

#include <concepts>
#include <utility>

#include "app/base/lifetime_guard.h"
#include "app/base/task.h"

namespace quillo {

/// Waits for a task and hands what it brought to `use`, unless the guard's owner is gone by then:
///   whenDone(guard_, updates_.check(), "UpdateDialog", [this](UpdateResult result) { show(result); });
/// For code that waits only once: nothing can be touched too late, so there is nothing to check. A failure is logged,
/// and `use` isn't called.
template <class T, std::invocable<T> Use>
void whenDone(const LifetimeGuard& owner, Task<T> task, QByteArray what, Use use) {
    const auto wait = [](WeakGuard alive, Task<T> task, Use use) -> Task<> {
        T result = co_await std::move(task);
        if (alive) use(std::move(result));
    };
    spawn(wait(owner.watch(), std::move(task), std::move(use)), std::move(what));
}

}  // namespace quillo
