#pragma once

#include <algorithm>
#include <vector>

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"
#include "app/ui/kit/icon.h"
#include "app/ui/view/child_views.h"
#include "app/ui/view/focus.h"

namespace quillo {

/// One part of a strip.
template <class Value>
struct KSegment {
    Value value = {};
    QString label = {};
    Icon icon = {};
    std::function<View()> leading = {};  // any other control before the label
    QString hint = {};                   // small, after the label: the key that does the same
    QColor color = {};                   // of its text, in place of the theme's
    QString tooltip = {};                // the name of a segment without a label; on a disabled one: why
    bool enabled = true;

    bool operator==(const KSegment& other) const {
        return value == other.value && label == other.label && icon == other.icon && hint == other.hint &&
               color == other.color && tooltip == other.tooltip && enabled == other.enabled &&
               bool(leading) == bool(other.leading);
    }
};

/// A row of segments; the controls below are made of it. Tab reaches the strip, the arrow keys go from segment to
/// segment. A segment whose label doesn't fit shows it whole in its tooltip.
class KSegmentedStrip : public KControl {
    Q_OBJECT

public:
    struct Props {
        std::vector<KSegment<int>> segments = {};
        std::function<bool(int value)> isSelected = {};
        Callback<void(int value)> onSelect = {};
        bool stretch = true;                // as wide as its parent, with segments of one width
                                            // where their labels allow it
        std::optional<double> height = {};  // the theme's row when left out
        KSegmentedVariant variant = KSegmentedVariant::panelRow;
        bool leadingDivider = false;
        bool trailingDivider = false;
        QAccessible::Role role = QAccessible::Button;  // of each segment
    };

    explicit KSegmentedStrip(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    /// A strip's props from those of a control with values of its own.
    template <class Value, class IsSelected>
    static Props stripOf(std::vector<KSegment<Value>> segments, IsSelected isSelected, Callback<void(Value)> onSelect);

private:
    void describe();
    void place();
    double inset() const;  // of the segments within an outline

    Props props_;
    ChildViews cells_;
    FocusGroup focusGroup_;
};

/// One of several values.
///   view<KSegmentedChoice<View>>({.segments = {{.value = View::tree, .label =
///   say.psdLayers()}, …},
///                                 .value = view_, .onChanged = [this](View
///                                 chosen) { … }})
template <class Value>
class KSegmentedChoice final : public KSegmentedStrip {
public:
    struct Props {
        std::vector<KSegment<Value>> segments = {};
        Value value = {};
        Callback<void(Value)> onChanged = {};
        bool stretch = true;
        KSegmentedVariant variant = KSegmentedVariant::panelRow;
    };

    using KSegmentedStrip::KSegmentedStrip;
    void setProps(Props next) {
        KSegmentedStrip::Props strip = stripOf<Value>(
            std::move(next.segments), [&](const Value& value) { return value == next.value; },
            std::move(next.onChanged));
        strip.stretch = next.stretch;
        strip.variant = next.variant;
        strip.role = QAccessible::RadioButton;
        KSegmentedStrip::setProps(std::move(strip));
    }
};

/// Values that are on or off, each by itself. `onToggle` is told which one was tapped.
template <class Value>
class KSegmentedToggles final : public KSegmentedStrip {
public:
    struct Props {
        std::vector<KSegment<Value>> segments = {};
        std::vector<Value> selected = {};
        Callback<void(Value)> onToggle = {};
        bool stretch = true;
        KSegmentedVariant variant = KSegmentedVariant::panelRow;
        bool trailingDivider = false;
    };

    using KSegmentedStrip::KSegmentedStrip;
    void setProps(Props next) {
        const auto& on = next.selected;
        KSegmentedStrip::Props strip = stripOf<Value>(
            std::move(next.segments),
            [&](const Value& value) { return std::find(on.begin(), on.end(), value) != on.end(); },
            std::move(next.onToggle));
        strip.stretch = next.stretch;
        strip.variant = next.variant;
        strip.trailingDivider = next.trailingDivider;
        strip.role = QAccessible::CheckBox;
        if (next.variant != KSegmentedVariant::panelRow) strip.height = theme().sizes.iconButtonHit;
        KSegmentedStrip::setProps(std::move(strip));
    }
};

/// Something that a strip can do. Without `onTap` it is disabled.
struct KStripAction {
    QString label = {};
    Icon icon = {};
    std::function<View()> leading = {};
    QString tooltip = {};
    bool enabled = true;
    Callback<void()> onTap = {};
    QColor color = {};
};

/// A row of actions, all of one width.
class KActionStrip final : public KSegmentedStrip {
    Q_OBJECT

public:
    struct Props {
        std::vector<KStripAction> actions = {};
        bool leadingDivider = false;
    };

    using KSegmentedStrip::KSegmentedStrip;
    void setProps(Props next);
};

/// Whether a box of grouped rows lies above: it draws the lines between them.
bool insideRowGroup(const QWidget* context);

template <class Value, class IsSelected>
KSegmentedStrip::Props KSegmentedStrip::stripOf(std::vector<KSegment<Value>> segments, IsSelected isSelected,
                                                Callback<void(Value)> onSelect) {
    Props strip;
    std::vector<Value> values;
    std::vector<bool> selected;
    for (KSegment<Value>& segment : segments) {
        strip.segments.push_back({int(values.size()), std::move(segment.label), segment.icon,
                                  std::move(segment.leading), std::move(segment.hint), segment.color,
                                  std::move(segment.tooltip), segment.enabled});
        selected.push_back(isSelected(segment.value));
        values.push_back(std::move(segment.value));
    }
    strip.isSelected = [selected](int index) { return selected[std::size_t(index)]; };
    if (onSelect) {
        strip.onSelect = [values, onSelect](int index) { onSelect(values[std::size_t(index)]); };
    }
    return strip;
}

}  // namespace quillo
