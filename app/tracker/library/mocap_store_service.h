#pragma once

#include <functional>

#include "app/tracker/library/mocap_library.h"

namespace quillo {

/// The library of the document in front, for those who serve the whole app. Tells its listeners what changes in the
/// library that was asked for last.
class MocapStoreService : public ChangeNotifier {
public:
    using Provider = std::function<MocapLibrary*()>;
    explicit MocapStoreService(Provider provider) : provider_(std::move(provider)) {}

    /// Null while no document is open.
    MocapLibrary* currentStore() {
        MocapLibrary* const store = provider_();
        if (store == store_ && alive_) return store;
        store_ = store;
        alive_ = store ? store->watch() : WeakGuard();
        changes_ = store ? store->listen([this] { notifyListeners(); }) : Subscription();
        return store;
    }

private:
    const Provider provider_;
    MocapLibrary* store_ = nullptr;
    WeakGuard alive_;
    Subscription changes_;
};

}  // namespace quillo
