#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include <QString>
#include <QWidget>

#include "app/ui/view/callback.h"
#include "app/ui/view/focus.h"

namespace quillo {

/// Tells one child from its siblings wherever it moves: a number, an enumerator or a text.
class ViewKey {
public:
    ViewKey() = default;
    template <class T>
        requires(std::integral<T> || std::is_enum_v<T>)
    ViewKey(T number) : number_(static_cast<std::int64_t>(number)), kind_(Kind::Number) {}
    ViewKey(QString text) : text_(std::move(text)), kind_(Kind::Text) {}

    explicit operator bool() const { return kind_ != Kind::None; }
    bool operator==(const ViewKey&) const = default;
    std::size_t hash() const { return kind_ == Kind::Text ? qHash(text_) : std::size_t(number_); }

private:
    enum class Kind : std::uint8_t { None, Number, Text };
    QString text_;
    std::int64_t number_ = 0;
    Kind kind_ = Kind::None;
};

/// Where a child lies in the room that its parent has for it, across the parent's direction.
/// Auto fills the room when the control's size policy lets it grow; otherwise it is centred in a row
/// and lies at the left in a column.
enum class Align : std::uint8_t { Auto, Start, Center, End, Stretch };

/// What a parent's layout is told about one child. Lengths are logical pixels; -1 leaves it open.
struct ItemLayout {
    int expand = 0;
    int width = -1;
    int height = -1;
    int minWidth = -1;
    int maxWidth = -1;
    int minHeight = -1;
    int maxHeight = -1;
    Align align = Align::Auto;

    bool operator==(const ItemLayout&) const = default;
};

namespace detail {

template <class Widget>
inline constexpr char viewKind = 0;

/// One description: what to make, and what to give to the widget that was made.
struct ViewNode {
    explicit ViewNode(const void* k) : kind(k) {}
    virtual ~ViewNode() = default;
    virtual QWidget* make(QWidget* parent) = 0;
    virtual void apply(QWidget* widget) = 0;  // once: it moves the props out

    struct Extras {
        std::optional<QString> tooltip;
        std::optional<QString> name;
        bool disabled = false;
        std::unique_ptr<FocusNode> focus;
        Callback<void(QPoint)> onContextMenu;
    };
    Extras& extra() { return extras ? *extras : *(extras = std::make_unique<Extras>()); }

    const void* kind;
    ViewKey key;
    std::uint64_t group = 0;  // of siblings, within which keys and places count
    std::uint32_t place = 0;
    ItemLayout layout;
    std::unique_ptr<Extras> extras;
};

}  // namespace detail

/// The description of one control, with its children inside its props. Cheap to make, made anew for
/// every rebuild, used once. An empty one shows nothing but keeps its place among its siblings.
class View {
public:
    View() = default;
    explicit View(std::unique_ptr<detail::ViewNode> node) : node_(std::move(node)) {}
    explicit operator bool() const { return node_ != nullptr; }

    /// Keeps the control with its item when siblings come, go or change places.
    View key(ViewKey key) && { return set([&](auto& node) { node.key = std::move(key); }); }

    /// Takes this many shares of the room that is left along the parent's direction.
    View expand(int shares = 1) && { return set([&](auto& node) { node.layout.expand = shares; }); }
    View width(double pixels) && { return set([&](auto& node) { node.layout.width = qRound(pixels); }); }
    View height(double pixels) && { return set([&](auto& node) { node.layout.height = qRound(pixels); }); }
    View minWidth(double pixels) && { return set([&](auto& node) { node.layout.minWidth = qRound(pixels); }); }
    View maxWidth(double pixels) && { return set([&](auto& node) { node.layout.maxWidth = qRound(pixels); }); }
    View minHeight(double pixels) && { return set([&](auto& node) { node.layout.minHeight = qRound(pixels); }); }
    View maxHeight(double pixels) && { return set([&](auto& node) { node.layout.maxHeight = qRound(pixels); }); }
    View align(Align align) && { return set([&](auto& node) { node.layout.align = align; }); }

    View tooltip(QString text) && { return set([&](auto& node) { node.extra().tooltip = std::move(text); }); }
    /// What assistive technology calls the control, where it has no label of its own.
    View named(QString name) && { return set([&](auto& node) { node.extra().name = std::move(name); }); }
    /// A disabled control and all in it is drawn faint and ignores pointer and keys.
    View enabled(bool enabled) && {
        if (enabled && node_ && !node_->extras) return std::move(*this);
        return set([&](auto& node) { node.extra().disabled = !enabled; });
    }
    View focus(const FocusNode& focus) && {
        return set([&](auto& node) { node.extra().focus = std::make_unique<FocusNode>(focus); });
    }

    /// Called for a right click on the control or on what lies in it, and for the menu key, with the place
    /// on the screen where a menu belongs:  .onContextMenu([this](QPoint at) { showLayerMenu(at); })
    View onContextMenu(Callback<void(QPoint)> open) && {
        return set([&](auto& node) { node.extra().onContextMenu = std::move(open); });
    }

    /// A description tells no difference by itself: its control compares what it shows.
    friend bool operator==(const View& a, const View& b) { return !a.node_ && !b.node_; }

private:
    friend class Views;
    friend class ChildViews;

    template <class Change>
    View set(Change change) {
        if (node_) change(*node_);
        return std::move(*this);
    }

    std::unique_ptr<detail::ViewNode> node_;
};

/// The children of one control, in order:  {first, second, each(clips, ...), when(open, ...)}
/// A group keeps its own places and keys, so its length never disturbs what follows it.
class Views {
public:
    class Child {
    public:
        Child(View&& view) : view_(std::move(view)) {}
        Child(Views&& group);

    private:
        friend class Views;
        mutable View view_;
        mutable std::vector<View> group_;
        bool isGroup_ = false;
    };

    Views() = default;
    Views(std::initializer_list<Child> children);

    void add(View view) { addAt(places_, std::move(view)); }
    void addAt(std::uint32_t place, View view);
    bool empty() const { return views_.empty(); }
    std::size_t size() const { return views_.size(); }

    friend bool operator==(const Views& a, const Views& b) { return a.empty() && b.empty(); }

private:
    friend class ChildViews;
    std::vector<View> views_;
    std::uint32_t places_ = 0;
};

namespace detail {

template <class Widget>
QWidget* makeWidget(QWidget* parent) {
    if constexpr (std::constructible_from<Widget, QWidget*>) {
        return new Widget(parent);
    } else {
        auto* widget = new Widget();
        widget->setParent(parent);
        return widget;
    }
}

template <class Widget>
struct ControlNode final : ViewNode {
    explicit ControlNode(typename Widget::Props p) : ViewNode(&viewKind<Widget>), props(std::move(p)) {}
    QWidget* make(QWidget* parent) override { return makeWidget<Widget>(parent); }
    void apply(QWidget* widget) override { static_cast<Widget*>(widget)->setProps(std::move(props)); }
    typename Widget::Props props;
};

template <class Widget, class Make, class Update>
struct WidgetNode final : ViewNode {
    WidgetNode(Make m, Update u) : ViewNode(&viewKind<Widget>), maker(std::move(m)), update(std::move(u)) {}
    QWidget* make(QWidget* parent) override {
        std::unique_ptr<Widget> widget = maker();
        widget->setParent(parent);
        return widget.release();
    }
    void apply(QWidget* widget) override { update(static_cast<Widget&>(*widget)); }
    Make maker;
    Update update;
};

}  // namespace detail

/// Describes a control:  view<KButton>({.label = text.play(), .onTap = [this] { play(); }})
/// Any widget with a `Props` record and `setProps(Props)` will do, panels among them.
template <class Widget>
View view(typename Widget::Props props = {}) {
    return View(std::make_unique<detail::ControlNode<Widget>>(std::move(props)));
}

/// Hosts any other widget: `make` gives a std::unique_ptr to a new one when it first appears,
/// `update` is called with it at every rebuild.
///   widget<CurveEditor>([this] { return std::make_unique<CurveEditor>(clips_); },
///                       [&](CurveEditor& editor) { editor.showClip(clip.id); })
template <class Widget, class Make, class Update>
View widget(Make make, Update update) {
    return View(std::make_unique<detail::WidgetNode<Widget, Make, Update>>(std::move(make), std::move(update)));
}
template <class Widget, class Make>
View widget(Make make) {
    return widget<Widget>(std::move(make), [](Widget&) {});
}

/// One child for each item; `make` takes the item and, if it likes, its index. Give them keys when
/// items can be added, removed or sorted.
template <class Range, class Make>
Views each(Range&& items, Make make) {
    Views views;
    [[maybe_unused]] int index = 0;
    for (auto&& item : items) {
        if constexpr (std::invocable<Make&, decltype(item), int>) {
            views.add(make(item, index++));
        } else {
            views.add(make(item));
        }
    }
    return views;
}

/// What `make` gives while the condition holds, else nothing.
template <class Make>
auto when(bool condition, Make make) -> std::invoke_result_t<Make&> {
    if (condition) return make();
    return {};
}

}  // namespace quillo
