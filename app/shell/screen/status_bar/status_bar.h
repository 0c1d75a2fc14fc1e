#pragma once

#include <functional>
#include <optional>
#include <set>

#include "app/base/timers.h"
#include "app/notices/notice_centre.h"
#include "app/ui/view/panel.h"

namespace quillo {

class BackgroundTaskTracker;
class DocumentFileState;
class FrameTimings;
class LayerModel;
class MemoryUsageSampler;
class StatusLine;
class TabManager;

/// What the status bar shows of the document in front.
struct StatusDocument {
    const FrameTimings* timings = nullptr;
    const DocumentFileState* files = nullptr;
    const LayerModel* layers = nullptr;
    bool isEmpty = true;
    std::optional<double> readyMs = {};  // that its model took to build
    bool isRecordedInto = false;
};
StatusDocument statusOf(const TabManager& documents);

/// What the stage costs, once there is something on it.
struct StageLoad {
    struct Item {
        QString name;
        double ms = 0;
        bool isMocap = false;
    };
    double ms = 0;
    int itemCount = 0;
    std::vector<Item> items = {};  // those that are shown, the dearest first
};

/// The bar along the foot of the editor screen: what happens, whether the document is saved, and what the
/// studio costs. Its figures open cards with more about them.
class StatusBar final : public Panel {
public:
    struct Inputs {
        const StatusLine& line;
        NoticeCentre& notices;
        const BackgroundTaskTracker& tasks;
        MemoryUsageSampler& memory;
        const ChangeNotifier& documents;  // tells when another document is in front
        std::function<StatusDocument()> document;
        const ChangeNotifier* stage = nullptr;
        std::function<std::optional<StageLoad>()> stageLoad = {};
        std::function<View()> inbox = {};  // a control between the figures and the notices
    };
    /// All of them outlive the bar.
    explicit StatusBar(Inputs inputs, QWidget* parent = nullptr);

protected:
    View build() override;
    void paintEvent(QPaintEvent* event) override;

private:
    enum class Card { None, Notices, FrameCost, Memory };

    QString message() const;
    void showTasks();
    void showNewNotice();
    void toggle(Card card);
    View popover(Card card, View child, std::function<View()> content, double width);

    View savedState(const StatusDocument& document);
    View memoryReadout();
    View frameTime(const StatusDocument& document);
    View noticesBell();

    View noticeList();
    View noticeRow(const Notice& notice);
    View frameCost(const StatusDocument& document);
    View memoryUse();
    View cardHeading(QString title, Views more = {});

    const Inputs with_;
    Card open_ = Card::None;
    QStringList tasks_;
    Debouncer taskChanges_;
    Subscription taskNews_;
    QString notice_;
    int newestNotice_;
    Debouncer noticeEnd_;
    IntervalTimer minutes_;  // the ages of what it shows
    Subscription news_;
};

}  // namespace quillo
