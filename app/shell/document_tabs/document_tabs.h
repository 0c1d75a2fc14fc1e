#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class TabManager;

/// One tab for each open document, then the button for a new one.
class DocumentTabs final : public Panel {
public:
    struct Props {
        TabManager* documents = nullptr;
        bool quiet = false;  // as lines of text in a heading
    };

    explicit DocumentTabs(QWidget* parent = nullptr) : Panel(parent) {}
    void setProps(Props next) { props_ = next; }

protected:
    View build() override;
    void resizeEvent(QResizeEvent*) override { showFront(); }  // a tab came, or has another title

private:
    void showFront();

    Props props_;
    const void* front_ = nullptr;  // the tab that was scrolled to
};

}  // namespace quillo
