#pragma once

// What a control learns from those above it: the look, and where in the studio it lies.

#include <memory>

#include <QColor>
#include <QHash>
#include <QWidget>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Where a control's scopes go on above it: its parent, or the control that opened it as an overlay.
QWidget* scopeParent(const QWidget* widget);

/// Tells everything below a widget that its surroundings changed: controls repaint, panels rebuild.
void refreshBelow(QWidget* widget);

/// A value that a widget provides to everything below it. The widget keeps the scope as a member.
template <class Value>
class InheritedScope {
public:
    explicit InheritedScope(QWidget* owner, Value value = {}) : owner_(owner), value_(std::move(value)) {
        all().insert(owner, this);
    }
    ~InheritedScope() { all().remove(owner_); }
    InheritedScope(const InheritedScope&) = delete;
    InheritedScope& operator=(const InheritedScope&) = delete;

    const Value& value() const { return value_; }
    void set(Value value) {
        if (value_ == value) return;
        value_ = std::move(value);
        refreshBelow(owner_);
    }

    /// The value nearest above a widget or on it; null when there is none.
    static const Value* find(const QWidget* from) {
        if (all().isEmpty()) return nullptr;
        for (const QWidget* widget = from; widget; widget = scopeParent(widget)) {
            if (const InheritedScope* scope = all().value(widget)) return &scope->value_;
        }
        return nullptr;
    }

private:
    static QHash<const QWidget*, const InheritedScope*>& all() {
        static QHash<const QWidget*, const InheritedScope*> scopes;
        return scopes;
    }

    QWidget* owner_;
    Value value_;
};

/// The look of what lies below. The app itself is the outermost scope, so there always is one.
using ThemeTokenScope = InheritedScope<std::shared_ptr<const ThemeTokens>>;

/// The look that a control paints itself with. Read it for each painting or build: the reference ends
/// with the next change.
const ThemeTokens& appThemeTokensOf(const QWidget* context);

struct HeaderForeground {
    QColor color;
    bool operator==(const HeaderForeground&) const = default;
};
/// The colour of the icons in a panel's heading.
using HeaderForegroundScope = InheritedScope<HeaderForeground>;

/// A place without a value: things inside only ask whether they are.
template <int>
struct PlaceMarker {
    bool operator==(const PlaceMarker&) const = default;
};
using PopOutWindowScope = InheritedScope<PlaceMarker<0>>;
using KRowGroupScope = InheritedScope<PlaceMarker<1>>;
using KTableCompactScope = InheritedScope<PlaceMarker<2>>;
using KToolCardStripScope = InheritedScope<PlaceMarker<3>>;
using KRackFlexScope = InheritedScope<PlaceMarker<4>>;
using EqualShareScope = InheritedScope<PlaceMarker<5>>;

template <class Scope>
bool isInside(const QWidget* context) {
    return Scope::find(context) != nullptr;
}

/// Held by what a control shows elsewhere in the window: the scopes of the control hold there too.
class KOverlayOwnerScope {
public:
    KOverlayOwnerScope(QWidget* overlay, QWidget* owner);
    ~KOverlayOwnerScope();
    KOverlayOwnerScope(const KOverlayOwnerScope&) = delete;
    KOverlayOwnerScope& operator=(const KOverlayOwnerScope&) = delete;

    void setOwner(QWidget* owner);

private:
    QWidget* overlay_;
};

}  // namespace quillo
