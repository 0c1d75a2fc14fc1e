#pragma once

#include <QObject>
#include <QPoint>
#include <QSize>

class QWindow;

namespace quillo::platform {

/// The edges of a window of that size that a point lies on, in a band along its inside.
Qt::Edges edgesAt(QSize window, QPoint point, int band);

/// Lets the user resize a borderless window by its edges and corners, whatever lies under the pointer
/// there. Does nothing while the window is maximised or fills the screen.
class EdgeResizer : public QObject {
    Q_OBJECT

public:
    /// The band's width is in logical pixels. The window must outlive the resizer.
    EdgeResizer(QWindow& window, int band);
    ~EdgeResizer() override;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void showCursor(Qt::Edges edges);

    QWindow& window_;
    int band_;
    Qt::Edges shown_;
};

}  // namespace quillo::platform
