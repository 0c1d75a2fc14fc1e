#pragma once

#include <functional>
#include <memory>

#include "app/files/tracker/recording.h"

namespace quillo {

/// Takes uploaded clips: POST /clips with {"name": …, "frames": […]}. A clip is read on threads of its own while it
/// arrives.
class ClipReceiverService {
public:
    static constexpr int kPort = 16124;

    /// `accept` is called on the thread that makes the service, which needs an event loop; false refuses the take because
    /// there is no document for it. A port that is taken is logged, and the app does without the service.
    explicit ClipReceiverService(std::function<bool(Recording)> accept, int port = kPort);
    ~ClipReceiverService();

private:
    class Server;
    std::unique_ptr<Server> server_;
};

}  // namespace quillo
