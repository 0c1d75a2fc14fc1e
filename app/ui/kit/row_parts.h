#pragma once

#include <QElapsedTimer>

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"

namespace quillo {

/// A value with what it is. The labels of several rows stand in one column, beyond which a long one pushes its value.
class KLabelValueRow final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        QString value = {};

        bool operator==(const Props&) const = default;
    };

    explicit KLabelValueRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {100, sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;

private:
    double valueLeft() const;

    Props props_;
};

/// A word in a row that does something. Without `onTap` it is disabled; when that is so because of its own press, it shows
/// that it is at work.
class KRowAction final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        Callback<void()> onTap = {};
        QString tooltip = {};
        KRowActionTone tone = KRowActionTone::normal;
        bool pinned = false;  // in tables: shown also while the pointer is elsewhere
        bool leads = false;   // the next step of its row: clearer than others, and never in a menu

        bool operator==(const Props&) const = default;
    };

    explicit KRowAction(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override;

private:
    double ringSide() const;

    Props props_;
    QElapsedTimer pressed_;
    bool isAtWork_ = false;
    FadingColor fill_{this};
};

/// Shows a key combination, or asks for one while it listens. The keys themselves come to its panel.
class KKeyCaptureBox final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString text = {};
        bool listening = false;
        Callback<void()> onTap = {};
        QString label = {};  // what the keys are for, told to a screen reader

        bool operator==(const Props&) const = default;
    };

    explicit KKeyCaptureBox(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {std::min(40, sizeHint().width()), sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }

private:
    QString shownText() const;

    Props props_;
    FadingColor fill_{this, 100};
};

}  // namespace quillo
