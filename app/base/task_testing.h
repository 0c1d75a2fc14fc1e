#pragma once

// How tests wait for tasks. QCoro::waitFor() never comes back from one that throws; with these, the test fails at once
// and says why.

#include "app/base/guarded.h"
#include "app/base/task.h"

namespace quillo {

/// The value of a task. What it throws is thrown here.
template <class T>
T valueOf(Task<T> task) {
    struct End : decltype(task.operator co_await()) {
        void await_resume() const {}  // leaves the outcome in the task
    };
    QCoro::waitFor(End{task.operator co_await()});
    return task.operator co_await().await_resume();
}

/// The same where the value doesn't matter.
template <class T>
void finish(Task<T> task) {
    (void)valueOf(std::move(task));
}

/// What a task threw; empty when it went well.
template <class T>
QString failureOf(Task<T> task) {
    try {
        finish(std::move(task));
        return {};
    } catch (...) {
        return currentErrorText();
    }
}

}  // namespace quillo
