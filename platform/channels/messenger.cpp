/*
 * Passes calls straight across a connected pair: a call looks up its channel in the peer's table,
 * never in its own, and turns what the handler throws into an error reply.
 */
#include "platform/channels/messenger.h"

#include <exception>

namespace quillo::platform {

MethodReply Messenger::call(const QString& channel, const MethodCall& call) const {
    if (!peer_) return MethodReply::notImplemented();
    const auto found = peer_->handlers_.find(channel);
    if (found == peer_->handlers_.end()) return MethodReply::notImplemented();
    const auto handler = found->second.handler;  // it may replace or remove itself
    try {
        // An empty handler ends up here too: std::function throws bad_function_call, so the reply
        // is "failed".
        return (*handler)(call);
    } catch (const std::exception& error) {
        return MethodReply::error(QStringLiteral("failed"), QString::fromUtf8(error.what()));
    } catch (...) {
        return MethodReply::error(QStringLiteral("failed"), QStringLiteral("unknown failure"));
    }
}

int Messenger::setHandler(const QString& channel, MethodHandler handler) {
    const int number = ++lastNumber_;
    handlers_[channel] = {number, std::make_shared<const MethodHandler>(std::move(handler))};
    return number;
}

void Messenger::clearHandler(const QString& channel, int number) {
    const auto found = handlers_.find(channel);
    // After handlers 1 and 2 were set on one channel, clearing 1 leaves 2 in place.
    if (found != handlers_.end() && found->second.number == number) handlers_.erase(found);
}

MessengerPair::MessengerPair() {
    host_.peer_ = &app_;
    app_.peer_ = &host_;
}

}  // namespace quillo::platform
