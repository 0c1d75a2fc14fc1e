#pragma once

#include <memory>

#include <QObject>
#include <QRect>
#include <QString>

class QWindow;

namespace quillo::platform {

class EdgeResizer;

/// Controls one top-level window and tells what the user does to it. Works on windows of widgets too:
/// WindowControl(*widget->windowHandle()).
class WindowControl : public QObject {
    Q_OBJECT

public:
    /// The window must outlive the control.
    explicit WindowControl(QWindow& window);
    ~WindowControl() override;

    QString title() const;
    void setTitle(const QString& title);

    /// Without the system's title bar the program draws its own; the window can still be resized at
    /// its edges.
    void setTitleBarHidden(bool hidden);

    void show();
    void hide();
    bool isVisible() const;
    /// Brings the window to the front and gives it the keyboard.
    void focus();

    QRect bounds() const;
    void setBounds(const QRect& bounds);

    bool isMaximized() const;
    bool isMinimized() const;
    bool isFullScreen() const;
    void maximize();
    void unmaximize();
    void minimize();
    /// Back from minimised to what the window was before.
    void restore();
    void setFullScreen(bool fullScreen);

    /// Let the window follow the pointer until the mouse button goes up; call them while it is down.
    void startDragging();
    void startResizing(Qt::Edges edges);

    /// While closing is prevented, every request to close only tells `closeRequested`.
    void setPreventClose(bool prevent);
    /// Asks to close the window, as its close button does.
    void close();
    /// Closes the window without asking.
    void destroy();

Q_SIGNALS:
    void closeRequested();
    void maximized();
    void unmaximized();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void setState(Qt::WindowState state, bool on);

    QWindow& window_;
    std::unique_ptr<EdgeResizer> edges_;
    bool preventClose_ = false;
    bool wasMaximized_ = false;
};

}  // namespace quillo::platform
