#pragma once

// A signed-in user of the test cloud.

#include "app/cloud/client/qil_api_client.h"
#include "app/cloud/test_cloud/test_cloud.h"

namespace quillo {

/// Tokens that are kept nowhere.
class PlainTokenStore final : public TokenStore {
public:
    const std::optional<TokenSet>& tokens() const override { return tokens_; }
    void setTokens(std::optional<TokenSet> tokens) override {
        if (tokens.has_value() != tokens_.has_value()) ++signInNumber_;
        tokens_ = std::move(tokens);
    }
    int signInNumber() const override { return signInNumber_; }

    void signIn(test_cloud::TestCloud& cloud, const std::string& handle) {
        setTokens(std::nullopt);
        const std::string answer =
            cloud.with([&](test_cloud::World& world) { return world.issueTokens(handle).dump(); });
        setTokens(readTokenAnswer(parseJson(answer)));
    }

private:
    std::optional<TokenSet> tokens_;
    int signInNumber_ = 0;
};

/// How a task ended. (QCoro::waitFor() itself never comes back from one that throws.)
template <class T>
struct TaskEnd {
    std::optional<T> value{};
    QString failure{};  // "HTTP 409: …"
};

template <class T>
TaskEnd<T> endOf(Task<T> task) {
    const auto watch = [](Task<T> watched) -> Task<TaskEnd<T>> {
        TaskEnd<T> end;
        try {
            end.value = co_await std::move(watched);
        } catch (const std::exception& error) {
            end.failure = QString::fromUtf8(error.what());
        }
        co_return end;
    };
    return QCoro::waitFor(watch(std::move(task)));
}

/// The value of a task that is expected to have one.
template <class T>
T valueOf(Task<T> task) {
    TaskEnd<T> end = endOf(std::move(task));
    if (!end.value) throw std::runtime_error(end.failure.toStdString());
    return std::move(*end.value);
}
inline void finish(Task<> task) {
    const auto watch = [](Task<> watched) -> Task<bool> {
        co_await std::move(watched);
        co_return true;
    };
    valueOf(watch(std::move(task)));
}

/// What a task threw; empty when it went well.
template <class T>
QString failureOf(Task<T> task) {
    return endOf(std::move(task)).failure;
}
inline QString failureOf(Task<> task) {
    const auto watch = [](Task<> watched) -> Task<bool> {
        co_await std::move(watched);
        co_return true;
    };
    return failureOf(watch(std::move(task)));
}

}  // namespace quillo
