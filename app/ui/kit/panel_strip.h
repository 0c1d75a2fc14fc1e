#pragma once

#include "app/ui/kit/scopes.h"
#include "app/ui/view/child_views.h"
#include "app/ui/view/scroll_box.h"

class QScrollBar;

namespace quillo {

/// Panels beside each other: at their own widths, scrolling sideways with their bar or with Ctrl and the wheel, or in
/// equal shares where an EqualShareScope lies above. Elastic sections of their cards take room that is left, and give
/// some where more is seen by it.
class PanelStrip final : public ScrollBase {
    Q_OBJECT

public:
    struct Props {
        Views panels = {};
    };

    explicit PanelStrip(QWidget* parent = nullptr);
    ~PanelStrip() override;
    void setProps(Props next);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    bool viewportEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void arrange();
    int placeBar();
    void stretchSections(int room);
    void revealOpened(const std::vector<ChildViews::Item>& before);
    bool sharesEqually() const { return isInside<EqualShareScope>(this); }

    ChildViews panels_;
    QScrollBar* bar_;  // below the panels while they don't all fit
};

}  // namespace quillo
