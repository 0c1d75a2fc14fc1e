/*
 * Operates the device panels as an artist would, by pressing buttons and typing into dialogs,
 * against a simulated phone on the local machine. The fixture puts one link, one tracker and one
 * library behind all panels, so the effect of a press can be checked on the services themselves.
 * Whatever crosses the network or waits in a coroutine is polled for, not expected at once.
 */
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "app/tracker/panels/device/device_section.h"
#include "app/tracker/panels/device/phone_link_chip.h"
#include "app/tracker/panels/device/tracker_device_picker.h"
#include "app/tracker/phone_testing/simulated_phone.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"
#include "platform/dns_sd/service_announcer.h"

using namespace quillo;

namespace {

// Lends the session its own link and tracker, so that the section finds the same objects that the
// tests look at. The controller is fed from the link's frames.
struct DevicePanels : testing::Test {
    DevicePanels() {
        useBuiltAssets();
        session.context.parts.lend(link);
        session.context.parts.lend(tracker);
        session.context.parts.provide<MocapController>([this](EditorContext&) {
            return std::make_unique<MocapController>(MocapController::Inputs{.phone = &link.frames});
        });
    }

    TestEditingSession session;
    MocapLibrary& library = session.document.part<MocapLibrary>();
    PhoneLinkService link;
    // The order of the members counts: the tracker is built from the link and the stores, so both
    // have to stand above it.
    MocapStoreService stores{[this] { return &library; }};
    TrackerService tracker{link, stores};
    SimulatedPhone phone{{"jawOpen"}};
    // The process id tells this run's phone from one that another process announces at the same
    // time.
    const QString name = QStringLiteral("Phone %1").arg(QCoreApplication::applicationPid());
    const TrackerFrame frame{.blendShapes = {{"jawOpen", 1}}, .points = {{0, 0, 0.1}}};
};

TEST_F(DevicePanels, LinkRecordAndTakeSnapshots) {
    const platform::ServiceAnnouncer announcer("_vantor._udp", name, QHostAddress::LocalHost, phone.port());
    QWidget window;
    window.resize(600, 500);
    auto* section = new DeviceSection(session.context);
    // The window is its parent and deletes it.
    section->setParent(&window);
    section->resize(200, 300);
    ShownPanel shown(window, window.size());

    // The button is disabled at this point, so the press must have no effect.
    shown.press("Record");
    EXPECT_FALSE(tracker.isRecording()) << "there is no phone to record";
    // Started past the button, to reach a recording without a phone. The section then has to say
    // so while the take is still running.
    tracker.startRecording();
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("No frame to capture")) << "nobody waits for a take that can't come";
    shown.press("Stop recording");

    shown.press("Connect phone");
    shown.press("Scan");
    ASSERT_TRUE(QTest::qWaitFor([&] { return shown.says(name); }));
    // A double click answers the dialog at once, without its button.
    QTest::mouseDClick(shown.find(name), Qt::LeftButton);
    ASSERT_TRUE(QTest::qWaitFor([&] { return phone.isStreaming(); }));
    auto& mocap = session.context.part<MocapController>();
    // The frame is sent anew at each poll, so a lost or early one doesn't fail the test.
    ASSERT_TRUE(QTest::qWaitFor([&] {
        phone.send(frame);
        return !mocap.currentFrame()->points.empty();
    }));
    EXPECT_EQ(mocap.mode(), MocapSourceMode::live);

    shown.press("Record");
    phone.send(frame);
    // Lets the event loop deliver the frame before the document goes away.
    QTest::qWait(20);
    // Stopping has to work without a document, and the take must still land in the library where
    // it began.
    session.document.layers.setDocument(std::nullopt);  // as in a new tab
    ShownPanel::settle();
    shown.press("Stop recording");
    session.document.layers.setDocument(LayerDocument{.width = 400, .height = 300});
    ASSERT_EQ(library.data().recordings.size(), 1u) << "it is there before it has a name";
    // The field is found by the suggested name. The renaming follows in a coroutine, hence the
    // wait below.
    shown.type("Take 1", "Warm-up");
    EXPECT_TRUE(QTest::qWaitFor([&] { return library.data().recordings[0].name() == "Warm-up"; }));

    shown.press("Take snapshot");
    shown.type("Snapshot 1", "Grin");
    EXPECT_TRUE(QTest::qWaitFor([&] { return library.data().snapshots.size() == 1; }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown.says("Snapshot \"Grin\" saved"); }));
    // Saving a snapshot has to be a single step to undo.
    session.commands.undo();
    EXPECT_TRUE(library.data().snapshots.empty());
}

TEST_F(DevicePanels, ChipTellsOfThePhone) {
    PhoneLinkChip chip(link, [] { return nullptr; });
    ShownPanel shown(chip, {300, 28});
    EXPECT_FALSE(shown.says("Disconnect"));
    // A phone that doesn't answer holds the link in its connecting state long enough to read the
    // text. Once it answers, the same attempt must succeed without a second connect().
    phone.answersHandshakes = false;
    link.connect("127.0.0.1", phone.port(), "Anna's phone");
    shown.settle();
    EXPECT_TRUE(shown.says("Anna's phone (connecting…)"));
    phone.answersHandshakes = true;
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown.says("Anna's phone"); }));
    shown.press("Disconnect");
    EXPECT_EQ(link.state(), PhoneLinkService::State::disconnected);
    EXPECT_FALSE(shown.says("Anna's phone"));
}

TEST(TrackerDevicePicker, KeepsAnAddressThatLacksSomething) {
    useBuiltAssets();
    TrackerDevicePicker picker;
    ShownPanel shown(picker, {400, 400});
    // Found by its hint. The complaint is set only when the dialog tries to connect, and the typed
    // text has to survive it.
    shown.type("192.0.2.5:4242", "10.0.0.2");
    EXPECT_TRUE(shown.says("An address needs a host and a port: 192.0.2.5:4242")) << shown.texts().join(", ").toStdString();
    EXPECT_EQ(picker.findChild<QLineEdit*>()->text(), "10.0.0.2");
}

TEST(DeviceAddress, IsHostAndPort) {
    EXPECT_EQ(deviceAtAddress(" 10.0.0.2:4242")->host, "10.0.0.2");
    EXPECT_EQ(deviceAtAddress("phone.local:80")->port, 80);
    // Each lacks a host or a usable port; 70000 is above 65535, the largest that fits 16 bits.
    for (const char* wrong : {"", "10.0.0.2", ":80", "a:", "a:x", "a:0", "a:70000"})
        EXPECT_FALSE(deviceAtAddress(wrong)) << wrong;
}

}  // namespace
