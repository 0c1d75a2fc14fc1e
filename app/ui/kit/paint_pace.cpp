#include "app/ui/kit/paint_pace.h"

#include <algorithm>
#include <chrono>

#include <QApplication>
#include <QEvent>
#include <QTimer>
#include <QWidget>

namespace quillo {

namespace {

using Clock = std::chrono::steady_clock;

class PaintPace final : public QObject {
public:
    using QObject::QObject;

    /// A window asks once to be painted, however much changed, and not again before it was.
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() != QEvent::UpdateRequest || !object->isWidgetType()) return false;
        const Clock::time_point start = Clock::now();
        if (start < next_) {
            const auto wait = std::chrono::ceil<std::chrono::milliseconds>(next_ - start);
            QTimer::singleShot(wait, Qt::PreciseTimer, object, [object] {
                QCoreApplication::postEvent(object, new QEvent(QEvent::UpdateRequest), Qt::LowEventPriority);
            });
            return true;
        }
        object->event(event);
        const Clock::time_point end = Clock::now();
        next_ = end + (end - start) / 2;
        return true;
    }

private:
    Clock::time_point next_{};
};

}  // namespace

void installPaintPace() { qApp->installEventFilter(new PaintPace(qApp)); }

}  // namespace quillo
