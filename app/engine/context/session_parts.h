#pragma once

#include <functional>
#include <memory>
#include <stdexcept>
#include <typeindex>
#include <typeinfo>
#include <unordered_map>
#include <vector>

#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// The controllers of one editing session, one of each type. EditorContext::part() finds them. They stop with the
/// session and end with this object: panels of a closed document still speak to them.
class SessionParts {
public:
    SessionParts() = default;
    SessionParts(const SessionParts&) = delete;
    SessionParts& operator=(const SessionParts&) = delete;
    ~SessionParts() { clear(); }

    /// Lets part() find something that the composition root made, and ends itself.
    template <class Part>
    void lend(Part& part) {
        found_[typeid(Part)] = &part;
    }

    /// How a part is made that needs more than the context, such as a service of the app.
    /// `make(context)` gives a std::unique_ptr<Part>.
    template <class Part>
    void provide(std::function<std::unique_ptr<Part>(EditorContext&)> make) {
        makers_[typeid(Part)] = [make = std::move(make)](EditorContext& context) -> std::shared_ptr<void> {
            return std::shared_ptr<Part>(make(context));
        };
    }

    template <class Part>
    Part& part(EditorContext& context) {
        const std::type_index type(typeid(Part));
        if (const auto found = found_.find(type); found != found_.end()) return *static_cast<Part*>(found->second);
        if (hasEnded_) throw std::logic_error(std::string("the session has ended without the part ") + type.name());

        std::shared_ptr<Part> part;
        if (const auto maker = makers_.find(type); maker != makers_.end()) {
            part = std::static_pointer_cast<Part>(maker->second(context));
        } else if constexpr (std::is_constructible_v<Part, EditorContext&>) {
            part = std::make_shared<Part>(context);
        } else {
            throw std::logic_error(std::string("no session part ") + type.name());
        }
        EditorPart* steps = nullptr;
        if constexpr (std::is_base_of_v<EditorPart, Part>) steps = part.get();
        made_.push_back({part, steps});
        found_.emplace(type, part.get());
        return *part;
    }

    /// EditorPart::reset() of all that were made here, in the order of their making.
    void reset();
    /// EditorPart::dispose() of them, the youngest first. From then on no part is made.
    void dispose();
    /// Stops and ends them, the youngest first.
    void clear();

private:
    struct Made {
        std::shared_ptr<void> part;
        EditorPart* steps;
    };
    std::vector<Made> made_;
    bool hasEnded_ = false;
    std::unordered_map<std::type_index, void*> found_;
    std::unordered_map<std::type_index, std::function<std::shared_ptr<void>(EditorContext&)>> makers_;
};

}  // namespace quillo
