/*
 * Turns requests into builds: a request marks the panel stale and posts at most one event, and
 * handling that event calls build() and gives the result to the layout. Size questions and showing
 * build a stale panel at once, so nobody measures old content. Each build has a number, by which
 * outdated subscriptions are told from those still wanted.
 */
#include "app/ui/view/panel.h"

#include <QCoreApplication>
#include <QEvent>

#include "app/base/guarded.h"
#include "app/ui/view/flex_layout.h"

namespace quillo {

namespace {

QEvent::Type rebuildEvent() {
    static const auto type = QEvent::Type(QEvent::registerEventType());
    return type;
}

}  // namespace

Panel::Panel(QWidget* parent) : QWidget(parent), layout_(new FlexLayout(this, {.direction = Direction::Stack})) {}

// A window hides itself in its destructor; controls that tell of their end then would call a panel that is
// half gone.
Panel::~Panel() { qDeleteAll(findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly)); }

void Panel::requestRebuild() {
    stale_ = true;
    if (posted_ || !isVisible()) return;  // showing it rebuilds it
    posted_ = true;
    QCoreApplication::postEvent(this, new QEvent(rebuildEvent()), Qt::HighEventPriority);
}

void Panel::rebuildNow() {
    if (building_) return;
    building_ = true;
    // Cleared before build(), so a request made during the build counts for the next one.
    stale_ = false;
    ++builds_;
    runGuarded("panel", [this] {
        Views content;
        content.add(build());
        // Drops what this build did not watch. If build() throws, neither this nor the next line
        // runs, and the old subscriptions and children stay.
        std::erase_if(watched_, [this](const auto& entry) { return entry.second.build != builds_; });
        layout_->setChildren(std::move(content));
    });
    building_ = false;
}

void Panel::ensureBuilt() const {
    if (stale_) const_cast<Panel*>(this)->rebuildNow();
}

bool Panel::event(QEvent* event) {
    if (event->type() == rebuildEvent()) {
        posted_ = false;
        // rebuildNow() may have done the work since the event was posted, and a panel hidden
        // meanwhile waits for its Show event.
        if (stale_ && isVisible()) rebuildNow();
        return true;
    }
    if (event->type() == QEvent::Show) ensureBuilt();
    return QWidget::event(event);
}

void Panel::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange || event->type() == QEvent::LanguageChange) requestRebuild();
    QWidget::changeEvent(event);
}

bool Panel::focusNextPrevChild(bool next) { return moveFocusInOrder(window(), next); }

QSize Panel::sizeHint() const {
    ensureBuilt();
    return QWidget::sizeHint();
}

QSize Panel::minimumSizeHint() const {
    ensureBuilt();
    return QWidget::minimumSizeHint();
}

bool Panel::hasHeightForWidth() const {
    ensureBuilt();
    return QWidget::hasHeightForWidth();
}

int Panel::heightForWidth(int width) const {
    ensureBuilt();
    return QWidget::heightForWidth(width);
}

}  // namespace quillo
