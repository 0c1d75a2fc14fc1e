#pragma once

#include "app/base/timers.h"
#include "app/cloud/account/qil_account_service.h"

namespace quillo {

class AppDatabase;

/// Notes every 15 minutes that the studio runs, and tells the cloud service while somebody is signed in. What could not
/// be told waits, for 30 days at most.
class HeartbeatService {
public:
    struct Inputs {
        QilAccountService& account;
        AppDatabase& database;
    };
    explicit HeartbeatService(const Inputs& inputs);

    void start();
    Task<> recordBeat();
    /// The number that the service took; none when something kept them, or a flush runs already.
    Task<std::optional<int>> flush();

private:
    void storeBeat();
    Task<int> sendAll();

    const Inputs with_;
    bool wasSignedIn_;
    bool isFlushing_ = false;
    IntervalTimer timer_;
    LifetimeGuard guard_;
    ListenerScope scope_;
};

}  // namespace quillo
