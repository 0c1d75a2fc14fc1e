/*
 * Checks the viewport's arithmetic for fitting, resizing and zooming by mapping points through the
 * resulting transform.
 */
#include "app/engine/context/viewport.h"

#include <gtest/gtest.h>

namespace quillo {
namespace {

TEST(Viewport, FitsTheDocumentWithinBounds) {
    struct Case {
        QSizeF canvas, document;
        double scale;
    };
    // The smaller ratio wins: 1000 / 2000 = 0.5 against 600 / 1000. The tiny document would get 6
    // and stops at 5. The last two canvases use the 75 % rule: 225 / 100000 and 67.5 / 900.
    for (const Case& c : {Case{{1100, 700}, {2000, 1000}, 0.5}, Case{{1100, 700}, {10, 10}, 5.0},
                          Case{{300, 300}, {100000, 10}, 0.00225}, Case{{90, 900}, {900, 900}, 0.075}}) {
        Viewport view;
        view.setSize(c.canvas);
        view.fitToView(c.document);
        EXPECT_DOUBLE_EQ(view.scale(), c.scale);
        const QPointF centre = view.transform().map(QPointF(c.document.width() / 2, c.document.height() / 2));
        EXPECT_NEAR(centre.x(), c.canvas.width() / 2, 1e-6);
        EXPECT_NEAR(centre.y(), c.canvas.height() / 2, 1e-6);
    }
}

TEST(Viewport, KeepsItsCentreWhenTheCanvasGrows) {
    Viewport view;
    view.setSize({800, 600});
    EXPECT_TRUE(view.transform().isIdentity());  // nothing moves from a box without a size
    view.setSize({1000, 600});
    // Half of the 200 pixels gained in width.
    EXPECT_EQ(view.transform().map(QPointF(0, 0)), QPointF(100, 0));
}

TEST(Viewport, ZoomsAboutThePointerBesideTheRulers) {
    Viewport view;
    view.setSize({800, 600});
    const QPointF pointer(128, 228);
    // (100, 200), the point that must keep its document position. Without the inset the zoom would
    // turn about a point 28 pixels off in both directions.
    const QPointF inCanvas = pointer - QPointF(view.inset, view.inset);
    QPointF before, after;
    ASSERT_TRUE(view.toDocument(inCanvas, before));
    view.zoomAt(pointer, 1.1);
    ASSERT_TRUE(view.toDocument(inCanvas, after));
    EXPECT_NEAR(before.x(), after.x(), 1e-9);
    EXPECT_NEAR(before.y(), after.y(), 1e-9);
    EXPECT_DOUBLE_EQ(view.scale(), 1.1);
}

}  // namespace
}  // namespace quillo
