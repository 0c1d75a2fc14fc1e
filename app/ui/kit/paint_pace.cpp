#include "app/ui/kit/paint_pace.h"

#include <algorithm>
#include <chrono>
#include <map>

#include <QApplication>
#include <QEvent>
#include <QTimer>
#include <QWidget>

namespace quillo {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds kLongestPause{250};  // after a standstill the window has to answer again

class PaintPace final : public QObject {
public:
    using QObject::QObject;

    /// A window asks once to be painted, however much changed, and not again before it was.
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() != QEvent::UpdateRequest || !object->isWidgetType()) return false;
        const Clock::time_point start = Clock::now();
        const Clock::duration free = start.time_since_epoch() - painting_;
        std::erase_if(pauses_, [free](const auto& pause) { return pause.second <= free; });
        if (const auto pause = pauses_.find(object); pause != pauses_.end()) {
            const auto wait = std::chrono::ceil<std::chrono::milliseconds>(pause->second - free);
            QTimer::singleShot(wait, Qt::PreciseTimer, object, [object] {
                QCoreApplication::postEvent(object, new QEvent(QEvent::UpdateRequest), Qt::LowEventPriority);
            });
            return true;
        }
        object->event(event);
        const Clock::duration taken = Clock::now() - start;
        painting_ += taken;
        pauses_[object] = free + std::min<Clock::duration>(taken / 2, kLongestPause);
        return true;
    }

private:
    // Each window has its own pause, or a slow one would keep the others from their turn. It ends at a time on a clock
    // that stands still while any window is painted, so that they leave time together, too.
    std::map<QObject*, Clock::duration> pauses_;
    Clock::duration painting_{};  // so far
};

}  // namespace

void installPaintPace() { qApp->installEventFilter(new PaintPace(qApp)); }

}  // namespace quillo
