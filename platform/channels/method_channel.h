#pragma once

#include "platform/channels/messenger.h"

namespace quillo::platform {

/// A named channel on one side's messenger: calls the other side's methods and serves its calls.
///   MethodChannel drops(messenger, "vantor/drop");
///   drops.setHandler([this](const MethodCall& call) { ... return MethodReply::success(); });
class MethodChannel {
public:
    /// The messenger must outlive the channel.
    MethodChannel(Messenger& messenger, QString name) : messenger_(messenger), name_(std::move(name)) {}
    ~MethodChannel() { messenger_.clearHandler(name_, handler_); }
    MethodChannel(const MethodChannel&) = delete;
    MethodChannel& operator=(const MethodChannel&) = delete;

    MethodReply invoke(const QString& method, QVariant argument = {}) const {
        return messenger_.call(name_, {method, std::move(argument)});
    }
    void setHandler(MethodHandler handler) { handler_ = messenger_.setHandler(name_, std::move(handler)); }

private:
    Messenger& messenger_;
    QString name_;
    int handler_ = 0;
};

}  // namespace quillo::platform
