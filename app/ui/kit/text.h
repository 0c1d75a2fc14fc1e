#pragma once

#include "app/ui/kit/control.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/live.h"
#include "app/ui/view/view.h"

namespace quillo {

/// One of the named styles, looked up when the control paints:  .style = &TextStyleSet::smallMuted
using NamedStyle = TextStyle (TextStyleSet::*)() const;

/// A text, shown as it stands.
class KText final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Live<QString> text = {};
        NamedStyle style = &TextStyleSet::bodyPrimary;
        QColor color = {};  // in place of the style's
        Qt::Alignment align = Qt::AlignLeft | Qt::AlignVCenter;
        int maxLines = 1;  // 0: as many as it takes
        bool upperCase = false;
    };

    explicit KText(QWidget* parent = nullptr);
    void setProps(Props next);

    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    void paint(QPainter& painter) override;

private:
    TextStyle style() const;
    TextBlock block() const;

    LiveValue<QString> text_{[this] { refresh(); }};
    NamedStyle style_ = &TextStyleSet::bodyPrimary;
    QColor color_;
    Qt::Alignment align_;
    int maxLines_ = 1;
    bool upperCase_ = false;
};

/// A small upper-case label, as it stands in a panel's heading.
View upperLabel(QString text);

}  // namespace quillo
