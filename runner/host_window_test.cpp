/*
 * Drives a real HostWindow from the app's side: the test's channels sit on host.messenger(), so
 * requests take the route that the app's own would. What the host calls back is noted in `calls`,
 * one string for each call with the method first. Showing, closing and dropping partly work
 * through queued calls, so those tests let the event loop run before they look.
 */
#include "runner/host_window.h"

#include <QDropEvent>
#include <QMimeData>
#include <QTest>
#include <QUrl>
#include <QWindow>
#include <gmock/gmock.h>

#include "platform/channels/method_channel.h"
#include "platform/windows/window_control.h"

namespace quillo {

using platform::MethodCall;
using platform::MethodChannel;
using platform::MethodReply;
using testing::ElementsAre;

TEST(HostWindow, TakesFourFifthsOfTheScreenInItsMiddle) {
    EXPECT_EQ(mainWindowBounds({0, 0, 1920, 1080}), QRect(192, 108, 1536, 864));
    // A second screen whose sizes don't divide evenly: its offset must be kept and the fractions
    // cut.
    EXPECT_EQ(mainWindowBounds({1920, 0, 1366, 767}), QRect(1920 + 137, 77, 1092, 613));
}

class HostViews : public testing::Test {
protected:
    // Ids are noted as text and dropped paths joined with '|', so a test can compare whole calls
    // as strings.
    HostViews() {
        panels.setHandler([this](const MethodCall& call) {
            calls += call.method + ' ' + call.argument.toString();
            return MethodReply::success();
        });
        drops.setHandler([this](const MethodCall& call) {
            calls += call.method + ' ' + call.argument.toStringList().join('|');
            return MethodReply::success();
        });
    }

    // Entries in `more` replace defaults of the same name. A refused call would give 0 instead of
    // an id.
    qint64 makePanel(QVariantMap more = {}) {
        QVariantMap arguments{{"engineId", host.engineId()}, {"width", 320}, {"height", 480}};
        arguments.insert(more);
        return panels.invoke("createView", arguments).value().toLongLong();
    }

    // Masks out the alpha, so the result compares with a plain 0xRRGGBB.
    static QRgb cornerColor(QWidget* panel) { return panel->grab().toImage().pixel(0, 0) & 0xffffff; }

    // Declared before the channels, which need its messenger when they are made and are destroyed
    // before it.
    HostWindow host{{}, {}};
    MethodChannel panels{host.messenger(), "vantor/multiview"};
    MethodChannel drops{host.messenger(), "vantor/drop"};
    QStringList calls;
};

TEST_F(HostViews, TheMainWindowShowsItselfWhenTheAppHasFilledIt) {
    EXPECT_FALSE(host.isVisible());
    auto* root = new QWidget;
    EXPECT_TRUE(host.setRootWidget(platform::AppHost::kMainView, root));
    // setRootWidget() only queues show(), so the window appears once this wait runs the event
    // loop.
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&host));
    EXPECT_EQ(root->size(), host.size());
}

TEST_F(HostViews, APreventedCloseOnlyAsksAndTheAnswerMayCloseTheWindow) {
    platform::WindowControl control(host.mainWindow());
    control.show();
    control.setPreventClose(true);
    int asked = 0;
    QObject::connect(&control, &platform::WindowControl::closeRequested, [&] {
        // The second request is answered from inside the close event. destroy() lifts the
        // prevention and queues another close, which passes the filter without a signal, so
        // `asked` ends at 2 and not 3.
        if (++asked == 2) control.destroy();
    });
    control.close();
    // Gives a wrongly queued close the chance to run, or the next check would prove little.
    QCoreApplication::processEvents();
    EXPECT_TRUE(host.isVisible());
    control.close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !host.isVisible(); }));
    EXPECT_EQ(asked, 2);
}

TEST_F(HostViews, APanelHasItsBorderAndIsOnlyHiddenByClosing) {
    // 0xFFFF0000 is beyond a 32-bit int, hence the 64-bit value. Its top byte is alpha, which
    // cornerColor() drops.
    const qint64 id = makePanel({{"borderColor", qlonglong(0xFFFF0000)}});
    EXPECT_NE(makePanel(), id);
    auto* root = new QWidget;
    ASSERT_TRUE(host.setRootWidget(id, root));
    QWidget* panel = root->window();
    EXPECT_TRUE(QTest::qWaitForWindowExposed(panel));
    EXPECT_EQ(panel->windowTitle(), "Layers");
    EXPECT_EQ(panel->size(), QSize(320, 480));
    // The border takes one pixel on each side: 320 - 2 = 318 and 480 - 2 = 478.
    EXPECT_EQ(QRect(root->mapTo(panel, QPoint()), root->size()), QRect(1, 1, 318, 478));
    EXPECT_EQ(cornerColor(panel), 0xFF0000u);

    panels.invoke("setBorderColor", QVariantMap{{"viewId", id}, {"color", 0x00FF00}});
    // Without a colour the call changes nothing, so the green of the line before has to remain.
    panels.invoke("setBorderColor", QVariantMap{{"viewId", id}});
    EXPECT_EQ(cornerColor(panel), 0x00FF00u);

    panel->close();
    EXPECT_FALSE(panel->isVisible());
    EXPECT_THAT(calls, ElementsAre("panelHidden " + QString::number(id)));
    // The id goes as an int here and as a 64-bit integer elsewhere; both must find the panel.
    panels.invoke("showView", QVariantMap{{"viewId", int(id)}});
    EXPECT_TRUE(panel->isVisible());
    panels.invoke("hideView", QVariantMap{{"viewId", id}});
    EXPECT_FALSE(panel->isVisible());
    // Still only the call from panel->close(): the app is told when the panel is closed, not when
    // it hides the panel itself.
    EXPECT_EQ(calls.size(), 1);
}

TEST_F(HostViews, WrongPanelCallsAreAnswered) {
    const auto badMap = MethodReply::error("bad-args", "Expected map");
    const auto failed = MethodReply::error("create-failed", "Failed to create panel view");
    const QVariantMap nobody{{"viewId", 99}};
    // Three kinds of answer are told apart. An argument that is no map is an error except for
    // startDrag, while an unknown or absent view id passes as success. In createView, a width
    // given as text is a bad argument, but a width of 0 is well formed and fails only at creation.
    const struct {
        QString method;
        QVariant argument;
        MethodReply reply;
    } cases[] = {
        {"createView", {}, badMap},
        {"hideView", 1, badMap},
        {"showView", "1", badMap},
        {"setBorderColor", QVariantList{1}, badMap},
        {"startDrag", 1, MethodReply::success()},
        {"startDrag", nobody, MethodReply::success()},
        {"hideView", nobody, MethodReply::success()},
        {"showView", QVariantMap{}, MethodReply::success()},
        {"createView", QVariantMap{{"engineId", 77}, {"width", 10}, {"height", 10}}, failed},
        {"createView", QVariantMap{{"engineId", host.engineId()}, {"width", 0}, {"height", 10}}, failed},
        {"createView", QVariantMap{{"engineId", host.engineId()}, {"width", "10"}, {"height", 10}},
         MethodReply::error("bad-args", "Expected engineId, width and height")},
        {"destroyView", nobody, MethodReply::notImplemented()},
    };
    for (const auto& [method, argument, reply] : cases) {
        EXPECT_EQ(panels.invoke(method, argument), reply) << method.toStdString();
    }
    // The id is looked up first, so the null root is never used.
    EXPECT_FALSE(host.setRootWidget(99, nullptr));
}

TEST_F(HostViews, DroppedFilesReachTheAppInOneCall) {
    auto* root = new QWidget;
    host.setRootWidget(makePanel(), root);
    // Sends the event straight to the window, where the filter of FileDrop sits. No drag of the
    // app's own is running, so the drop counts as coming from outside.
    const auto drop = [](QWindow* window, const QList<QUrl>& urls) {
        QMimeData data;
        data.setUrls(urls);
        QDropEvent event({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        // Starts out refused, so a true result means that the drop was really taken.
        event.ignore();
        QCoreApplication::sendEvent(window, &event);
        return event.isAccepted();
    };
    const QUrl web("https://example.org/face.png");
    // A web address among local files is left out without spoiling the drop; alone, as in the
    // third drop, it leaves no paths and the drop is refused.
    EXPECT_TRUE(drop(&host.mainWindow(), {QUrl::fromLocalFile("/art/顔 1.psd"), web, QUrl::fromLocalFile("/art/layers")}));
    EXPECT_TRUE(drop(root->window()->windowHandle(), {QUrl::fromLocalFile("/art/b.png")}));
    EXPECT_FALSE(drop(&host.mainWindow(), {web}));
    // The paths are sent by queued calls, so until here `calls` is empty.
    QCoreApplication::processEvents();
    EXPECT_THAT(calls, ElementsAre("dropped /art/顔 1.psd|/art/layers", "dropped /art/b.png"));
}

}  // namespace quillo
