#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

/// What the next calls meet instead of, or on the way to, their answer.
struct Fault {
    std::string path{};    // calls whose path below the API begins so, also "/blobs" and "/uploads"
    std::string method{};  // empty: any
    int times = 1;         // -1: until clearFaults()
    std::chrono::milliseconds delay{0};
    int status = 0;        // answered at once with this status, when it isn't 0
    std::string body{};    // with `status`; empty: {"detail": "The service refused."}
    bool cutsBody = false; // the answer breaks off in the middle
    bool loses = false;    // the call is carried out, but no answer comes back
};

struct RecordedCall {
    std::string method;
    std::string path;  // below the API
    std::string query;
    std::map<std::string, std::string> headers;  // names in lower case
    std::string body;                            // but not that of uploads
};

/// The service on a free local port, in threads of its own. All of it may be used from any thread.
class TestCloud {
public:
    explicit TestCloud(int port = 0);
    ~TestCloud();

    /// For VANTOR_API_BASE_URL: "http://127.0.0.1:<port>/api/v1".
    std::string apiUrl() const;

    /// Reads or changes what the service keeps: cloud.with([](World& world) { world.addUser("mira"); });
    template <class Work>
    auto with(Work&& work) {
        const std::lock_guard lock(mutex_);
        return work(world_);
    }

    void inject(Fault fault);
    void clearFaults();

    /// Those whose path begins so, oldest first.
    std::vector<RecordedCall> calls(const std::string& pathStart = "") const;
    int callCount(const std::string& method, const std::string& path) const;
    void forgetCalls();

    /// Ends the event streams; clients may open new ones.
    void dropStreams();
    int openStreams() const;
    /// No longer reachable, until it comes back on the same port.
    void vanish();
    void comeBack();

    /// Answers POST /test/<name>; none of these in tests.
    std::function<Json(const std::string& name, const Json& body)> control;

private:
    struct Front;
    friend struct Front;

    mutable std::recursive_mutex mutex_;
    int port_;
    World world_;
    std::vector<Fault> faults_;
    std::vector<RecordedCall> calls_;
    std::unique_ptr<Front> front_;
};

}  // namespace quillo::test_cloud
