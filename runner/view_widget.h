#pragma once

#include <QPointer>
#include <QWidget>

namespace quillo {

/// No window can be pulled smaller, so that the user still finds it.
inline constexpr QSize kSmallestWindow(136, 39);

/// A place that one widget of the app fills.
class ViewWidget : public QWidget {
    Q_OBJECT

public:
    explicit ViewWidget(QWidget* parent);

    /// Takes the widget and deletes the one before.
    void setRoot(QWidget* root);

private:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

    QPointer<QWidget> root_;
};

}  // namespace quillo
