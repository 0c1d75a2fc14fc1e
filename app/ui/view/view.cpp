/*
 * Gathers descriptions of children into one flat list, in which group and place numbers tell
 * siblings apart.
 */
#include "app/ui/view/view.h"

namespace quillo {

Views::Child::Child(Views&& group) : group_(std::move(group.views_)), isGroup_(true) {}

Views::Views(std::initializer_list<Child> children) {
    views_.reserve(children.size());
    for (const Child& child : children) {
        if (!child.isGroup_) {
            add(std::move(child.view_));
            continue;
        }
        const std::uint64_t group = ++places_;
        for (View& view : child.group_) {
            // Mixes in the outer group's number, so that equal places in two groups differ, nested
            // groups included.
            view.node_->group = (view.node_->group ^ group) * 0x9E3779B97F4A7C15u;
            views_.push_back(std::move(view));
        }
    }
}

void Views::addAt(std::uint32_t place, View view) {
    places_ = place + 1;
    // An empty view has used up its place already.
    if (!view) return;
    view.node_->place = place;
    views_.push_back(std::move(view));
}

}  // namespace quillo
