#pragma once

#include <functional>
#include <memory>
#include <unordered_map>

#include <QString>
#include <QVariant>

#include "platform/channels/method_reply.h"

namespace quillo::platform {

struct MethodCall {
    QString method;
    QVariant argument;
};

using MethodHandler = std::function<MethodReply(const MethodCall&)>;

/// One side of the line between the host program and the app: calls go to the handlers that the
/// other side has set. Belongs to the UI thread.
class Messenger {
public:
    Messenger() = default;
    Messenger(const Messenger&) = delete;
    Messenger& operator=(const Messenger&) = delete;

    /// Runs the other side's handler of the channel now. Without one the reply is "not implemented";
    /// a handler that throws gives an error of the code "failed".
    MethodReply call(const QString& channel, const MethodCall& call) const;

    /// Serves the channel's calls from the other side; the latest handler counts.
    /// Gives a number by which clearHandler() knows this one.
    int setHandler(const QString& channel, MethodHandler handler);
    void clearHandler(const QString& channel, int number);

private:
    friend class MessengerPair;
    struct Entry {
        int number;
        std::shared_ptr<const MethodHandler> handler;
    };

    const Messenger* peer_ = nullptr;
    std::unordered_map<QString, Entry> handlers_;
    int lastNumber_ = 0;
};

/// Both sides, connected.
class MessengerPair {
public:
    MessengerPair();

    Messenger& host() { return host_; }
    Messenger& app() { return app_; }

private:
    Messenger host_;
    Messenger app_;
};

}  // namespace quillo::platform
