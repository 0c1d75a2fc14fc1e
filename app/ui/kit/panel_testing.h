#pragma once

// Shows a panel to a test, which uses it as people do: by what its controls say.

#include <QAbstractScrollArea>
#include <QApplication>
#include <QLineEdit>
#include <QTest>

#include "app/ui/kit/control.h"
#include "app/ui/kit/kit_testing.h"
#include "app/ui/kit/roots.h"

namespace quillo {

/// ShownPanel shown(panel);
/// shown.press("Add");  EXPECT_TRUE(shown.says("Smile"));
class ShownPanel {
public:
    explicit ShownPanel(QWidget& panel, QSize size = {360, 640}) : panel_(panel) {
        panel.resize(size);
        panel.show();
        (void)QTest::qWaitForWindowExposed(panel.window());
        QApplication::setActiveWindow(panel.window());  // there may be no window manager to do it
        settle();
    }

    /// The visible control that says this text; null when there is none.
    QWidget* find(const QString& text) const {
        for (QWidget* widget : panel_.findChildren<QWidget*>())
            if (widget->isVisible() && textOf(*widget) == text) return widget;
        return nullptr;
    }
    bool says(const QString& text) const { return find(text) != nullptr; }
    /// What all visible controls say, in their order; for messages of failed tests.
    QStringList texts() const {
        QStringList all;
        for (QWidget* widget : panel_.findChildren<QWidget*>())
            if (const QString text = textOf(*widget); widget->isVisible() && !text.isEmpty()) all << text;
        return all;
    }

    /// Clicks into the middle of the control. False, and a failure of the test, when nothing says this.
    bool press(const QString& text, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton) {
        QWidget* const widget = find(text);
        if (!widget) {
            ADD_FAILURE() << "nothing says " << text.toStdString() << ", only: " << texts().join(", ").toStdString();
            return false;
        }
        QTest::mouseClick(widget, button, keys, widget->rect().center());
        settle();
        return true;
    }
    /// Replaces the text of a field, known by its name, its hint or its text, and leaves it with this key.
    bool type(const QString& field, const QString& text, Qt::Key end = Qt::Key_Return) {
        for (auto* edit : panel_.findChildren<QLineEdit*>()) {
            if (!edit->isVisible() || (edit->accessibleName() != field && edit->placeholderText() != field && edit->text() != field))
                continue;
            edit->setFocus();
            edit->selectAll();
            QTest::keyClicks(edit, text);
            if (end) QTest::keyClick(edit, end);
            settle();
            return true;
        }
        ADD_FAILURE() << "no field " << field.toStdString();
        return false;
    }

    /// Lets the rebuilds happen that were asked for.
    static void settle() {
        for (int i = 0; i < 3; ++i) QCoreApplication::processEvents();
    }

private:
    static QString textOf(const QWidget& widget) {
        if (const auto* control = qobject_cast<const KControl*>(&widget)) {
            if (const QString label = control->info().label; !label.isEmpty()) return label;
        }
        return widget.accessibleName();
    }

    QWidget& panel_;
};

}  // namespace quillo
