/*
 * Draws the bar over a popped-out dock: its title, a button that docks it again, and the surface
 * on which a window drag starts. setProps() builds the row; a left press leaves its position in
 * pressedAt_, and the first move far enough from there calls onDrag_.
 */
#include "app/shell/docks/pop_out_title.h"

#include <QApplication>
#include <QMouseEvent>

#include "app/l10n/editor_messages.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr int kHeight = 35;

}  // namespace

PopOutTitle::PopOutTitle(QWidget* parent) : KContainer(parent) { new TypedTextKeeper(*this); }

void PopOutTitle::setProps(Props next) {
    // Copied, because the title is moved into the text below while info() still needs it.
    title_ = next.title;
    onDrag_ = std::move(next.onDrag);
    arrange({.direction = Direction::Row, .padding = {10, 0, 4, 0}, .align = Align::Center},
            {view<KText>({.text = std::move(next.title), .style = &TextStyleSet::bodyPrimary}).expand(),
             view<KIconButton>({.icon = "panel-left-open",
                                .tooltip = editorMessages().dockBack(),
                                .size = KIconSize::small,
                                .onTap = std::move(next.onDockBack)}),
             space(8)});
    refresh();
}

QSize PopOutTitle::sizeHint() const { return {KContainer::sizeHint().width(), kHeight}; }

void PopOutTitle::paint(QPainter& painter) { painter.fillRect(rect(), theme().colors.bgSurface); }

void PopOutTitle::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) pressedAt_ = event->position();
}

/// Not before the pointer moves: after a mere click, the window would hang on it.
void PopOutTitle::mouseMoveEvent(QMouseEvent* event) {
    if (!pressedAt_ || !(event->buttons() & Qt::LeftButton)) return;
    // With a start distance of 10, a move of 6 across and 4 down is just enough.
    if ((event->position() - *pressedAt_).manhattanLength() < QApplication::startDragDistance()) return;
    // Cleared first, so that one press starts one drag at most.
    pressedAt_.reset();
    onDrag_();
}

}  // namespace quillo
