#pragma once

#include <cstdint>
#include <vector>

#include "app/ui/view/view.h"

namespace quillo {

class ContextMenuCalls;

/// The widgets that a parent made from descriptions. For parents that place them by themselves; all
/// others use a FlexLayout, which holds one.
class ChildViews {
public:
    struct Item {
        QWidget* widget;
        const void* kind;
        ViewKey key;
        std::uint64_t group;
        std::uint32_t place;
        ItemLayout layout;
        // What the last description gave beside the props, to be taken back when the next one doesn't.
        bool hasTooltip = false;
        bool hasName = false;
        bool disabled = false;
        ContextMenuCalls* menuCalls = nullptr;  // a child of the widget
    };

    explicit ChildViews(QWidget* parent) : parent_(parent) {}

    /// Gives each description to the widget of its kind and key, or kind and place, makes the widgets
    /// that are missing and removes those that nobody described. True when the arrangement changed:
    /// children came, went or changed places, or ask for other room.
    bool update(Views next);

    const std::vector<Item>& items() const { return items_; }

private:
    static bool matches(const Item& item, const detail::ViewNode& node);
    void rearrange(Views next, std::size_t from);
    Item make(detail::ViewNode& node) const;
    static void apply(detail::ViewNode& node, Item& item);
    static void remove(QWidget* widget);
    void orderWidgets() const;

    QWidget* parent_;
    std::vector<Item> items_;
};

}  // namespace quillo
