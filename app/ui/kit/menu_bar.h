#pragma once

#include <vector>

#include <QPointer>
#include <QTimer>

#include "app/base/change_notifier.h"
#include "app/ui/kit/menu.h"

namespace quillo {

class KMenuBox;

/// What is open of a bar of menus: nothing, its titles, or one menu. The panel with the bar keeps one and
/// watches it. It closes when the pointer has left it for a quarter of a second, and on a press elsewhere.
class KMenuBarController final : public QObject, public ChangeNotifier {
public:
    KMenuBarController();

    /// Whether the titles are to be seen, for a bar that can be folded away.
    bool isExpanded() const { return expanded_; }
    void expand();
    const QString& openKey() const { return open_; }
    void open(const QString& key);

    void pointerCame() { closing_.stop(); }
    void pointerLeft();
    void closeAll();
    /// Gives the keys to the first title, and opens its menu.
    void enterByKey();

    /// A press on this control, or a pointer that rests there, doesn't close the bar.
    void include(QWidget* control);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool includes(const QWidget* widget) const;

    bool expanded_ = false;
    QString open_;
    QTimer closing_;
    QPointer<QWidget> focusBefore_;
    std::vector<QPointer<QWidget>> included_;
};

/// The title of a drop-down menu. Pointing at it opens the menu, and so do a click, Enter and Down; Left and
/// Right go on to the menu beside it.
class KMenuBarButton final : public KControl {
    Q_OBJECT

public:
    struct Props {
        KMenuBarController* bar = nullptr;  // outlives the button
        QString label = {};                 // also the key of the menu in the bar
        Icon icon = {};                     // shown in place of the label
        std::vector<KMenuItem> items = {};
        bool alignRight = false;  // the menu ends where the button ends

        bool operator==(const Props&) const = default;
    };

    explicit KMenuBarButton(QWidget* parent = nullptr);
    ~KMenuBarButton() override;
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    /// Takes the keys, and opens the menu with its first line chosen.
    void openByKey();

protected:
    void paint(QPainter& painter) override;
    void tapped() override;
    void hoverChanged() override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void moveEvent(QMoveEvent* event) override;

private:
    bool isOpen() const;
    void showBox();
    void goBeside(int step);

    Props props_;
    Subscription subscription_;
    QPointer<KMenuBox> box_;
    FadingColor fill_{this, 100};
};

}  // namespace quillo
