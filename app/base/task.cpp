/*
 * Runs a task inside a second coroutine that owns it, awaits it and reports whatever it throws
 * under the given name.
 */
#include "app/base/task.h"

#include "app/base/guarded.h"

namespace quillo {

namespace {

Task<> watch(Task<> task, QByteArray what) {
    try {
        co_await task;
    } catch (...) {
        reportUnhandledError(what);
    }
}

}  // namespace

void spawn(Task<> task, QByteArray what) {
    watch(std::move(task), std::move(what));
}

}  // namespace quillo
