#pragma once

#include <QColor>
#include <QElapsedTimer>

class QWidget;

namespace quillo {

/// A fill that fades when its colour changes. Asked for while painting, it repaints its control until
/// the fade is over.
class FadingColor {
public:
    explicit FadingColor(QWidget* owner, int milliseconds = 200) : owner_(owner), duration_(milliseconds) {}

    QColor next(const QColor& target);

private:
    QColor now() const;

    QWidget* owner_;
    int duration_;
    QColor from_;
    QColor to_;
    QElapsedTimer clock_;
};

/// A colour between two, without the grey that transparent black would bring in.
QColor mixColors(const QColor& from, const QColor& to, double fraction);
QColor withOpacity(QColor color, double opacity);

}  // namespace quillo
