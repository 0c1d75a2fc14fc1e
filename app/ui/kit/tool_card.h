#pragma once

#include "app/base/enum_names.h"
#include "app/ui/kit/container.h"

namespace quillo {

QUILLO_ENUM(KToolWidth, compact, narrow, regular, wide, pad, flex)

/// The usual width of a section in pixels; none for `flex`, which takes what is left.
std::optional<double> toolSectionWidth(const ThemeTokens& theme, KToolWidth width);

/// Which sections of the tool cards below it the artist has closed (or opened, if they start closed), by "key/title".
/// The dock that shows the cards holds one, so that a card opens as it was left.
class KClosedSections {
public:
    virtual ~KClosedSections() = default;
    virtual bool isClosed(const QString& section) const = 0;
    virtual void setClosed(const QString& section, bool closed) = 0;
};
using KClosedSectionsScope = InheritedScope<KClosedSections*>;

/// One part of a tool card: a heading, then its rows. A click on the heading closes it to an upright strip
/// with its title, a click on the strip opens it again. Made with toolSection().
class KToolSection final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        KToolWidth width = KToolWidth::regular;
        double minWidth = 0;  // while it is open
        bool elastic = false;  // wider and narrower with the dock: for sliders, pads and names
        View content = {};
        View header = {};  // between heading and content, from edge to edge
        View footer = {};  // at the foot, from edge to edge
        bool padded = true;
        bool rows = false;  // it begins with a row, which reaches both sides: a gap above is all it needs
        QString id = {};  // tells it from others of its card where titles may be alike
        bool startsClosed = false;
    };

    explicit KToolSection(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }  // its heading has the name
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {sizeHint().width(), 0}; }

    bool isClosed() const;
    void setClosed(bool closed);

    bool isElastic() const { return elastic_ && !isClosed(); }
    /// How wide it is in its dock, as a share of its usual width. Only elastic sections follow.
    void setStretch(double stretch);
    double usualWidth() const;
    /// What its content takes at least.
    double contentWidth() const;

protected:
    void paint(QPainter& painter) override;

private:
    void showOpenOrClosed();
    QString storedName() const;

    QString title_;
    QString id_;
    KToolWidth width_ = KToolWidth::regular;
    double minWidth_ = 0;
    bool elastic_ = false;
    double stretch_ = 1;
    bool startsClosed_ = false;
    bool isChanged_ = false;  // closed or opened by the artist, where no dock remembers it
};

View toolSection(KToolSection::Props props);

/// The settings of one tool or panel in the dock below the canvas: a band in the colours of its kind of
/// work, with its sections side by side.
///   view<KToolCard>({.title = say.cage(), .key = "cage",
///                    .sections = {toolSection({.title = say.build(), .content = buildRows()}),
///                                 when(hasPoints, [&] { return toolSection({…}); })}})
class KToolCard final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        QString key = {};  // of the theme's "dynamic-card" colours
        Views sections = {};
    };

    explicit KToolCard(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }  // its heading has the name
    QSize sizeHint() const override;
    const QString& key() const { return key_; }
    const KeyedStyle& style() const { return theme().dynamicCard.styleFor(key_); }

protected:
    void paint(QPainter& painter) override;

private:
    QString title_;
    QString key_;
};

/// Sections or cards below a widget, without those that are just being taken away.
template <class Part>
std::vector<Part*> partsBelow(const QWidget* widget) {
    std::vector<Part*> parts;
    for (Part* const part : widget->findChildren<Part*>())
        if (!part->isHidden() || !part->testAttribute(Qt::WA_WState_ExplicitShowHide)) parts.push_back(part);
    return parts;
}

}  // namespace quillo
