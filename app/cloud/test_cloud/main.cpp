// The test cloud as a program: test_cloud [PORT [HANDLE ...]]
//
//   POST /test/approve    {"code": "QUIL-0002", "handle": "mira"}   a sign-in by the code that the app shows
//   POST /test/deny       {"code": "QUIL-0002"}
//   POST /test/user       {"handle": "mira", "display_name": "Mira Stone", …}
//   POST /test/fault      {"path": "/projects", "method": "GET", "times": 1, "delay_ms": 0, "status": 500,
//                          "cut": false, "lose": false}
//   POST /test/clear-faults
//   POST /test/sign-out   {"handle": "mira"}                       all tokens of the account are refused
//   POST /test/expire     {"handle": "mira"}                       only the access tokens are
//   POST /test/announce   {"body": "…", "link_url": "…", "level": "warning"}
//   POST /test/poll       {"question": "…", "options": [{"id": "a", "label": "…"}], "max_choices": 1,
//                          "allow_other": true}
//   POST /test/staff      {"thread": "thread-7", "body": "…"}
//   POST /test/relay      {"host": "127.0.0.1", "port": 3478, "username": "…", "credential": "…"}
//   POST /test/calls      {"path": "/projects"}                    what was asked, oldest first

#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "app/cloud/test_cloud/test_cloud.h"

using namespace quillo::test_cloud;

namespace {

Json control(TestCloud& cloud, const std::string& name, const Json& body) {
    const auto text = [&](const char* key) { return body.value(key, std::string()); };
    if (name == "fault") {
        cloud.inject({.path = text("path"),
                      .method = text("method"),
                      .times = body.value("times", 1),
                      .delay = std::chrono::milliseconds(body.value("delay_ms", 0)),
                      .status = body.value("status", 0),
                      .body = text("body"),
                      .cutsBody = body.value("cut", false),
                      .loses = body.value("lose", false)});
        return nullptr;
    }
    if (name == "clear-faults") return cloud.clearFaults(), nullptr;
    if (name == "calls") {
        Json list = Json::array();
        for (const RecordedCall& call : cloud.calls(text("path")))
            list.push_back(call.method + " " + call.path + (call.query.empty() ? "" : "?" + call.query));
        return list;
    }
    return cloud.with([&](World& world) -> Json {
        if (name == "approve") world.answerSignIn(text("code"), text("handle"), true);
        else if (name == "deny") world.answerSignIn(text("code"), "", false);
        else if (name == "user") world.addUser(text("handle"), body);
        else if (name == "sign-out") world.refuseAllTokens(text("handle"));
        else if (name == "expire") world.refuseAccessTokens(text("handle"));
        else if (name == "announce") world.announce(body);
        else if (name == "poll") return world.openPoll(body);
        else if (name == "staff") world.replyAsStaff(text("thread"), text("body"));
        else if (name == "relay") world.relay = body;
        else throw Refusal(404, "There is no /test/" + name + ".");
        return nullptr;
    });
}

}  // namespace

int main(int argc, char** argv) {
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    sigprocmask(SIG_BLOCK, &ends, nullptr);  // for all threads
    TestCloud cloud(argc > 1 ? std::atoi(argv[1]) : 0);
    cloud.control = [&](const std::string& name, const Json& body) { return control(cloud, name, body); };
    for (int i = 2; i < argc; ++i) cloud.with([&](World& world) { world.addUser(argv[i]); });
    std::printf("VANTOR_API_BASE_URL=%s\n", cloud.apiUrl().c_str());
    std::fflush(stdout);

    int received = 0;
    sigwait(&ends, &received);
}
