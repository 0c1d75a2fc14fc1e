#include "app/cloud/test_cloud/test_cloud.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <thread>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <httplib.h>

namespace quillo::test_cloud {

namespace {

const std::string kApi = "/api/v1";

/// The path as it was sent, each segment decoded on its own; a slash within one is refused.
std::string pathOf(const httplib::Request& request) {
    // The check needs the raw target, because in the decoded path an encoded slash looks like a
    // separator. The query is cut off first, so %2F is allowed there.
    const std::string raw = request.target.substr(0, request.target.find('?'));
    if (raw.find("%2F") != std::string::npos || raw.find("%2f") != std::string::npos)
        throw Refusal(400, "A slash in a name.");
    return request.path;
}

std::string queryOf(const httplib::Request& request) {
    const std::size_t mark = request.target.find('?');
    return mark == std::string::npos ? std::string() : request.target.substr(mark + 1);
}

void answerJson(httplib::Response& response, const Json& json) {
    if (json.is_null()) response.status = 204;
    else response.set_content(json.dump(), "application/json");
}

}  // namespace

/// The HTTP side: one server for as long as the service is reachable.
struct TestCloud::Front {
    explicit Front(TestCloud& cloud) : cloud(cloud) {
        // An open event stream occupies one pool thread for as long as it lasts, so this number
        // bounds streams and ordinary calls together.
        server.new_task_queue = [] { return new httplib::ThreadPool(48); };
        server.set_keep_alive_max_count(1);  // an idle connection would hold the end up
        server.set_tcp_nodelay(true);
        const httplib::Server::Handler handle = [this](const httplib::Request& request, httplib::Response& response) {
            try {
                // A Refusal brings its own status. Other exceptions, such as a parse error from
                // Json::parse, become a 500 with their text in detail.
                answer(request, response);
            } catch (const Refusal& refusal) {
                response.status = refusal.status;
                response.set_content(Json{{"detail", refusal.what()}}.dump(), "application/json");
            } catch (const std::exception& error) {
                response.status = 500;
                response.set_content(Json{{"detail", std::string("test cloud: ") + error.what()}}.dump(),
                                     "application/json");
            }
        };
        server.Get(".*", handle).Post(".*", handle).Put(".*", handle).Patch(".*", handle).Delete(".*", handle);
    }

    // The port must be bound before this call. Waiting for is_running() matters because httplib's
    // stop() has no effect on a server that is not running yet, and the join in the destructor
    // would then hang.
    void listen() {
        thread = std::thread([this] { server.listen_after_bind(); });
        while (!server.is_running()) std::this_thread::yield();
    }

    ~Front() {
        // The flag comes first so that woken streams see it and end. The join waits for the pool
        // threads, which streams still running would keep busy.
        stopping = true;
        news.notify_all();
        server.stop();
        if (thread.joinable()) thread.join();
    }

    void answer(const httplib::Request& request, httplib::Response& response) {
        const std::string path = pathOf(request);
        const bool isApi = path.starts_with(kApi + "/");
        // Only the prefix goes, the slash stays: "/api/v1/events" becomes "/events". Recorded
        // calls and fault paths use this short form.
        const std::string apiPath = isApi ? path.substr(kApi.size()) : path;
        const bool isTransfer = path.starts_with("/blobs/") || path.starts_with("/uploads/");
        if (isTransfer && request.has_header("Authorization"))
            throw Refusal(400, "A signed address takes no other credentials.");

        const Fault fault = meet(request, apiPath, isTransfer);
        // meet() has released mutex_ by now, so a delayed call does not hold up the others.
        std::this_thread::sleep_for(fault.delay);
        // A fault with a status replaces the answer: the World is not asked and nothing in it
        // changes.
        if (fault.status != 0) {
            response.status = fault.status;
            response.set_content(fault.body.empty() ? R"({"detail": "The service refused."})" : fault.body, "application/json");
            return;
        }
        if (isApi && apiPath == "/events") return streamEvents(request, response);
        answerWhole(request, response, path, apiPath, isApi);
        // Here the World has already carried out the call, so the client sees a broken reply to a
        // change that did happen. If answerWhole() throws, its error goes out uncut instead.
        if (!fault.cutsBody && !fault.loses) return;
        const std::string body = response.body;
        response.body.clear();
        // One byte more than the body is announced, so the reply can never be complete, even for
        // an empty body. Of 10 bytes, 11 are announced and 5 sent, or none if the fault loses the
        // reply; returning false then ends the connection. The body is captured by value because
        // the provider runs after answer() has returned.
        response.set_content_provider(body.size() + 1, "application/json",
                                      [body, loses = fault.loses](std::size_t, std::size_t, httplib::DataSink& sink) {
                                          if (!loses) sink.write(body.data(), body.size() / 2);
                                          return false;
                                      });
    }

    /// Writes the call down and takes the fault that waits for it.
    Fault meet(const httplib::Request& request, const std::string& path, bool isTransfer) {
        const std::lock_guard lock(cloud.mutex_);
        RecordedCall call{request.method, path, queryOf(request), {}, isTransfer ? std::string() : request.body};
        for (const auto& [name, value] : request.headers) call.headers[lowered(name)] = value;
        cloud.calls_.push_back(std::move(call));
        // The first match in order of injection wins. A fault's path is a prefix and an empty
        // method fits any; calls under /test/ meet no fault, so control stays reachable.
        for (auto fault = cloud.faults_.begin(); fault != cloud.faults_.end(); ++fault) {
            if (path.starts_with("/test/") || !path.starts_with(fault->path) ||
                (!fault->method.empty() && fault->method != request.method))
                continue;
            // Copied first, because erase() destroys the element. With times 2 the fault strikes
            // twice and is removed on the second; with times 0 it stays until clearFaults().
            const Fault met = *fault;
            if (fault->times > 0 && --fault->times == 0) cloud.faults_.erase(fault);
            return met;
        }
        return {};
    }

    void answerWhole(const httplib::Request& request, httplib::Response& response, const std::string& path,
                     const std::string& apiPath, bool isApi) {
        // Held for the whole answer, so calls change the World one at a time and the blob pointer
        // below stays valid while its bytes are copied.
        const std::lock_guard lock(cloud.mutex_);
        World& world = cloud.world_;
        if (path.starts_with("/blobs/")) {
            const std::string* bytes = world.blob(path.substr(7));
            if (!bytes) throw Refusal(404, "No such blob.");
            response.set_content(*bytes, "application/octet-stream");
        } else if (path.starts_with("/uploads/")) {
            // The search starts behind "/uploads/", which is 9 characters: "/uploads/abc/3" gives
            // the upload "abc" and part 3.
            const std::size_t slash = path.find('/', 9);
            response.set_header(
                "ETag", world.putPart(path.substr(9, slash - 9), std::stoi(path.substr(slash + 1)), request.body));
        } else if (path == "/device") {  // where the browser approves a sign-in
            const std::string handle = request.get_param_value("handle");
            if (!handle.empty()) world.answerSignIn(request.get_param_value("code"), handle, true);
            response.set_content(handle.empty() ? "Add &handle=NAME to approve the sign-in.\n" : "Signed in.\n",
                                 "text/plain");
        } else if (path.starts_with("/test/")) {
            const Json body = request.body.empty() ? Json::object() : Json::parse(request.body);
            if (!cloud.control) throw Refusal(404, "Not found.");
            answerJson(response, cloud.control(path.substr(6), body));
        } else {
            Call call;
            for (const auto& [key, value] : request.params) call.query[key] = value;
            if (!request.body.empty()) call.body = Json::parse(request.body);
            const std::string bearer = request.get_header_value("Authorization");
            // Without the "Bearer " prefix the token is left empty and the World decides what such
            // a caller may do.
            const std::string access = bearer.starts_with("Bearer ") ? bearer.substr(7) : std::string();
            const auto answer = isApi ? world.answer(request.method, apiPath, access, std::move(call)) : std::nullopt;
            if (!answer) throw Refusal(404, "There is no " + request.method + " " + path + ".");
            answerJson(response, *answer);
        }
    }

    void streamEvents(const httplib::Request& request, httplib::Response& response) {
        const std::string bearer = request.get_header_value("Authorization");
        const std::string user = cloud.with(
            [&](World& world) { return world.userOf(bearer.substr(std::min<std::size_t>(7, bearer.size()))); });
        // Refusing here, before the provider is set, still allows a plain 401; once the stream has
        // begun its status is fixed.
        if (user.empty()) throw Refusal(401, "The token is not valid.");
        // Who has seen nothing yet hears what happens from now on.
        const int last = std::atoi(request.get_param_value("since").c_str());
        // A missing or zero since starts at the newest event. The position is shared through a
        // pointer because the provider is called repeatedly and, as a const lambda, could not
        // change a captured int.
        const auto since = std::make_shared<int>(last ? last : latestEvent.load());
        const int era = streamEra;
        ++streams;
        response.set_chunked_content_provider(
            "text/event-stream",
            [this, since, user, era](std::size_t, httplib::DataSink& sink) {
                std::string text;
                {
                    std::unique_lock lock(newsMutex);
                    // The timeout makes an idle stream write at least about twice a second, and
                    // bounds the wait if a notification from ~Front() or dropStreams() slips in
                    // before the wait begins. newsMutex is released before the World is entered,
                    // since tellNews() takes it with mutex_ already held.
                    news.wait_for(lock, std::chrono::milliseconds(500),
                                  [&] { return latestEvent > *since || stopping || era != streamEra; });
                }
                if (stopping || era != streamEra) return false;
                cloud.with([&](World& world) {
                    // The last seen id serves as the next index, which relies on ids counting up
                    // from 1 without gaps: after id 2 the loop starts at index 2, the event with
                    // id 3. Other users' events move the position too, so they do not wake this
                    // stream again.
                    for (std::size_t i = std::size_t(*since); i < world.events().size(); ++i) {
                        const Event& event = world.events()[i];
                        *since = event.id;
                        if (event.handle != user) continue;
                        text += "id: " + std::to_string(event.id) + "\nevent: " + event.kind +
                                "\ndata: " + Json{{"ref", event.ref}}.dump() + "\n\n";
                    }
                });
                // A line starting with a colon is a comment that event stream clients ignore.
                // Writing it reveals a closed connection, as the write then fails and the stream
                // ends.
                if (text.empty()) text = ": still here\n\n";
                return sink.write(text.data(), text.size());
            },
            [this](bool) { --streams; });
    }

    // Reads the World without locking, so the caller must hold mutex_. Setting latestEvent under
    // newsMutex keeps a stream from missing it between testing its condition and falling asleep.
    void tellNews() {
        {
            const std::lock_guard lock(newsMutex);
            latestEvent = int(cloud.world_.events().size());
        }
        news.notify_all();
    }

    TestCloud& cloud;
    httplib::Server server;
    std::thread thread;
    std::mutex newsMutex;
    std::condition_variable news;
    std::atomic<bool> stopping = false;
    // Each stream remembers the value it was opened with and ends once this differs, so raising it
    // drops the present streams but not later ones.
    std::atomic<int> streamEra = 0;
    std::atomic<int> streams = 0;
    std::atomic<int> latestEvent = 0;
};

namespace {

/// A port that nobody uses now; the service keeps it when it vanishes and comes back.
int freePort() {
    const int probe = ::socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    // The port in address is still 0, which asks the system to choose one; getsockname() then
    // reports the choice.
    const bool isBound = ::bind(probe, reinterpret_cast<sockaddr*>(&address), size) == 0 &&
                         ::getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size) == 0;
    ::close(probe);
    if (!isBound) throw std::runtime_error("no free port");
    return ntohs(address.sin_port);
}

}  // namespace

// Port 0 means choose a free one. The World's address is built from port_, so port_ must be
// declared before world_ in the class.
TestCloud::TestCloud(int port) : port_(port ? port : freePort()), world_("http://127.0.0.1:" + std::to_string(port_)) {
    world_.onEvent = [this] {
        // While the service is away there is nobody to wake; events raised then are picked up when
        // comeBack() calls tellNews().
        if (front_) front_->tellNews();
    };
    comeBack();
}

// Ending the server first matters, because its threads use the other members until they are
// joined.
TestCloud::~TestCloud() { vanish(); }

std::string TestCloud::apiUrl() const { return "http://127.0.0.1:" + std::to_string(port_) + kApi; }

void TestCloud::inject(Fault fault) {
    const std::lock_guard lock(mutex_);
    faults_.push_back(std::move(fault));
}

void TestCloud::clearFaults() {
    const std::lock_guard lock(mutex_);
    faults_.clear();
}

// Returns copies, so the result stays valid after forgetCalls(). An empty pathStart matches every
// call, whereas callCount() compares the whole path.
std::vector<RecordedCall> TestCloud::calls(const std::string& pathStart) const {
    const std::lock_guard lock(mutex_);
    std::vector<RecordedCall> found;
    std::copy_if(calls_.begin(), calls_.end(), std::back_inserter(found),
                 [&](const RecordedCall& call) { return call.path.starts_with(pathStart); });
    return found;
}

int TestCloud::callCount(const std::string& method, const std::string& path) const {
    const std::lock_guard lock(mutex_);
    return int(std::count_if(calls_.begin(), calls_.end(),
                             [&](const RecordedCall& call) { return call.method == method && call.path == path; }));
}

void TestCloud::forgetCalls() {
    const std::lock_guard lock(mutex_);
    calls_.clear();
}

// Needs a present front_, so call it only while the service is reachable. The server keeps running
// and clients can connect again at once.
void TestCloud::dropStreams() {
    ++front_->streamEra;
    front_->news.notify_all();
}

// After dropStreams() the count falls as each stream wakes and is released, not immediately.
int TestCloud::openStreams() const { return front_ ? front_->streams.load() : 0; }

void TestCloud::vanish() {
    // Declared outside the locked block so that the Front is destroyed after mutex_ is released.
    // Its destructor waits for running calls, which may themselves need mutex_ to finish.
    std::unique_ptr<Front> front;
    {
        const std::lock_guard lock(mutex_);
        front = std::move(front_);
    }
}

// Binds the same port again, so addresses handed out earlier keep working. If binding fails,
// front_ is left untouched.
void TestCloud::comeBack() {
    auto front = std::make_unique<Front>(*this);
    if (!front->server.bind_to_port("127.0.0.1", port_))
        throw std::runtime_error("the port " + std::to_string(port_) + " is taken");
    front->listen();
    const std::lock_guard lock(mutex_);
    front_ = std::move(front);
    // A new Front starts with latestEvent 0; this brings it level with the events the World
    // already holds.
    front_->tellNews();
}

}  // namespace quillo::test_cloud
