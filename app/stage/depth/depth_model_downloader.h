#pragma once

#include <chrono>
#include <optional>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/stage/depth/depth_models.h"

namespace quillo {

/// Fetches depth models, one at a time. Only whole files get their name: what was broken off leaves nothing.
class DepthModelDownloader final : public ChangeNotifier {
public:
    /// A server that says nothing for so long has gone.
    explicit DepthModelDownloader(std::chrono::milliseconds longestSilence = std::chrono::seconds(60))
        : longestSilence_(longestSilence) {}

    std::optional<DepthEncoder> current() const { return current_; }
    double progress() const { return progress_; }  // 0 to 1; 0 while the length is unknown
    qint64 receivedBytes() const { return received_; }
    const QString& lastError() const { return lastError_; }  // null when there is none
    void forgetError();

    /// The model's file; empty when there is none, also while another one is on its way.
    Task<QString> download(DepthEncoder encoder);

private:
    Task<> fetch(DepthEncoder encoder, QString target);

    const std::chrono::milliseconds longestSilence_;
    std::optional<DepthEncoder> current_;
    double progress_ = 0;
    qint64 received_ = 0;
    QString lastError_;
    LifetimeGuard guard_;
};

}  // namespace quillo
