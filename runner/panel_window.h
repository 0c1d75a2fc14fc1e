#pragma once

#include <functional>

#include <QWidget>

namespace quillo {

class ViewWidget;

/// A panel of the app in a window of its own: without a frame, resizable at its edges, with a border
/// of one pixel around the app's view. Closing only hides it.
class PanelWindow : public QWidget {
    Q_OBJECT

public:
    PanelWindow(QSize size, QColor border, std::function<void()> closed);

    ViewWidget& view() { return *view_; }

    void bringToFront();
    void setBorderColor(QColor color);
    /// Lets the window follow the pointer until the mouse button goes up.
    void startDrag();

private:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

    ViewWidget* view_;
    QColor border_;
    std::function<void()> closed_;
};

}  // namespace quillo
