#pragma once

#include <functional>
#include <memory>
#include <typeindex>
#include <unordered_map>
#include <vector>

namespace quillo {

/// The app's long-lived services, one of each type. A lazy one is built when it is first asked for.
/// Asking for a type that is not registered, or registering one twice, throws std::logic_error.
/// Belongs to the UI thread.
class ServiceLocator {
public:
    ServiceLocator() = default;
    ServiceLocator(const ServiceLocator&) = delete;
    ServiceLocator& operator=(const ServiceLocator&) = delete;
    ~ServiceLocator() { disposeAll(); }

    template <class Service>
    void add(std::unique_ptr<Service> service) {
        addEntry(typeid(Service), {nullptr, std::shared_ptr<Service>(std::move(service))});
    }

    /// `factory()` gives a std::unique_ptr<Service>; it may ask for the services that it needs.
    template <class Service, class Factory>
    void addLazy(Factory factory) {
        addEntry(typeid(Service), {[factory = std::move(factory)]() -> std::shared_ptr<void> {
                                       return std::shared_ptr<Service>(std::unique_ptr<Service>(factory()));
                                   },
                                   nullptr});
    }

    template <class Service>
    Service& get() {
        return *static_cast<Service*>(find(typeid(Service)));
    }

    /// Ends every service, the youngest first, so that each still finds those that it was built from.
    void disposeAll();

private:
    struct Entry {
        std::function<std::shared_ptr<void>()> factory;
        std::shared_ptr<void> service;
        bool building = false;
    };

    void addEntry(std::type_index type, Entry entry);
    void* find(std::type_index type);

    std::unordered_map<std::type_index, Entry> entries_;
    std::vector<std::type_index> built_;
};

/// The app's one locator.
ServiceLocator& services();

}  // namespace quillo
