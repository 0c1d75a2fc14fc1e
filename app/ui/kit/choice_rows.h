/*
 * Declares the rows on which options are picked, and a template list that makes one row for each
 * value. State goes down as props and comes back through callbacks: the list marks the row whose
 * value equals the current one, and a tapped row passes its value to the owner. No class here
 * stores a new choice by itself, so the owner has to set the props again for it to show.
 */
#pragma once

#include <vector>

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"
#include "app/ui/view/boxes.h"

namespace quillo {

/// A check box with its label.
class KCheckRow final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        bool value = false;
        Callback<void(bool)> onChanged = {};
        QString tooltip = {};
        bool enabled = true;

        // The callback takes part in the comparison along with the visible fields.
        bool operator==(const Props&) const = default;
    };

    explicit KCheckRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    // Sends the opposite of the stored value and leaves the stored one alone, so two taps before
    // new props arrive both send the same value.
    void tapped() override { props_.onChanged(!props_.value); }
    void paintFocused(QPainter& painter) override;

private:
    QRectF box() const;

    Props props_;
};

/// One row of a list of options, of which one is chosen. KChoiceList is made of them.
class KChoiceRow final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        bool chosen = false;
        KChoiceMark mark = KChoiceMark::ring;
        bool hairline = false;  // above it
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KChoiceRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }
    bool needsKey(const QKeyEvent& key) const override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    Props props_;
    FadingColor fill_{this};
};

// Value has to be copyable and comparable with ==, as KChoiceList compares it and keeps a copy in
// each row's callback.
template <class Value>
struct KOption {
    Value value = {};
    QString label = {};
};

/// One value of several, each on a row of its own.
template <class Value>
class KChoiceList final : public QWidget {
public:
    struct Props {
        std::vector<KOption<Value>> options = {};
        Value value = {};
        Callback<void(Value)> onChanged = {};
        KChoiceMark mark = KChoiceMark::ring;
    };

    explicit KChoiceList(QWidget* parent = nullptr) : QWidget(parent), layout_(new FlexLayout(this)) {}
    // With options 1, 2 and 3 and the value 2, the second row is chosen. If no option equals the
    // value, no row is. The labels can be moved out because next is this call's own copy.
    void setProps(Props next) {
        Views rows;
        for (KOption<Value>& option : next.options) {
            // The first row gets no hairline, so the lines only separate rows.
            const bool first = rows.empty();
            // The callback holds copies of the value and of onChanged, since next is gone by the
            // time a row is tapped.
            rows.add(view<KChoiceRow>({.label = std::move(option.label),
                                       .chosen = option.value == next.value,
                                       .mark = next.mark,
                                       .hairline = !first,
                                       .onTap = [value = option.value, changed = next.onChanged] { changed(value); }}));
        }
        layout_->setChildren(std::move(rows));
    }

private:
    FlexLayout* layout_;
};

}  // namespace quillo
