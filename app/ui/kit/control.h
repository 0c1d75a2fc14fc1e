#pragma once

#include <optional>

#include <QAccessible>
#include <QWidget>

#include "app/ui/kit/fading_color.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/text_style.h"
#include "app/ui/view/callback.h"

namespace quillo {

/// The opacity of what is disabled.
inline constexpr double kDisabledOpacity = 0.45;

/// A number that a control shows and lets people change.
struct ControlNumber {
    double value = 0;
    double minimum = 0;
    double maximum = 1;
    double step = 0;
    QString text = {};  // as it is written

    bool operator==(const ControlNumber&) const = default;
};

/// What a control says to assistive technology.
struct ControlInfo {
    QAccessible::Role role = QAccessible::Client;
    QString label = {};
    std::optional<bool> checked = {};
    std::optional<double> fraction = {};  // of a progress or level, 0 to 1
    std::optional<ControlNumber> number = {};
    bool selected = false;
    bool disabled = false;
    bool mixed = false;                  // checked for some of what it stands for
    std::optional<bool> expanded = {};  // whether what it folds away is to be seen

    bool operator==(const ControlInfo&) const = default;
};

/// The base of the kit's painted controls: it knows where the pointer is, whether the keyboard focus
/// is to be seen, and how to be pressed. A control keeps its Props, and in setProps calls
///   if (replace(props_, std::move(next))) refresh();
/// Everything it needs from the theme it reads while it paints or measures.
class KControl : public QWidget {
    Q_OBJECT

public:
    explicit KControl(QWidget* parent = nullptr);

    virtual ControlInfo info() const = 0;
    /// Does what a click does; for keys and assistive technology.
    void press();
    /// Chooses a number, for controls that tell one.
    virtual void chooseNumber(double) {}
    bool isTappable() const { return tappable_; }

    struct PointerState {
        bool hovered = false;
        bool pressed = false;
        bool focused = false;
    };
    /// Shows this state for good, deaf to the pointer: for pictures of controls.
    void hold(const PointerState& state);

protected:
    virtual void paint(QPainter& painter) = 0;
    virtual void tapped() {}
    /// Whether the control needs this key now, before it is a shortcut of the studio. The usual answer: what presses a
    /// control that was reached by keyboard. After a click the keys stay with the studio.
    virtual bool needsKey(const QKeyEvent& key) const;
    bool reachedByKeyboard() const { return focusShown_ && hasFocus(); }
    /// The pointer came or left.
    virtual void hoverChanged() { update(); }
    /// Shows that the control has the keyboard focus: an outline around it, with these corners.
    virtual void paintFocused(QPainter& painter);
    virtual double focusRadius() const;

    /// Takes the new props; true when one of them can be seen. A Props record compares by default.
    template <class Props>
    static bool replace(Props& props, Props next) {
        const bool differs = !(props == next);
        props = std::move(next);
        return differs;
    }
    /// What the control shows has changed: measures, paints and tells anew.
    void refresh();
    /// The same where its size is another matter, as for a value that moves with every frame.
    void refreshValue();
    /// Whether it can be clicked, and reached with Tab.
    void setTappable(bool tappable);

    const ThemeTokens& theme() const { return appThemeTokensOf(this); }
    TextStyleSet text() const { return TextStyleSet(theme()); }
    bool hovered() const { return hovered_ && isEnabled(); }
    bool pressed() const { return pressed_; }
    /// A press became something else, such as a drag: it won't tap.
    void cancelPress() {
        if (std::exchange(pressed_, false)) update();
    }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    bool hovered_ = false;
    bool pressed_ = false;
    bool tappable_ = false;
    bool focusShown_ = false;
    bool held_ = false;
    std::unique_ptr<ControlInfo> told_;  // to a screen reader, when one listens
};

/// Whether the focus came by keyboard, and so has to be seen.
bool showsFocus(const QFocusEvent& event, bool shownBefore);

/// Outlines something that has the keyboard focus.
void paintFocus(QPainter& painter, const QRectF& rect, double radius, const QColor& color);

}  // namespace quillo
