#pragma once

#include <QWidget>

namespace quillo {

/// The shadow of a box that floats over its parent's other children. It follows the box and ends with it.
class KShadow final : public QWidget {
public:
    explicit KShadow(QWidget* box);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void follow();

    QWidget* box_;
};

}  // namespace quillo
