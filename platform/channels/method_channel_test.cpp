/*
 * Runs two channels of the same name over a connected pair, one on each side, to check how replies
 * come back and whose handler survives when channels end. In both tests the pair is declared
 * before the channels, so it is destroyed after them, as their destructors still reach into its
 * messengers.
 */
#include "platform/channels/method_channel.h"

#include <memory>
#include <stdexcept>

#include <gtest/gtest.h>

namespace quillo::platform {

TEST(MethodChannel, CallsReachTheOtherSideAndItsReplyComesBack) {
    MessengerPair line;
    MethodChannel host(line.host(), "vantor/test");
    MethodChannel app(line.app(), "vantor/test");
    EXPECT_TRUE(app.invoke("anything").isNotImplemented());

    host.setHandler([](const MethodCall& call) {
        if (call.method == "double") return MethodReply::success(call.argument.toLongLong() * 2);
        if (call.method == "refuse") return MethodReply::error("bad-args", "Expected map");
        if (call.method == "throw") throw std::runtime_error("no screen");
        return MethodReply::notImplemented();
    });
    app.setHandler([](const MethodCall&) { return MethodReply::success("from the app"); });

    EXPECT_EQ(app.invoke("double", 21), MethodReply::success(qlonglong(42)));
    EXPECT_EQ(app.invoke("refuse"), MethodReply::error("bad-args", "Expected map"));
    // The exception stops at the messenger; its what() text becomes the message.
    EXPECT_EQ(app.invoke("throw"), MethodReply::error("failed", "no screen"));
    EXPECT_TRUE(app.invoke("other").isNotImplemented());
    EXPECT_EQ(host.invoke("anything").value(), "from the app");
}

TEST(MethodChannel, AnEndingChannelTakesOnlyItsOwnHandlerAlong) {
    MessengerPair line;
    MethodChannel app(line.app(), "vantor/test");
    auto first = std::make_unique<MethodChannel>(line.host(), "vantor/test");
    auto second = std::make_unique<MethodChannel>(line.host(), "vantor/test");
    first->setHandler([](const MethodCall&) { return MethodReply::success(1); });
    // Both channels share one entry on the host's messenger: this handler, number 2, displaces
    // number 1, so ending `first` removes nothing.
    second->setHandler([&](const MethodCall&) {
        // Erases the entry being run; the call's own shared pointer keeps this closure alive until
        // it returns.
        second.reset();  // a handler may end its channel
        return MethodReply::success(2);
    });
    first.reset();
    EXPECT_EQ(app.invoke("m").value(), 2);
    EXPECT_TRUE(app.invoke("m").isNotImplemented());
}

}  // namespace quillo::platform
