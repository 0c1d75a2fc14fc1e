/*
 * Provides the outermost widget of a window: it paints the ground, stretches its content over the
 * whole area and steers focus for the window as a whole. The main window's variant also applies
 * the language at the start and on each notice from the locale service.
 */
#include "app/ui/kit/roots.h"

#include <QApplication>
#include <QLineEdit>
#include <QPainter>

#include "app/l10n/service/locale_service.h"
#include "app/ui/kit/prepare.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/text_style.h"
#include "app/ui/view/focus.h"

namespace quillo {

PanelWindowRoot::PanelWindowRoot(std::unique_ptr<QWidget> content) : content_(content.release()) {
    prepareKit();
    // paintEvent fills the whole rectangle, so Qt need not clear it first.
    setAttribute(Qt::WA_OpaquePaintEvent);
    // From here on Qt's parent ownership deletes the content, which the unique_ptr has released.
    content_->setParent(this);
}

void PanelWindowRoot::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), appThemeTokensOf(this).colors.bgPanel);
}

void PanelWindowRoot::resizeEvent(QResizeEvent*) { content_->resize(size()); }

void PanelWindowRoot::mousePressEvent(QMouseEvent*) {
    if (auto* input = qobject_cast<QLineEdit*>(QApplication::focusWidget())) input->clearFocus();
}

/// Else the toolkit gives the focus to the window's first control, which would take the next key.
bool PanelWindowRoot::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate && !window()->focusWidget()) window()->setFocus(Qt::ActiveWindowFocusReason);
    return QWidget::event(event);
}

bool PanelWindowRoot::focusNextPrevChild(bool next) { return moveFocusInOrder(window(), next); }

// The listener keeps a reference to the locale service, which therefore has to outlive this
// widget.
AppRoot::AppRoot(const LocaleService& locale, std::unique_ptr<QWidget> shell)
    : PanelWindowRoot(std::move(shell)), language_(locale.listen([&locale] { applyLanguage(locale.fonts()); })) {
    applyLanguage(locale.fonts());
}

}  // namespace quillo
