#include "runner/view_widget.h"

#include <QOpenGLWidget>
#include <QPainter>

namespace quillo {

namespace {

// What shows before the app has drawn.
constexpr QColor kBackground(26, 30, 46);

}  // namespace

ViewWidget::ViewWidget(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    // The toolkit makes a window anew when OpenGL comes into it later; then its handle would be gone.
    (new QOpenGLWidget(this))->hide();
}

void ViewWidget::setRoot(QWidget* root) {
    if (root == root_) return;
    delete root_;
    root_ = root;
    if (!root_) return;
    root_->setParent(this);
    root_->setGeometry(rect());
    root_->show();
}

void ViewWidget::paintEvent(QPaintEvent*) { QPainter(this).fillRect(rect(), kBackground); }

void ViewWidget::resizeEvent(QResizeEvent*) {
    if (root_) root_->setGeometry(rect());
}

}  // namespace quillo
