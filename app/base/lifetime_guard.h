#pragma once

#include <memory>

namespace quillo {

/// Tells whether the owner of a LifetimeGuard still lives.
class WeakGuard {
public:
    WeakGuard() = default;
    explicit WeakGuard(std::weak_ptr<const char> alive) : alive_(std::move(alive)) {}
    explicit operator bool() const { return !alive_.expired(); }
    /// Whether both watch the same owner, which may be gone.
    bool operator==(const WeakGuard& other) const {
        return !alive_.owner_before(other.alive_) && !other.alive_.owner_before(alive_);
    }

private:
    std::weak_ptr<const char> alive_;
};

/// A member of objects that start coroutines:
///   const WeakGuard alive = guard_.watch();
///   const Reply reply = co_await client->get(path);
///   if (!alive) co_return;
class LifetimeGuard {
public:
    LifetimeGuard() = default;
    LifetimeGuard(const LifetimeGuard&) = delete;
    LifetimeGuard& operator=(const LifetimeGuard&) = delete;

    WeakGuard watch() const { return WeakGuard(alive_); }
    /// Makes every guard given so far read as dead: what is under way belongs to the past.
    void renew() { alive_ = std::make_shared<const char>(); }

private:
    std::shared_ptr<const char> alive_ = std::make_shared<const char>();
};

}  // namespace quillo
