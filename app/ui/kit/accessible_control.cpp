#include "app/ui/kit/accessible_control.h"

#include <QAccessibleWidget>

#include "app/ui/kit/control.h"

namespace quillo {

namespace {

class AccessibleControl final : public QAccessibleWidget, public QAccessibleValueInterface {
public:
    explicit AccessibleControl(KControl* control) : QAccessibleWidget(control) {}

    QAccessible::Role role() const override { return control().info().role; }

    QString text(QAccessible::Text kind) const override {
        if (kind == QAccessible::Name && control().accessibleName().isEmpty()) {
            const QString label = control().info().label;
            return label.isEmpty() ? control().toolTip() : label;
        }
        if (kind == QAccessible::Value) {
            if (const auto number = control().info().number) return number->text;
        }
        if (kind == QAccessible::Description && control().accessibleDescription().isEmpty()) return control().toolTip();
        return QAccessibleWidget::text(kind);
    }

    QAccessible::State state() const override {
        const ControlInfo info = control().info();
        QAccessible::State state = QAccessibleWidget::state();
        state.checkable = info.checked.has_value();
        state.checked = info.checked.value_or(false);
        state.checkStateMixed = info.mixed;
        state.expandable = info.expanded.has_value();
        state.expanded = info.expanded.value_or(false);
        state.collapsed = !info.expanded.value_or(true);
        state.selectable = info.selected || info.role == QAccessible::ListItem;
        state.selected = info.selected;
        state.disabled = state.disabled || info.disabled;
        return state;
    }

    QStringList actionNames() const override {
        QStringList names = QAccessibleWidget::actionNames();
        if (control().isTappable()) names.prepend(pressAction());
        return names;
    }
    void doAction(const QString& name) override {
        if (name == pressAction()) control().press();
        else QAccessibleWidget::doAction(name);
    }

    void* interface_cast(QAccessible::InterfaceType type) override {
        const ControlInfo info = control().info();
        if (type == QAccessible::ValueInterface && (info.fraction || info.number)) {
            return static_cast<QAccessibleValueInterface*>(this);
        }
        return QAccessibleWidget::interface_cast(type);
    }
    QVariant currentValue() const override { return number().value; }
    void setCurrentValue(const QVariant& value) override {
        if (control().isEnabled() && control().info().number) control().chooseNumber(value.toDouble());
    }
    QVariant minimumValue() const override { return number().minimum; }
    QVariant maximumValue() const override { return number().maximum; }
    QVariant minimumStepSize() const override { return number().step; }

private:
    ControlNumber number() const {
        const ControlInfo info = control().info();
        return info.number.value_or(ControlNumber{.value = info.fraction.value_or(0)});
    }
    KControl& control() const { return *static_cast<KControl*>(widget()); }
};

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
    auto* control = qobject_cast<KControl*>(object);
    return control ? new AccessibleControl(control) : nullptr;
}

}  // namespace

void installAccessibleControls() { QAccessible::installFactory(makeInterface); }

}  // namespace quillo
