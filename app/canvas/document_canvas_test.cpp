/*
 * Checks the canvas painter, the cover renderer, the repaint signal and the selection outline by
 * painting documents off screen and reading pixels, notices or the count of sent bytes. Tests that
 * need several paints let the event loop run through waitFor(), because the painter sends pictures
 * and calls its listeners from there. As it gives up the context after such work, a test may have
 * to make it current again before it paints on. The theme is shared by the whole process, so tests
 * that change it set it back at their end.
 */
#include <gmock/gmock.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>

#include "app/base/log.h"
#include "app/canvas/offscreen_canvas_testing.h"
#include "app/canvas/offscreen_cover_renderer.h"
#include "app/canvas/painted_document_testing.h"
#include "app/canvas/repaint_signal.h"
#include "app/canvas/selection_outline_overlay.h"
#include "app/engine/context/canvas_marks.h"
#include "app/settings/assets/asset_path_testing.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/stage/model/stage_lighting.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

QImage filled(QSize size, QColor color) {
    QImage image(size, QImage::Format_RGBA8888_Premultiplied);
    image.fill(color);
    return image;
}

// The painter's delayed calls and tasks need the event loop, so sleeping instead would never
// fulfil the condition. It is asked once more at the end, so success in the last round counts even
// if the time is up.
template <class Condition>
bool waitFor(Condition condition, int milliseconds = 10000) {
    QElapsedTimer time;
    time.start();
    while (!condition() && time.elapsed() < milliseconds) QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    return condition();
}

const CanvasPaint kLayersAlone{.allLayers = true, .wait = true};

TEST(DocumentCanvas, FirstLayerIsOnTopAndGroupsPassTheirOpacityOn) {
    PaintedDocument document(8, 8);
    document.addLayer({.id = 1, .opacity = 0.5}, filled({4, 8}, Qt::red));
    document.addLayer({.id = 2}, filled({8, 8}, Qt::blue));
    OffscreenCanvas canvas({8, 8});
    QImage painted = canvas.picture(document, kLayersAlone);
    // Layer 1 is on top at half opacity: 0.5 × 255 gives about 128 of red over the blue.
    EXPECT_NEAR(painted.pixelColor(1, 1).red(), 128, 1);
    EXPECT_EQ(painted.pixelColor(6, 1), QColor(Qt::blue));

    LayerModel& layers = document.state.layers;
    layers.insertLayer(std::make_unique<GroupLayer>(LayerFields{.id = 9, .opacity = 0.5}), std::nullopt, 0);
    // Layer 2 moves into group 9, whose 0.5 makes it half transparent: alpha 128 where it was 255.
    layers.insertLayer(layers.takeLayer(2), 9, 0);
    painted = canvas.picture(document, kLayersAlone);
    EXPECT_NEAR(painted.pixelColor(6, 1).alpha(), 128, 1);

    // A live model's layers already have their groups' opacity; it says so by the group's own.
    document.layerOpacity(9).set(1);
    painted = canvas.picture(document, kLayersAlone);
    EXPECT_EQ(painted.pixelColor(6, 1).alpha(), 255);

    layers.looks().flagOf(9, true).set(false);
    painted = canvas.picture(document, kLayersAlone);
    EXPECT_EQ(painted.pixelColor(6, 1).alpha(), 0);
    EXPECT_NEAR(painted.pixelColor(1, 1).alpha(), 128, 1);
}

TEST(DocumentCanvas, ClipLayersCutALayerToWhereTheyCover) {
    PaintedDocument document(8, 8);
    document.addLayer({.id = 1}, filled({8, 8}, Qt::green));
    document.addLayer({.id = 2, .x = 2, .opacity = 0.5, .isVisible = false}, filled({2, 8}, Qt::black));
    document.addLayer({.id = 3, .isVisible = false}, filled({2, 8}, Qt::black));
    document.state.layers.insertLayer(
        std::make_unique<UnifiedImageLayer>(LayerFields{.id = 4}, OrderedSet<int>{3, 1, 4}), std::nullopt, 9);
    // Layer 1 stays where its clip layers cover, hidden as they are. Layer 2 covers x = 2 and 3 by
    // half; layer 4 joins layers 3, 1 and itself, of which 3 gives x = 0 and 1. Layers 1 and 4 add
    // nothing in there, or x = 5 would be green, and 77, which doesn't exist, is passed over.
    document.layerIndexList(1).set({2, 4, 77});
    OffscreenCanvas canvas({8, 8});
    const QImage painted = canvas.picture(document, kLayersAlone);
    EXPECT_EQ(painted.pixelColor(1, 4), QColor(Qt::green));
    EXPECT_NEAR(painted.pixelColor(3, 4).alpha(), 128, 1);
    EXPECT_EQ(painted.pixelColor(5, 4).alpha(), 0);
}

TEST(DocumentCanvas, WhatIsPaintedAfterAClippedLayerGoesWhereItBelongs) {
    // The clipped layer 2 lies below layer 1, which is painted after it and must show in all four
    // cases. Green reaches x = 6 just in the case (0, 0); with the layer or its mask at 20, beyond
    // the 8 pixels of the canvas, nothing of it is left.
    for (const auto& [layerX, maskX] : {std::pair(0, 0), {0, 20}, {20, 0}, {20, 20}}) {  // 20 is out of sight
        PaintedDocument document(64, 8);
        document.addLayer({.id = 1}, filled({4, 8}, Qt::red));
        document.addLayer({.id = 2, .x = layerX}, filled({8, 8}, Qt::green));
        document.addLayer({.id = 3, .x = maskX, .isVisible = false}, filled({8, 8}, Qt::black));
        document.layerIndexList(2).set({3});
        OffscreenCanvas canvas({8, 8});
        const QImage painted = canvas.picture(document, kLayersAlone);
        EXPECT_EQ(painted.pixelColor(1, 4), QColor(Qt::red)) << layerX << ", " << maskX;
        EXPECT_EQ(painted.pixelColor(6, 4).alpha(), layerX + maskX == 0 ? 255 : 0) << layerX << ", " << maskX;
    }
}

TEST(DocumentCanvas, OtherLayersStepBackWhileLayersAreCollected) {
    PaintedDocument document(8, 8);
    // Columns of two pixels: layer 1 at x = 0, layer 2 at 2 and layer 3 at 4. With white on black
    // paper, without dots and lines, the brightness of a column is its opacity.
    for (const int id : {1, 2, 3}) document.addLayer({.id = id, .x = 2 * (id - 1)}, filled({2, 8}, Qt::white));
    ThemeTokens look;
    look.canvas.paperColor = Qt::black;
    look.canvas.paperDot = 0;
    look.wireframe.lineColor = Qt::transparent;
    setAppThemeTokens(look);
    OffscreenCanvas canvas({8, 8});
    const auto brightness = [&] {
        const QImage painted = canvas.picture(document, {.wait = true});
        return std::vector{painted.pixelColor(0, 4).redF(), painted.pixelColor(2, 4).redF(),
                           painted.pixelColor(4, 4).redF()};
    };
    const auto near = [](float value) { return testing::FloatNear(value, 0.005f); };
    document.collects = true;
    EXPECT_THAT(brightness(), ElementsAre(1, 1, 1));
    document.state.selection.select(1);
    document.collected = {2};
    // Layer 1 is selected and layer 2 collected; layer 3 is neither and steps back furthest.
    EXPECT_THAT(brightness(), ElementsAre(near(1), near(0.55f), near(0.15f)));
    document.state.selection.setAll({1, 3});
    // With two selected, each gets 0.7 instead of 1, while the collected one stays at 0.55.
    EXPECT_THAT(brightness(), ElementsAre(near(0.7f), near(0.55f), near(0.7f)));
    setAppThemeTokens({});
}

TEST(DocumentCanvas, SendsOnlyWhatChanged) {
    PaintedDocument document(64, 64);
    for (const int id : {1, 2}) document.addLayer({.id = id}, filled({64, 64}, Qt::red), 9);  // 100 vertices
    OffscreenCanvas canvas({64, 64});
    canvas.paint(document, {.wait = true});
    const auto sentBy = [&](auto change) {
        const std::size_t before = canvas.painter.uploadedBytes();
        change();
        canvas.paint(document, {.wait = true});
        return canvas.painter.uploadedBytes() - before;
    };
    LiveMeshRecord& mesh = *document.state.meshes.of(1);
    std::vector<float> points = mesh.vertices();
    EXPECT_EQ(sentBy([] {}), 0u);
    EXPECT_EQ(sentBy([&] { document.layerOffset(2).set({3, 4}); }), 0u);
    points[0] = -1;
    // All 100 points go out again, though one changed: 100 × 2 × 4 = 800 bytes. Texture
    // coordinates and triangles aren't sent again.
    EXPECT_EQ(sentBy([&] { mesh.moveVertices(points); }), 100 * 2 * sizeof(float));
    EXPECT_EQ(sentBy([&] { document.images[2] = filled({64, 64}, Qt::blue); }), 64u * 64 * 4);
}

TEST(DocumentCanvas, LargePicturesArriveOverSeveralPaints) {
    PaintedDocument document(4096, 4096);
    document.addLayer({.id = 1}, filled({4096, 4096}, Qt::red));
    OffscreenCanvas canvas({32, 32});
    int notices = 0;
    const Subscription subscription = canvas.painter.listen([&] { ++notices; });
    CanvasPaint fit{.allLayers = true};
    fit.transform.scale(1 / 128.0, 1 / 128.0);
    EXPECT_EQ(canvas.picture(document, fit).pixelColor(16, 16).alpha(), 0);  // it is being reduced
    ASSERT_TRUE(waitFor([&] { return notices > 0; }));
    canvas.makeCurrent();
    ASSERT_TRUE(waitFor([&] { return canvas.picture(document, fit).pixelColor(16, 16) == QColor(Qt::red); }));
    // The limit is 1,048,576 bytes, where the full size would take 4096 × 4096 × 4 = 67,108,864.
    // What arrives is a reduced version, as the view shows just 32 × 32 pixels.
    EXPECT_LT(canvas.painter.uploadedBytes(), 4096u * 4096 / 16);  // far less than the whole picture

    // The former picture stays for a changed one, but not for that of another document's layer.
    document.images[1] = filled({4096, 4096}, Qt::blue);
    EXPECT_EQ(canvas.picture(document, fit).pixelColor(16, 16), QColor(Qt::red));
    canvas.painter.forgetDocument();
    // Without forgetDocument() the red picture would still stand in, as it did a moment ago.
    EXPECT_EQ(canvas.picture(document, fit).pixelColor(16, 16).alpha(), 0);
}

TEST(DocumentCanvas, PicturesCanBeSentBeforeThePaintThatWaitsForThem) {
    PaintedDocument document(2048, 2048);
    for (const int id : {1, 2, 3}) document.addLayer({.id = id}, filled({2048, 2048}, Qt::red));
    OffscreenCanvas canvas({256, 256});
    CanvasPaint fit = kLayersAlone;
    fit.pixels = {256, 256};
    fit.transform.scale(1 / 8.0, 1 / 8.0);
    ASSERT_TRUE(waitFor([&] { return canvas.painter.sendPictures(document, fit); }));
    const std::size_t before = canvas.painter.uploadedBytes();
    // Reduced by 8, each of the three pictures is 256 × 256 pixels of 4 bytes: 786,432 bytes
    // together.
    EXPECT_GE(before, 3u * 256 * 256 * 4);
    EXPECT_EQ(canvas.picture(document, fit).pixelColor(128, 128), QColor(Qt::red));
    EXPECT_LT(canvas.painter.uploadedBytes() - before, 1000u);  // meshes
}

TEST(DocumentCanvas, PaintsInStepsShowOnlyWholePictures) {
    constexpr QSize kSize(1024, 1024);
    PaintedDocument document(kSize.width(), kSize.height());
    for (int id = 1; id <= 60; ++id) document.addLayer({.id = id}, filled(kSize, QColor(4 * id, 80, 200, 120)));
    OffscreenCanvas canvas(kSize);
    canvas.picture(document, {.wait = true});  // sends the pictures
    bool isAsked = false;
    const Subscription subscription = canvas.painter.listen([&] { isAsked = true; });
    // Paints until no notice comes within 250 ms. From the second round on the document counts as
    // unchanged, since a changed one makes the painter invalidate the picture it has begun. With a
    // graphics card no steps are taken, and the expectations below hold there as well.
    const auto paintUntilWhole = [&](CanvasPaint step, const std::function<void(const QImage&)>& look) {
        step.mayTakeSteps = true;
        do {
            isAsked = false;
            look(canvas.picture(document, step));
            step.isUnchanged = true;
            waitFor([&] { return isAsked; }, 250);
            canvas.makeCurrent();
        } while (isAsked);
    };

    paintUntilWhole({}, [](const QImage&) {});
    const QImage before = canvas.picture(document, {.mayTakeSteps = true, .isUnchanged = true});
    EXPECT_EQ(before, canvas.picture(document, {.wait = true}));
    document.layerFlag(1, true).set(false);
    const QImage after = canvas.picture(document, {.wait = true});
    EXPECT_NE(before, after);
    QImage last;
    paintUntilWhole({}, [&](const QImage& shown) {
        // Until the new picture is complete, the former one stays; a mixture of both would equal
        // neither.
        EXPECT_TRUE(shown == before || shown == after);
        last = shown;
    });
    EXPECT_EQ(last, after);

    // The view moves in the middle of a picture, which lacks what comes into sight.
    canvas.picture(document, {.transform = QTransform::fromTranslate(100, 0), .mayTakeSteps = true});
    paintUntilWhole({.isUnchanged = true}, [&](const QImage& shown) {
        // This pixel lies inside the layers in both views, and each layer has one colour, so it
        // must be right from the first paint. The strip that comes into sight at the right may be
        // missing until the last one.
        EXPECT_EQ(shown.pixelColor(500, 512), after.pixelColor(500, 512));
        last = shown;
    });
    EXPECT_EQ(last, after);
}

TEST(DocumentCanvas, LargePicturesShowNoSeams) {
    constexpr int kWidth = 2100, kHeight = 1100;
    QImage image(kWidth, kHeight, QImage::Format_RGBA8888_Premultiplied);
    for (int y = 0; y < kHeight; ++y) {
        uchar* pixel = image.scanLine(y);
        for (int x = 0; x < kWidth; ++x, pixel += 4) {
            // The colours are premultiplied, so none may exceed the alpha of 128: the remainders
            // end at 127, and x / 20 at 104. Red mostly changes by 7 from one pixel to the next,
            // so sampling half a pixel off would go beyond the difference of 1 allowed below.
            pixel[0] = uchar((x * 7 + y * 3) % 128);
            pixel[1] = uchar((x + y * 5) % 128);
            pixel[2] = uchar(x / 20);
            pixel[3] = 128;
        }
    }
    PaintedDocument document(kWidth, kHeight);
    document.addLayer({.id = 1}, image, 5);
    OffscreenCanvas canvas({kWidth, kHeight});
    const QImage painted = canvas.picture(document, kLayersAlone);
    int wrong = 0;
    for (int y = 0; y < kHeight; ++y) {
        const uchar *expected = image.constScanLine(y), *actual = painted.constScanLine(y);
        for (int i = 0; i < 4 * kWidth; ++i) wrong += std::abs(expected[i] - actual[i]) > 1;
    }
    EXPECT_EQ(wrong, 0);

    // Where pixels and tiles don't lie in rows, each pixel still belongs to one tile.
    for (const double degrees : {0.3, 17.0, 45.0, 90.0}) {
        CanvasPaint turned = kLayersAlone;
        // Read from the bottom: the centre goes to the origin, the layer is enlarged and turned
        // there, and goes back.
        turned.transform = QTransform()
                               .translate(kWidth / 2, kHeight / 2)
                               .rotate(degrees)
                               .scale(1.3, 1.3)
                               .translate(-kWidth / 2, -kHeight / 2);
        const QImage picture = canvas.picture(document, turned);
        wrong = 0;
        // The part checked stays inside the turned layer at each angle. At 45 degrees its corner,
        // 400 across and 450 down from the centre, is (400 + 450) / 1.414 = 601 from the layer's
        // long axis, and half the enlarged height is 1.3 × 550 = 715.
        for (int y = 100; y < kHeight - 100; ++y) {
            const uchar* row = picture.constScanLine(y);
            // A pixel painted by two tiles would have an alpha of about 192, and one left out
            // between them 0.
            for (int x = kWidth / 2 - 400; x < kWidth / 2 + 400; ++x) wrong += std::abs(row[4 * x + 3] - 128) > 1;
        }
        EXPECT_EQ(wrong, 0) << degrees << " degrees";
    }
}

TEST(DocumentCanvas, AsksForThePicturesOfVisibleLayers) {
    PaintedDocument document(8, 8);
    for (const int id : {1, 2, 3}) document.addLayer({.id = id, .isVisible = id != 2}, filled({8, 8}, Qt::red));
    document.images.erase(3);
    OffscreenCanvas canvas({8, 8});
    canvas.paint(document);
    // Layer 2 is hidden and isn't asked for. Layer 3 lies lowest and comes first; layer 1 is asked
    // for although its picture is there.
    EXPECT_THAT(document.askedFor, ElementsAre(3, 1)) << "one that is there may be of former pixels";
}

TEST(DocumentCanvas, SkipsTrianglesThatNameMissingVertices) {
    PaintedDocument document(8, 8);
    document.addLayer({.id = 1}, filled({8, 8}, Qt::red));
    const std::vector<float> corners{0, 0, 8, 0, 0, 8};
    // The first triangle covers the points where x + y is below 8, so (2, 2) but not (6, 6). The
    // second names vertex 60000 where there are three, and must be left out as a whole.
    document.state.meshes.of(1)->setVertices(corners, corners, {0, 1, 2, 1, 2, 60000});
    document.state.selection.select(1);
    OffscreenCanvas canvas({8, 8});
    const QImage painted = canvas.picture(document, {.wait = true});
    EXPECT_EQ(painted.pixelColor(2, 2).red(), 255);
    EXPECT_LT(painted.pixelColor(6, 6).red(), 255);
}

TEST(DocumentCanvas, PaperHasADotAtEachCrossing) {
    PaintedDocument document(64, 64);
    OffscreenCanvas canvas({64, 64});
    const ThemeCanvas& look = appThemeTokens().canvas;
    QImage painted = canvas.picture(document, {});
    // A dot of three pixels around x = 32 covers half of the two outer ones.
    EXPECT_EQ(painted.pixelColor(32, 31), look.paperDotColor);
    EXPECT_EQ(painted.pixelColor(34, 32), look.paperColor);
    EXPECT_EQ(painted.pixelColor(16, 32), look.paperColor);
    EXPECT_EQ(canvas.picture(document, kLayersAlone).pixelColor(32, 32).alpha(), 0);

    ThemeTokens plain;
    // A cell size of 0 means plain paper: the middle, where the crossing was, now has the paper's
    // colour.
    plain.canvas.paperCell = 0;
    setAppThemeTokens(plain);
    EXPECT_EQ(canvas.picture(document, {}).pixelColor(32, 32), look.paperColor);
    setAppThemeTokens({});
}

TEST(DocumentCanvas, ArtEndsWithItsPaper) {
    PaintedDocument document(16, 16);
    document.addLayer({.id = 1, .x = -8, .y = 8}, filled({32, 32}, Qt::red));
    OffscreenCanvas canvas({32, 32});
    // The paper covers x = 12 to 27 and y = 4 to 19. The layer would reach from x = 4 to 35 and
    // from y = 12 to 43, but shows just where both overlap: (12, 19) and (27, 12) are corners of
    // that part.
    const QImage painted = canvas.picture(document, {.transform = QTransform::fromTranslate(12, 4), .wait = true});
    EXPECT_EQ(painted.pixelColor(12, 19), QColor(Qt::red));
    EXPECT_EQ(painted.pixelColor(27, 12), QColor(Qt::red));
    for (const QPoint outside : {QPoint(11, 19), QPoint(28, 15), QPoint(12, 20)})
        EXPECT_EQ(painted.pixelColor(outside).alpha(), 0);

    // Between two pixels both end at the same one.
    PaintedDocument empty(16, 16);
    // The paper's edges lie at x = 12.4 and 28.4. Row 14 crosses both paper and layer, and around
    // each edge the two must agree on the pixels they cover.
    const CanvasPaint moved{.transform = QTransform::fromTranslate(12.4, 4), .wait = true};
    const QImage art = canvas.picture(document, moved), paper = canvas.picture(empty, moved);
    for (const int x : {11, 12, 13, 27, 28, 29})
        EXPECT_EQ(art.pixelColor(x, 14).alpha(), paper.pixelColor(x, 14).alpha()) << x;
}

TEST(DocumentCanvas, ShowsTheWireframeOfSelectedLayersOnly) {
    PaintedDocument document(64, 64);
    // Two columns over 64 pixels put a mesh line at x = 32, so the wireframe's line of width 2
    // covers (32, 10).
    document.addLayer({.id = 1}, filled({64, 64}, Qt::black), 2);
    ThemeTokens look;
    look.wireframe = {.lineColor = Qt::white, .lineWidth = 2};
    setAppThemeTokens(look);
    OffscreenCanvas canvas({64, 64});
    const auto lineAtTheMiddle = [&](const CanvasPaint& how) {
        return canvas.picture(document, how).pixelColor(32, 10).red();
    };
    EXPECT_EQ(lineAtTheMiddle({.wait = true}), 0);
    document.state.selection.select(1);
    EXPECT_EQ(lineAtTheMiddle({.wait = true}), 255);
    EXPECT_EQ(lineAtTheMiddle(kLayersAlone), 0);
    setAppThemeTokens({});
}

TEST(DocumentCanvas, LightsLayersByTheirNormalsWhateverTheirDepth) {
    useSourceAssets();
    PaintedDocument document(8, 8);
    document.addLayer({.id = 1}, filled({8, 8}, QColor(120, 120, 120)));
    QImage relief(8, 8, QImage::Format_RGBA8888);
    // 37 and 217 lie 90 to either side of 127, so the two normals used below mirror each other.
    // Eight pixels of 4 bytes fill a line without padding, which lets all 64 be written as one
    // run.
    const auto setNormal = [&](uchar x, uchar depth) {
        for (int i = 0; i < 64; ++i)
            std::copy_n(std::array<uchar, 4>{x, 127, 218, depth}.data(), 4, relief.bits() + 4 * i);
        // The pixels are shared until the next bits() makes a copy, so each call hands over a new
        // image instead of changing the last one in place.
        document.depths[1] = relief;
    };
    StageLighting lighting;
    lighting.enabled = true;
    OffscreenCanvas canvas({8, 8});
    const auto grey = [&] {
        CanvasPaint how = kLayersAlone;
        how.lighting = &lighting;
        return canvas.picture(document, how).pixelColor(4, 4).red();
    };
    EXPECT_EQ(grey(), 120);  // without normals, and before the program is there
    setNormal(37, 255);      // to the left, where the key light stands
    EXPECT_EQ(grey(), 120);
    bool isLoaded = false;
    const Subscription subscription = canvas.painter.listen([&] { isLoaded = true; });
    canvas.painter.loadLightingShader();
    ASSERT_TRUE(waitFor([&] { return isLoaded; }));
    canvas.makeCurrent();

    const int towards = grey();
    setNormal(37, 0);  // as far away as can be: colours must not vanish with the alpha that holds the depth
    EXPECT_EQ(grey(), towards);
    setNormal(217, 0);
    const int away = grey();
    EXPECT_GT(towards, away + 10);
    document.layerLightingMode(1).set(LayerLight::flat);
    // Flat light gives a grey between those of the two normals.
    EXPECT_GT(grey(), away);
    EXPECT_LT(grey(), towards);
    document.layerLightingMode(1).set(LayerLight::off);
    EXPECT_EQ(grey(), 120);
}

TEST(DocumentCanvas, StaysUnlitWithoutItsShaderAndSaysSo) {
    qputenv("QUILLO_ASSETS", "/nowhere");
    QString log;
    setLogSink([&](const QString& line) { log += line; });
    // This painter never gets a device: reading the shader needs no context, as the program is
    // built only when something is painted.
    DocumentCanvasPainter painter;
    painter.loadLightingShader();
    EXPECT_TRUE(waitFor([&] { return !log.isEmpty(); }));
    // The sink refers to `log`, so it must be gone before that variable is.
    setLogSink({});
    EXPECT_THAT(log.toStdString(), HasSubstr("DocumentCanvas: lighting shader unavailable ("));
    useSourceAssets();
}

TEST(OffscreenCoverRenderer, FillsThePictureAndLeavesTheContextAlone) {
    PaintedDocument document(400, 200);
    document.addLayer({.id = 1, .x = 200}, filled({200, 200}, Qt::red));
    OffscreenCanvas canvas({8, 8});
    QOpenGLContext* const before = QOpenGLContext::currentContext();
    OffscreenCoverRenderer covers;
    // The cover has a quarter of the document's width and height, so the layer's left edge at 200
    // comes to x = 50. Beside it the cover stays transparent, without paper.
    const QImage cover = covers.render(document, {100, 50});
    EXPECT_EQ(cover.size(), QSize(100, 50));
    EXPECT_EQ(cover.pixelColor(49, 25).alpha(), 0);
    EXPECT_EQ(cover.pixelColor(50, 25), QColor(Qt::red));
    EXPECT_EQ(cover.pixelColor(99, 49), QColor(Qt::red));
    EXPECT_EQ(QOpenGLContext::currentContext(), before);

    document.state.layers.setDocument(std::nullopt);
    EXPECT_TRUE(covers.render(document, {100, 50}).isNull());
}

/// Each would else send other versions of the same pictures, and cancel those of the other.
TEST(OffscreenCoverRenderer, PreparesOnePictureAfterTheOther) {
    PaintedDocument document(4096, 4096);
    for (const int id : {1, 2, 3}) document.addLayer({.id = id}, filled({4096, 4096}, Qt::red));
    OffscreenCoverRenderer covers;
    const std::function<bool()> isWanted = [] { return true; };
    // Both are started on one renderer before either is waited for, and need the same three layers
    // at 1/8 and 1/4 of their size. Both must end within the 10 seconds that waitFor() allows.
    const Task<> small = covers.prepareInSteps(document, {512, 512}, isWanted);
    const Task<> large = covers.prepareInSteps(document, {1024, 1024}, isWanted);
    EXPECT_TRUE(waitFor([&] { return small.isReady() && large.isReady(); }));
}

TEST(RepaintSignal, FollowsLooksAndMeshes) {
    PaintedDocument document(8, 8);
    document.addLayer({.id = 1}, filled({8, 8}, Qt::red));
    RepaintSignal signal;
    signal.follow(document);
    int notices = 0;
    const Subscription subscription = signal.listen([&] { ++notices; });
    document.layerOffset(1).set({1, 0});
    // Eight floats are four points. The new offset brought one notice, and the moved mesh brings
    // the second.
    document.state.meshes.of(1)->moveVertices(std::vector<float>(8));
    EXPECT_EQ(notices, 2);
    signal.stop();
    document.layerOffset(1).set({2, 0});
    EXPECT_EQ(notices, 2);
}

TEST(SelectionOutlineOverlay, OutlinesTheFirstSelectedVisibleLayerThenPaintsTheTools) {
    PaintedDocument document(64, 64);
    document.addLayer({.id = 1, .x = 8, .y = 8}, filled({16, 16}, Qt::red));
    std::vector<int> tools;
    const auto outlineColor = [&] {
        QImage canvas(128, 128, QImage::Format_RGB32);
        canvas.fill(Qt::black);
        QPainter painter(&canvas);
        // Scaled by 2, the layer covers 16 to 48 in both directions, which puts the pixel read
        // below on its outline.
        painter.scale(2, 2);
        const CanvasOverlay overlays[] = {[&](QPainter&) { tools.push_back(1); },
                                          [&](QPainter&) { tools.push_back(2); }};
        paintSelectionOutlineOverlay(painter, document.state, overlays);
        painter.end();
        return canvas.pixelColor(30, 16);  // on the upper edge
    };
    EXPECT_EQ(outlineColor(), QColor(Qt::black));
    document.state.selection.select(1);
    EXPECT_EQ(outlineColor(), QColor(Qt::white));
    CanvasMarks& marks = document.state.part<CanvasMarks>();
    // Layer 1 is still selected, but the highlight's colour wins over the white of the selection.
    marks.highlighted.set({1});
    marks.highlights.set(true);
    EXPECT_EQ(outlineColor(), QColor(255, 193, 7));
    document.layerFlag(1, true).set(false);
    EXPECT_EQ(outlineColor(), QColor(Qt::black));
    // Both tools painted in their order in all four calls, also in those without an outline.
    EXPECT_THAT(tools, ElementsAre(1, 2, 1, 2, 1, 2, 1, 2));
}

}  // namespace
}  // namespace quillo
