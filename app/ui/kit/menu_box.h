#pragma once

#include <QPointer>
#include <QTimer>

#include "app/ui/kit/container.h"
#include "app/ui/kit/menu.h"

namespace quillo {

/// The box of a menu with its lines, and the boxes that open beside them. It lies in the widget that it
/// may fill; whoever shows it gives it the keys.
class KMenuBox final : public KContainer {
    Q_OBJECT

public:
    explicit KMenuBox(QWidget* parent);
    ~KMenuBox() override;

    void setItems(std::vector<KMenuItem> items);
    void setLeastWidth(double width) { leastWidth_ = width; }
    /// Puts the mark on the first line that can be chosen.
    void chooseFirst();
    /// False for keys that mean nothing here: Escape, and Left and Right at the edge.
    bool handleKey(const QKeyEvent& event);

    ControlInfo info() const override { return {.role = QAccessible::PopupMenu}; }
    QSize sizeHint() const override;

    /// Something was chosen; its action runs next.
    Callback<void()> onChosen;
    /// The pointer came to the box, or to one beside it, or left.
    Callback<void(bool)> onHover;

protected:
    void paint(QPainter& painter) override;
    void hoverChanged() override { onHover(underMouse()); }
    void resizeEvent(QResizeEvent* event) override;

private:
    void describe();
    void setCurrent(int index);
    void move(int step);
    void moveToLetter(const QString& letter);
    void choose(int index);
    void openBeside(int index);
    void closeBeside();
    QWidget* rowAt(int index) const;

    std::vector<KMenuItem> items_;
    int current_ = -1;
    std::optional<double> leastWidth_;
    QPointer<KMenuBox> beside_;
    int besideOf_ = -1;
    QTimer pointing_;  // so that the pointer can cross other lines on its way to the box beside
};

}  // namespace quillo
