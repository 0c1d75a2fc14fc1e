/*
 * Checks how bindings choose an action, then sends mouse, wheel and resize events to a real
 * CanvasHost and reads back the view, the parts of the session and the painted frames. The fixture
 * shows a document of 2000 by 1000 in a canvas whose rulers leave 1100 by 700. Fitting and
 * repainting happen in later turns of the event loop, so checks that depend on them wait for a
 * condition instead of reading it at once.
 */
#include "app/shell/screen/canvas_host.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <QWheelEvent>
#include <gtest/gtest.h>

#include "app/base/files.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/canvas_guides.h"
#include "app/engine/context/looked_at.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/settings/assets/asset_path_testing.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/shell/editor/editor_testing.h"
#include "app/shell/screen/pointer_action.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/ui/kit/text.h"

namespace quillo {
namespace {

TEST(PointerAction, NeedsExactlyTheKeysOfTheBinding) {
    const std::vector<PointerBinding> bindings{
        {AppAction::panCanvas, {"ctrl"}, Qt::LeftButton},
        {AppAction::zoomCanvas, {"ctrl", "shift"}, Qt::RightButton},
        {AppAction::moveLayer, {}, Qt::LeftButton},
    };
    const auto action = [&](Qt::MouseButton button, Qt::KeyboardModifiers held) {
        return resolveMouseAction(bindings, button, held);
    };
    EXPECT_EQ(action(Qt::LeftButton, Qt::ControlModifier), AppAction::panCanvas);
    // The left button with both keys matches nothing: panning wants Ctrl alone, zooming the right
    // button, and moving a layer no keys.
    EXPECT_EQ(action(Qt::LeftButton, Qt::ControlModifier | Qt::ShiftModifier), AppAction::none);
    EXPECT_EQ(action(Qt::RightButton, Qt::ControlModifier | Qt::ShiftModifier), AppAction::zoomCanvas);
    // Qt reports the keypad as a modifier, but it doesn't count as a held key, so the binding
    // without keys still fits.
    EXPECT_EQ(action(Qt::LeftButton, Qt::KeypadModifier), AppAction::moveLayer);
}

struct CanvasHostTest : testing::Test {
    CanvasHostTest() {
        useSourceAssets();
        // Set before load(), so that the bindings are looked up in a folder of this test and not
        // in the user's own.
        qputenv("APPDATA", userFolder.path().toUtf8());
        bindings.load();
        context.document.layers.setDocument(LayerDocument{.width = 2000, .height = 1000});
        host.resize(1128, 728);  // less the rulers: 1100 × 700
        host.setEditor(&session.editor);
        host.show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&host));
    }
    ~CanvasHostTest() override { host.setEditor(nullptr); }

    void wheel(QPointF at, QPoint angle) {
        // No pixel delta and no trackpad, so zoomOf counts in notches: an angle of 120 is one.
        QWheelEvent event(at, host.mapToGlobal(at), {}, angle, Qt::NoButton, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&host, &event);
    }

    // The order counts: host comes last and so is destroyed first, while the bindings and the
    // session it refers to are still there. context and view point into session and need it built
    // before them.
    QTemporaryDir userFolder;
    InputMappingService bindings;
    EditorForTests session;
    EditorContext& context = session.editor.context();
    Viewport& view = context.viewport;
    CanvasHost host{bindings};
};

TEST_F(CanvasHostTest, GivesTheMouseToTheKeysThatSteerTheRig) {
    context.document.part<KeyPackageList>().replaceAll({{.id = "look", .keys = {"j"}, .useDirection = true}});
    auto& keys = context.part<RigInputState>();
    const auto moveTo = [&](QPointF at) {
        QMouseEvent move(QEvent::MouseMove, at, host.mapToGlobal(at), Qt::NoButton, {}, {});
        QApplication::sendEvent(&host, &move);
    };
    // No key is held yet: this only sets the place from which the next move is measured.
    moveTo({100, 100});
    keys.keyDown("j", false);
    moveTo({250, 100});
    // The 150 pixels to the right since the last move, made while the key was down, give half of
    // the full direction.
    EXPECT_EQ(keys.directionOf("look"), QPointF(0.5, 0));
    keys.keyUp("j");
    moveTo({400, 100});
    // With the key up the direction is back at zero, and another 150 pixels add nothing.
    EXPECT_EQ(keys.directionOf("look"), QPointF());
}

TEST_F(CanvasHostTest, LeavesThePerformersFaceToAnAudience) {
    bool isOnAir = true;
    context.part<MocapBridge>().isOnAir = [&] { return isOnAir; };
    applyLiveDrive(context, {.expressions = {{"smile", 1}}});
    // A plain click neither pans nor zooms, so the press calls TrackerRelease. On air, what the
    // tracker drives must stay; off air, the same click lets it go.
    QTest::mouseClick(&host, Qt::LeftButton, {}, {300, 300});
    EXPECT_TRUE(context.part<LookedAt>().isAny());
    isOnAir = false;
    QTest::mouseClick(&host, Qt::LeftButton, {}, {300, 300});
    EXPECT_FALSE(context.part<LookedAt>().isAny());
}

TEST_F(CanvasHostTest, TakesADragBackWhenItIsHidden) {
    bool isDragged = true;
    QTest::mousePress(&host, Qt::LeftButton, {}, {300, 300});
    // The callback runs when the edit is taken back, so isDragged tells whether hiding the canvas
    // cancelled it.
    session.editor.tools().base().edit().begin({}, [&] { isDragged = false; });
    EXPECT_TRUE(context.document.part<CanvasGesture>().active.value());
    host.hide();
    EXPECT_FALSE(isDragged);
    EXPECT_FALSE(context.document.part<CanvasGesture>().active.value());

    host.show();
    QTest::mousePress(&host, Qt::LeftButton, {}, {300, 5});  // pulls a guide out of the ruler
    host.hide();
    host.show();
    // Unlike a tool's edit, the guide isn't undone when the canvas is hidden: it stays where the
    // rulers let go of it.
    const auto guides = context.document.part<CanvasGuides>().lines.value();
    ASSERT_EQ(guides.size(), 1u);
    // Had the rulers kept their drag, this move would pull the guide along.
    QMouseEvent move(QEvent::MouseMove, QPointF(300, 300), host.mapToGlobal(QPointF(300, 300)), Qt::NoButton, {}, {});
    QApplication::sendEvent(&host, &move);
    EXPECT_EQ(context.document.part<CanvasGuides>().lines.value(), guides);
}

TEST_F(CanvasHostTest, EndsADragWhoseReleaseGotLost) {
    struct CountingTool : CanvasTool {
        void release(const CanvasPointer&) override { ++released; }
        int released = 0;
    };
    session.editor.tools().setRestingTools(std::make_unique<CountingTool>(), nullptr);
    // The editor owns the tool from here on; the reference is good as long as the resting tools
    // aren't replaced.
    const int& released = static_cast<CountingTool&>(session.editor.tools().base()).released;
    QTest::mousePress(&host, Qt::LeftButton, {}, {300, 300});
    // No button is down in this event though no release came, so the canvas has to end the drag by
    // itself.
    QMouseEvent move(QEvent::MouseMove, QPointF(500, 300), host.mapToGlobal(QPointF(500, 300)), Qt::NoButton, {}, {});
    QApplication::sendEvent(&host, &move);
    EXPECT_EQ(released, 1);
    EXPECT_FALSE(context.document.part<CanvasGesture>().active.value());

    QTest::mousePress(&host, Qt::LeftButton, {}, {300, 300});
    QTest::mousePress(&host, Qt::LeftButton, {}, {400, 300});  // of a pen that was away
    // The second press first ends the drag that was still open, then starts its own, which the
    // real release ends as the third.
    EXPECT_EQ(released, 2);
    QTest::mouseRelease(&host, Qt::LeftButton, {}, {400, 300});
    EXPECT_EQ(released, 3);
}

TEST_F(CanvasHostTest, FitsTheDocumentOnceAndKeepsItCentred) {
    // The numbers agree with 50 pixels left free on each side: (1100 - 100) / 2000 = 0.5, while
    // the height would allow (700 - 100) / 1000 = 0.6.
    EXPECT_DOUBLE_EQ(view.scale(), 0.5);
    EXPECT_EQ(view.transform().map(QPointF(1000, 500)), QPointF(550, 350));
    host.resize(1328, 728);
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.size().width() == 1300; }));
    EXPECT_DOUBLE_EQ(view.scale(), 0.5);
    // The middle moves to 1300 / 2 = 650 and the scale stays, as a view that has been fitted isn't
    // fitted again when the canvas grows.
    EXPECT_EQ(view.transform().map(QPointF(1000, 500)), QPointF(650, 350));
}

TEST_F(CanvasHostTest, FitsTheDocumentIntoTheRoomThatItsDocksLeave) {
    view.fitted = false;
    context.document.layers.setDocument(LayerDocument{.width = 2000, .height = 1000});
    // Comes before the queued fit has run, as when docks open along with a document. The fit must
    // use the height that is left: 428 - 28 = 400, and (400 - 100) / 1000 = 0.3.
    host.resize(1128, 428);
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.scale() == 0.3; }));
    EXPECT_EQ(view.transform().map(QPointF(1000, 500)), QPointF(550, 200));
}

TEST_F(CanvasHostTest, FitsADocumentThatWasOpenedWhileItWasHidden) {
    host.hide();
    host.resize(10, 10);
    view.fitted = false;
    context.document.layers.setDocument(LayerDocument{.width = 2000, .height = 1000});
    // Gives a queued fit the time to run; it must find the canvas hidden and leave the view
    // unfitted.
    QTest::qWait(20);
    EXPECT_FALSE(view.fitted);
    host.resize(1128, 428);
    // showEvent asks for the fit again, now with 1100 by 400 to fit into.
    host.show();
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.scale() == 0.3; }));
}

TEST_F(CanvasHostTest, TellsWhyADocumentHasNoLiveRig) {
    LayerDocument wide{.width = 100, .height = 100};
    wide.rootLayers.push_back(
        std::make_unique<ImageLayer>(LayerFields{.id = 1, .name = "Sky", .width = 20000, .height = 1}, true));
    context.document.layers.setDocument(std::move(wide));
    // One row of 20000 pixels at 4 bytes each.
    context.pixels.put(1, QByteArray(4 * 20000, '\xff'), 20000, 1);
    session.editor.setActive(true);
    // A notice that is missing or hidden gives an empty text, so both count as nothing told.
    const auto told = [&] {
        const KText* const text = host.findChild<KText*>();
        return text && text->isVisible() ? text->info().label : QString();
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return told().contains("Sky"); }));
    // With a picture of a single pixel the rebuild succeeds: the notice goes away and there is a
    // model.
    context.pixels.put(1, QByteArray(4, '\xff'), 1, 1);
    session.editor.rig().scheduleRebuild();
    EXPECT_TRUE(QTest::qWaitFor([&] { return told().isEmpty(); }));
    EXPECT_TRUE(session.editor.rig().model());
}

TEST_F(CanvasHostTest, PansWithTheRightButtonWhenThatIsBound) {
    QDir().mkpath(QFileInfo(InputMappingService::userFile()).path());
    writeFileReplacing(InputMappingService::userFile(),
                       "actions:\n  pan_canvas: { input: drag, button: right }\n");
    // The canvas holds these bindings by reference and asks them at each event, so it needs no
    // word of the reload.
    ASSERT_TRUE(bindings.load());
    const QPointF before = view.transform().map(QPointF());
    QTest::mousePress(&host, Qt::RightButton, {}, {300, 200});
    QMouseEvent move(QEvent::MouseMove, QPointF(340, 210), host.mapToGlobal(QPointF(340, 210)), Qt::NoButton,
                     Qt::RightButton, {});
    QApplication::sendEvent(&host, &move);
    QTest::mouseRelease(&host, Qt::RightButton, {}, {340, 210});
    // The view follows the pointer by (340 - 300, 210 - 200) in pixels, whatever its scale. Had
    // the press counted as a secondary one, nothing would have panned.
    EXPECT_EQ(view.transform().map(QPointF()), before + QPointF(40, 10));
}

TEST_F(CanvasHostTest, ZoomsAndPansAtThePointer) {
    const QPointF pointer(300, 200);
    QPointF before, after;
    view.toDocument(pointer - QPointF(28, 28), before);
    wheel(pointer, {0, 120});
    EXPECT_DOUBLE_EQ(view.scale(), 0.5 * 1.1);
    view.toDocument(pointer - QPointF(28, 28), after);
    // The point of the document under the pointer must stay there while the scale changes; the
    // tolerance is for rounding.
    EXPECT_NEAR(before.x(), after.x(), 1e-9);
    EXPECT_NEAR(before.y(), after.y(), 1e-9);
    wheel(pointer, {0, -120});
    EXPECT_DOUBLE_EQ(view.scale(), 0.5);

    const QTransform start = view.transform();
    QTest::mousePress(&host, Qt::LeftButton, Qt::ControlModifier, {300, 200});
    QMouseEvent move(QEvent::MouseMove, QPointF(310, 195), host.mapToGlobal(QPointF(310, 195)), Qt::NoButton, Qt::LeftButton,
                     Qt::ControlModifier);
    QApplication::sendEvent(&host, &move);
    QTest::mouseRelease(&host, Qt::LeftButton, Qt::ControlModifier, {310, 195});
    EXPECT_EQ(view.transform(), start * QTransform::fromTranslate(10, -5));
}

TEST_F(CanvasHostTest, ShowsNoPictureOfTheDocumentBefore) {
    const auto addLayer = [](EditorContext& context, QColor color) {
        constexpr int kWidth = 2000, kHeight = 1000;
        // Both sessions get the same id, size and steps, so the colour is all that tells their
        // pictures apart.
        context.document.layers.insertLayer(
            std::make_unique<ImageLayer>(LayerFields{.id = 1, .width = kWidth, .height = kHeight}, true), std::nullopt, 0);
        const std::vector<float> corners{0, 0, kWidth, 0, 0, kHeight, kWidth, kHeight};
        // Two triangles that share the edge between corners 1 and 2 cover the whole rectangle.
        context.document.meshes.create(1, kWidth, kHeight).setVertices(corners, corners, {0, 1, 2, 1, 2, 3});
        QImage picture(kWidth, kHeight, QImage::Format_RGBA8888);
        picture.fill(color);
        context.pixels.put(1, QByteArray(reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes()),
                           kWidth, kHeight);
    };
    // The middle of the view, 550 and 350, plus the 28 pixels of the rulers on each axis.
    const auto shows = [&](QColor color) { return host.grabFramebuffer().pixelColor(28 + 550, 28 + 350) == color; };
    const QColor red = Qt::red, blue = Qt::blue;
    addLayer(context, red);
    EXPECT_TRUE(QTest::qWaitFor([&] { return shows(red); }));

    EditorForTests other;
    other.editor.context().document.layers.setDocument(LayerDocument{.width = 2000, .height = 1000});
    addLayer(other.editor.context(), blue);
    host.setEditor(&other.editor);
    // The very next frame may lack the new picture, but must not show the old one.
    EXPECT_FALSE(shows(red));
    EXPECT_TRUE(QTest::qWaitFor([&] { return shows(blue); }));
    // other ends with this test, before the canvas does, so the canvas has to let go of it here.
    host.setEditor(&session.editor);
}

TEST_F(CanvasHostTest, PaintsTheSelectionRectangleOverTheToolAtHand) {
    struct Filler : CanvasTool {
        explicit Filler(QColor color) : color(color) {}
        void paint(QPainter& painter) override { painter.fillRect(QRect(0, 0, 2000, 1000), color); }
        const QColor color;
    };
    // Declared before other, which gets its address, so that it outlives it.
    ActiveTool choice;
    EditorForTests other(&choice);
    other.editor.context().document.layers.setDocument(LayerDocument{.width = 2000, .height = 1000});
    other.editor.tools().add(AppTool::mesh, std::make_unique<Filler>(Qt::red));
    // The second resting tool is the marquee. Both fillers cover the whole document, so the colour
    // in the middle is that of the one painted last.
    other.editor.tools().setRestingTools(nullptr, std::make_unique<Filler>(Qt::blue));
    choice.set(AppTool::mesh);
    host.setEditor(&other.editor);
    const QPoint middle(28 + 550, 28 + 350);
    EXPECT_TRUE(QTest::qWaitFor([&] { return host.grabFramebuffer().pixelColor(middle) == QColor(Qt::blue); }));
    host.setEditor(&session.editor);
}

TEST_F(CanvasHostTest, PaintsThePaperOnTheCanvas) {
    const QImage picture = host.grabFramebuffer();
    const ThemeTokens& theme = appThemeTokens();
    // Child widgets such as the mirror toggle aren't in the framebuffer, so the corner shows the
    // bare ground.
    EXPECT_EQ(picture.pixelColor(5, 5), theme.colors.bgViewport);
    // The document has no layers here, yet its area must differ from the ground around it.
    EXPECT_NE(picture.pixelColor(28 + 550, 28 + 350), theme.colors.bgViewport);
}

}  // namespace
}  // namespace quillo
