/*
 * Fits the child widgets of a parent to a new list of descriptions and keeps as many widgets as it
 * can. update() walks both lists side by side and gives each widget its new props; at the first
 * pair that doesn't match, or where one list ends, rearrange() takes over. That looks up the
 * remaining widgets by identity, makes those that are missing, removes the leftovers and puts the
 * rest in order. Both ways use apply(), which also takes back what an earlier description had set
 * beside the props.
 */
#include "app/ui/view/child_views.h"

#include <unordered_map>

#include <QLayout>

#include "app/base/guarded.h"
#include "app/ui/view/context_menu_calls.h"

namespace quillo {

namespace {

// What has to agree for a widget to be used again when its position in the list has changed.
struct Identity {
    const void* kind;
    ViewKey key;
    std::uint64_t group;
    std::uint32_t place;  // 0 for a child with a key

    bool operator==(const Identity&) const = default;
};

struct IdentityHash {
    std::size_t operator()(const Identity& id) const {
        return qHashMulti(0, quintptr(id.kind), id.key.hash(), id.group, id.place);
    }
};

}  // namespace

bool ChildViews::matches(const Item& item, const detail::ViewNode& node) {
    // With a key the place doesn't count, so a keyed child is still found after others were put in
    // before it.
    return item.kind == node.kind && item.group == node.group && item.key == node.key &&
           (item.key || item.place == node.place);
}

bool ChildViews::update(Views next) {
    bool changed = false;
    const std::size_t both = std::min(items_.size(), next.views_.size());
    for (std::size_t i = 0; i < both; ++i) {
        Item& item = items_[i];
        detail::ViewNode& node = *next.views_[i].node_;
        if (!matches(item, node)) {
            // The children before i already have their new props, so the rest begins here and
            // applies nothing twice.
            rearrange(std::move(next), i);
            return true;
        }
        item.place = node.place;
        if (!(item.layout == node.layout)) {
            item.layout = node.layout;
            changed = true;
        }
        apply(node, item);
    }
    if (items_.size() == next.views_.size()) return changed;
    rearrange(std::move(next), both);
    return true;
}

void ChildViews::rearrange(Views next, std::size_t from) {
    std::unordered_multimap<Identity, std::size_t, IdentityHash> old;
    for (std::size_t i = items_.size(); i-- > from;) {
        const Item& item = items_[i];
        old.emplace(Identity{item.kind, item.key, item.group, item.key ? 0 : item.place}, i);
    }

    std::vector<Item> items(items_.begin(), items_.begin() + std::ptrdiff_t(from));
    items.reserve(next.views_.size());
    std::vector<QWidget*> made;
    for (std::size_t i = from; i < next.views_.size(); ++i) {
        detail::ViewNode& node = *next.views_[i].node_;
        const auto found = old.find(Identity{node.kind, node.key, node.group, node.key ? 0 : node.place});
        if (found != old.end()) {
            Item item = std::move(items_[found->second]);
            // Taken out so that two descriptions with the same identity can't both get this
            // widget. What is still in the map at the end is no longer described.
            old.erase(found);
            item.place = node.place;
            item.layout = node.layout;
            apply(node, item);
            items.push_back(std::move(item));
        } else if (Item item = make(node); item.widget) {
            made.push_back(item.widget);
            items.push_back(std::move(item));
        }
    }

    std::vector<QWidget*> gone;
    // The map holds indexes into the old list, so the widgets are collected before that list is
    // replaced.
    for (const auto& [identity, index] : old) gone.push_back(items_[index].widget);
    items_ = std::move(items);
    orderWidgets();

    // Showing or hiding a child lays the parent out each time; once, afterwards, is enough.
    QLayout* layout = parent_->layout();
    if (layout) layout->setEnabled(false);
    for (QWidget* widget : made) {
        // A widget that showed itself while it was made keeps its size.
        if (!widget->isHidden()) continue;
        widget->resize(0, 0);  // before it has its place it would take the pointer from another
        widget->show();
    }
    for (QWidget* widget : gone) remove(widget);
    if (layout) {
        layout->setEnabled(true);
        layout->invalidate();
    }
}

ChildViews::Item ChildViews::make(detail::ViewNode& node) const {
    Item item{nullptr, node.kind, std::move(node.key), node.group, node.place, node.layout};
    // If making throws, the widget stays null and rearrange() leaves the child out of the list.
    runGuarded("view", [&] { item.widget = node.make(parent_); });
    if (item.widget) apply(node, item);
    return item;
}

void ChildViews::apply(detail::ViewNode& node, Item& item) {
    QWidget* widget = item.widget;
    runGuarded("view", [&] { node.apply(widget); });
    // Most of the work below is skipped when nothing is given beside the props and nothing from
    // before has to be taken back.
    if (!node.extras && !item.hasTooltip && !item.hasName && !item.disabled && !item.menuCalls) return;

    auto& extras = node.extra();
    // The exchange stores the new state and returns the old one, so this runs if either has a
    // tooltip. If only the old one had, the empty text clears it.
    if (std::exchange(item.hasTooltip, extras.tooltip.has_value()) || item.hasTooltip) {
        const QString tooltip = extras.tooltip.value_or(QString());
        if (widget->toolTip() != tooltip) widget->setToolTip(tooltip);
    }
    if (std::exchange(item.hasName, extras.name.has_value()) || item.hasName) {
        const QString name = extras.name.value_or(QString());
        if (widget->accessibleName() != name) widget->setAccessibleName(name);
    }
    if (std::exchange(item.disabled, extras.disabled) != extras.disabled) widget->setEnabled(!extras.disabled);
    if (extras.onContextMenu && !item.menuCalls) item.menuCalls = new ContextMenuCalls(widget);
    // The filter stays once it is there; an empty callback makes it let the events pass.
    if (item.menuCalls) item.menuCalls->open = std::move(extras.onContextMenu);
    if (extras.focus) {
        FocusNode::State& focus = *extras.focus->state_;
        focus.widget = widget;
        // The wish is cleared as it is read, so later rebuilds don't pull the focus back.
        if (const auto reason = std::exchange(focus.wanted, std::nullopt)) widget->setFocus(*reason);
    }
}

void ChildViews::remove(QWidget* widget) {
    widget->hide();
    widget->deleteLater();  // it may be what asked for the rebuild
}

// Stacking order, focus order and the order that a screen reader tells are the order of children.
void ChildViews::orderWidgets() const {
    const QObjectList& children = parent_->children();
    qsizetype at = 0;
    for (const Item& item : items_) {
        while (at < children.size() && children[at] != item.widget) ++at;
        // This child doesn't come after the one before it. Raising every widget in turn moves each
        // to the end, which leaves them in the order of the items. With children A, B, C and items
        // A, C, B, the search for B starts at C and fails, so all three are raised.
        if (at == children.size()) {
            for (const Item& each : items_) each.widget->raise();
            return;
        }
    }
}

}  // namespace quillo
