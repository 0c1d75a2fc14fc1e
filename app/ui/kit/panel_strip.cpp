#include "app/ui/kit/panel_strip.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QApplication>
#include <QPointer>
#include <QScrollBar>
#include <QTimer>
#include <QWheelEvent>

#include "app/ui/kit/tool_card.h"

namespace quillo {

namespace {

// How far elastic sections follow their dock, as shares of their usual width.
constexpr double kNarrowest = 0.75, kWidest = 1.5;

/// Whether it makes use of room that is left over.
bool hasFlexSection(const ChildViews::Item& item) {
    const std::vector<KToolSection*> sections = partsBelow<KToolSection>(item.widget);
    return std::any_of(sections.begin(), sections.end(),
                       [](const KToolSection* section) { return section->maximumWidth() == QWIDGETSIZE_MAX; });
}

int widthOf(const ChildViews::Item& item) {
    if (item.layout.width >= 0) return item.layout.width;
    const std::vector<KToolCard*> cards = partsBelow<KToolCard>(item.widget);
    if (cards.empty()) return item.widget->sizeHint().width();
    int width = 0;
    for (const KToolCard* card : cards) width += card->sizeHint().width();
    return width;
}

}  // namespace

PanelStrip::PanelStrip(QWidget* parent) : ScrollBase(parent), panels_(viewport()), bar_(new QScrollBar(Qt::Horizontal, this)) {
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    bar_->hide();
    connect(bar_, &QScrollBar::valueChanged, horizontalScrollBar(), &QScrollBar::setValue);
    qApp->installEventFilter(this);
}

PanelStrip::~PanelStrip() = default;

void PanelStrip::setProps(Props next) {
    const std::vector<ChildViews::Item> before = panels_.items();
    if (panels_.update(std::move(next.panels))) updateGeometry();
    arrange();
    revealOpened(before);
}

/// Whoever opens a panel sees it, also where the others fill the room. Several at once are another workspace, and one in
/// the place of another is that of another document.
void PanelStrip::revealOpened(const std::vector<ChildViews::Item>& before) {
    QPointer<QWidget> opened;
    for (const ChildViews::Item& item : panels_.items()) {
        const auto wasThere = [&](const auto& old) { return old.widget == item.widget || old.place == item.place; };
        if (std::any_of(before.begin(), before.end(), wasThere)) continue;
        if (opened) return;
        opened = item.widget;
    }
    if (!opened || before.empty()) return;
    QTimer::singleShot(0, this, [this, opened] {  // its contents tell its width first
        if (!opened || sharesEqually()) return;
        arrange();
        reveal(opened->geometry());
    });
}

QSize PanelStrip::sizeHint() const {
    QSize size(0, 0);
    for (const ChildViews::Item& item : panels_.items()) {
        const QSize one = item.widget->sizeHint();
        size = {size.width() + widthOf(item), std::max(size.height(), one.height())};
    }
    return size;
}

QSize PanelStrip::minimumSizeHint() const { return {0, 0}; }

/// What it leaves for the panels. Where there are only headings there is no room for it; the wheel and the keyboard move those.
int PanelStrip::placeBar() {
    constexpr int kHeadingsOnly = 40;
    const QScrollBar* const own = horizontalScrollBar();
    const int height = bar_->sizeHint().height();
    const int above = this->height() - height;
    bar_->setGeometry(0, above, width(), height);
    bar_->setPageStep(own->pageStep());
    bar_->setRange(0, own->maximum());
    bar_->setValue(own->value());
    bar_->setVisible(own->maximum() > 0 && this->height() > kHeadingsOnly);
    return bar_->isHidden() ? this->height() : above;
}

void PanelStrip::resizeEvent(QResizeEvent*) { arrange(); }
void PanelStrip::showEvent(QShowEvent*) { arrange(); }
void PanelStrip::scrollContentsBy(int, int) { arrange(); }

bool PanelStrip::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest) {
        updateGeometry();
        arrange();
    }
    return ScrollBase::viewportEvent(event);
}

/// All by the same share, so that a section is as wide whatever its neighbours show. Where that isn't enough, the strip
/// scrolls, and they only give what it takes to see more sections of the first two cards whole.
void PanelStrip::stretchSections(int room) {
    std::vector<KToolSection*> elastic;
    double usual = 0, others = 0, widest = kWidest, leastShare = kNarrowest, ofFirst = 1;
    int cards = 0;
    const auto fitting = [&] { return usual > 0 ? (room - others) / usual : 1; };
    for (const ChildViews::Item& item : panels_.items()) {
        if (hasFlexSection(item)) widest = 1;
        const std::vector<KToolSection*> sections = partsBelow<KToolSection>(item.widget);
        if (!sections.empty()) ++cards;
        others += widthOf(item);
        for (const KToolSection* const section : sections) others -= section->sizeHint().width();
        for (KToolSection* const section : sections) {
            if (section->isElastic()) {
                elastic.push_back(section);
                usual += section->usualWidth();
                leastShare = std::max(leastShare, section->contentWidth() / section->usualWidth());
            } else {
                others += section->sizeHint().width();
            }
            if (cards <= 2 && fitting() >= leastShare) ofFirst = std::min(fitting(), 1.0);
        }
    }
    const double stretch = fitting() >= kNarrowest ? std::min(fitting(), widest) : ofFirst;
    double end = 0;
    for (KToolSection* const section : elastic) {  // to whole pixels, with none left over at the end of the dock
        const double begin = std::exchange(end, end + section->usualWidth() * stretch);
        section->setStretch((std::round(end) - std::round(begin)) / section->usualWidth());
    }
}

void PanelStrip::arrange() {
    const auto& items = panels_.items();
    const int count = int(items.size());
    const QSize room = viewport()->size();
    if (sharesEqually()) {
        horizontalScrollBar()->setRange(0, 0);
        placeBar();
        for (int i = 0; i < count; ++i) {
            const int begin = room.width() * i / count;
            items[std::size_t(i)].widget->setGeometry(begin, 0, room.width() * (i + 1) / count - begin, room.height());
        }
        return;
    }
    stretchSections(room.width());
    const int whole = sizeHint().width();
    horizontalScrollBar()->setPageStep(room.width());
    horizontalScrollBar()->setRange(0, std::max(0, whole - room.width()));
    const auto growing = std::find_if(items.begin(), items.end(), hasFlexSection);
    const ChildViews::Item* const last = growing != items.end() ? &*growing : items.empty() ? nullptr : &items.back();
    const int height = placeBar();
    int x = -horizontalScrollBar()->value();
    for (const ChildViews::Item& item : items) {
        int width = widthOf(item);
        if (&item == last) width += std::max(0, room.width() - whole);
        item.widget->setGeometry(x, 0, width, height);
        x += width;
    }
}

// Before the panels see it: with Ctrl the wheel belongs to the strip, without it to the panels.
bool PanelStrip::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::Wheel || !object->isWidgetType()) return ScrollBase::eventFilter(object, event);
    auto* widget = static_cast<QWidget*>(object);
    auto* wheel = static_cast<QWheelEvent*>(event);
    const bool within = widget == viewport() || viewport()->isAncestorOf(widget);
    if (!within || !(wheel->modifiers() & Qt::ControlModifier) || sharesEqually()) return false;
    const QPoint turned = wheel->pixelDelta().isNull() ? wheel->angleDelta() * 60 / 120 : wheel->pixelDelta();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() - turned.x() - turned.y());
    wheel->accept();
    return true;
}

}  // namespace quillo
