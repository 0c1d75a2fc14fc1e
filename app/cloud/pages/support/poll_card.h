#pragma once

#include "app/base/timers.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// "Closes in 3 days", in whole days, hours or minutes; or that it has closed.
QString timeLeftText(const QDateTime& end);

/// One question of the makers, with the answers to choose from and, where it has one, a free answer.
class PollCard final : public Panel {
public:
    PollCard(QilCloudService& cloud, QString id);

protected:
    View build() override;

private:
    const PollOut* poll() const;
    Views choices(const PollOut& poll);
    bool isChosen(const QString& value) const;
    void choose(const QString& value, bool isOn);
    void changed();
    bool maySend(const PollOut& poll) const;
    void send();

    QilCloudService& cloud_;
    const QString id_;
    std::vector<QString> chosen_;  // in the order of choosing; the free answer is the empty one
    TextController other_;
    bool isSending_ = false;
    bool isSent_ = false;
    IntervalTimer clock_;
    LifetimeGuard guard_;
};

}  // namespace quillo
