#pragma once

#include <utility>

#include "app/base/background.h"
#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

/// Runs engine work away from the UI thread, each piece with bindings of its own.
class EngineWorkerService {
public:
    /// The engine library's file.
    explicit EngineWorkerService(QString library) : library_(std::move(library)) {}

    /// Calls `work(const EngineBindings&, arguments...)` on a worker thread and gives its result, or throws
    /// what it threw. For arguments and captures the same holds as for runInBackground().
    template <class Work, class... Arguments>
    auto runWithEngineInWorker(Work work, Arguments... arguments) const {
        static_assert(std::is_trivially_destructible_v<Work>, "hand values over as arguments, not as captures");
        return runInBackground(
            [](const QString& library, Work&& task, Arguments&&... values) {
                const EngineBindings engine{platform::DynamicLibrary(library)};
                return task(engine, std::move(values)...);
            },
            library_, work, std::move(arguments)...);
    }

private:
    QString library_;
};

}  // namespace quillo
