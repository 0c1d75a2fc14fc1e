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
        if (kind == QAccessible::Description && control().accessibleDescription().isEmpty()) return control().toolTip();
        return QAccessibleWidget::text(kind);
    }

    QAccessible::State state() const override {
        const ControlInfo info = control().info();
        QAccessible::State state = QAccessibleWidget::state();
        state.checkable = info.checked.has_value();
        state.checked = info.checked.value_or(false);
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
        if (type == QAccessible::ValueInterface && control().info().fraction) {
            return static_cast<QAccessibleValueInterface*>(this);
        }
        return QAccessibleWidget::interface_cast(type);
    }
    QVariant currentValue() const override { return control().info().fraction.value_or(0); }
    void setCurrentValue(const QVariant&) override {}
    QVariant minimumValue() const override { return 0.0; }
    QVariant maximumValue() const override { return 1.0; }
    QVariant minimumStepSize() const override { return 0.0; }

private:
    KControl& control() const { return *static_cast<KControl*>(widget()); }
};

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
    auto* control = qobject_cast<KControl*>(object);
    return control ? new AccessibleControl(control) : nullptr;
}

}  // namespace

void installAccessibleControls() { QAccessible::installFactory(makeInterface); }

}  // namespace quillo
