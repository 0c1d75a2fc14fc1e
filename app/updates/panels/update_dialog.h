#pragma once

#include "app/ui/kit/dialog.h"
#include "app/updates/update_service.h"

namespace quillo {

/// Looks for a newer release as it opens, and offers the way to it.
class UpdateDialog final : public DialogPanel {
public:
    explicit UpdateDialog(UpdateService& updates);

protected:
    View build() override;

private:
    QString statusText() const;
    Views progressRows() const;
    void open(const QString& address) const;
    Task<> install();

    UpdateService& updates_;
    std::optional<UpdateCheckResult> result_;
    std::optional<std::pair<qint64, qint64>> progress_;  // received bytes, all bytes
    bool isInstalling_ = false;
    QString failure_;
    LifetimeGuard guard_;
};

}  // namespace quillo
