#pragma once

#include <chrono>
#include <exception>
#include <memory>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>

#include "app/base/task.h"

namespace quillo {

namespace detail {

struct BackgroundJob {
    virtual ~BackgroundJob() = default;
    virtual void run() noexcept = 0;
};

enum class Urgency { awaited, whenIdle };

Task<> runJob(std::unique_ptr<BackgroundJob> job, Urgency urgency);

template <class Result>
struct Outcome {
    std::optional<Result> value;
    std::exception_ptr error;
};
template <>
struct Outcome<void> {
    std::exception_ptr error;
};

template <class Result, class Function, class... Arguments>
struct FunctionJob final : BackgroundJob {
    template <class F, class... A>
    explicit FunctionJob(F&& f, A&&... a) : function(std::forward<F>(f)), arguments(std::forward<A>(a)...) {}

    void run() noexcept override {
        try {
            if constexpr (std::is_void_v<Result>) {
                std::apply(function, std::move(arguments));
            } else {
                outcome->value.emplace(std::apply(function, std::move(arguments)));
            }
        } catch (...) {
            outcome->error = std::current_exception();
        }
    }

    Function function;
    std::tuple<Arguments...> arguments;
    std::shared_ptr<Outcome<Result>> outcome = std::make_shared<Outcome<Result>>();
};

template <class Result>
Task<Result> awaitJob(std::unique_ptr<BackgroundJob> job, std::shared_ptr<Outcome<Result>> outcome, Urgency urgency) {
    co_await runJob(std::move(job), urgency);
    if (outcome->error) std::rethrow_exception(outcome->error);
    if constexpr (!std::is_void_v<Result>) co_return std::move(*outcome->value);
}

template <class Function, class... Arguments>
auto startJob(Urgency urgency, Function&& function, Arguments&&... arguments) {
    static_assert(std::is_lvalue_reference_v<Function> || std::is_trivially_destructible_v<std::decay_t<Function>>,
                  "hand values over as arguments, not as captures: see the warning in task.h");
    using Result = std::invoke_result_t<std::decay_t<Function>&, std::decay_t<Arguments>...>;
    auto job = std::make_unique<FunctionJob<Result, std::decay_t<Function>, std::decay_t<Arguments>...>>(
        std::forward<Function>(function), std::forward<Arguments>(arguments)...);
    auto outcome = job->outcome;
    return awaitJob<Result>(std::move(job), std::move(outcome), urgency);
}

}  // namespace detail

/// Runs a function on a worker thread and gives its result, or throws what it threw:
///   const ProjectBundle bundle = co_await runInBackground(readProjectBundle, path);
///   const Image cover = co_await runInBackground([](const Mesh& mesh) { return render(mesh); }, mesh);
///
/// The work starts at once. It gets copies of the arguments (or what is moved in) and gives a value
/// back; it must not touch live records or widgets. Arguments are destroyed before the result is
/// seen. The awaiting thread needs an event loop.
template <class Function, class... Arguments>
auto runInBackground(Function&& function, Arguments&&... arguments) {
    return detail::startJob(detail::Urgency::awaited, std::forward<Function>(function),
                            std::forward<Arguments>(arguments)...);
}

/// The same for work that nobody waits for: it takes only what all other threads of the machine leave.
template <class Function, class... Arguments>
auto runWhenIdle(Function&& function, Arguments&&... arguments) {
    return detail::startJob(detail::Urgency::whenIdle, std::forward<Function>(function),
                            std::forward<Arguments>(arguments)...);
}

/// For the end of the program, which background work never holds up: drops what has not begun and
/// waits at most `patience` for what runs. False when something still runs; the program then leaves
/// by std::_Exit, so that no worker meets destroyed statics.
bool finishBackgroundWork(std::chrono::milliseconds patience);

}  // namespace quillo
