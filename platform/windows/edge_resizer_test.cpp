/*
 * Checks edgesAt() on both sides of each limit that matters: with a band of 8 in 320 by 480, the
 * right edge begins at x = 312 and the bottom one at y = 472, while (311, 8) touches none.
 */
#include "platform/windows/edge_resizer.h"

#include <gtest/gtest.h>

namespace quillo::platform {

TEST(EdgeResizer, TheBandLiesInsideTheWindow) {
    const QSize window(320, 480);
    const struct {
        QPoint point;
        Qt::Edges edges;
    } cases[] = {
        {{0, 0}, Qt::LeftEdge | Qt::TopEdge},
        {{312, 7}, Qt::RightEdge | Qt::TopEdge},
        {{311, 8}, {}},
        {{7, 472}, Qt::LeftEdge | Qt::BottomEdge},
        {{319, 479}, Qt::RightEdge | Qt::BottomEdge},
        {{7, 200}, Qt::LeftEdge},
        {{160, 479}, Qt::BottomEdge},
        {{160, 240}, {}},
    };
    for (const auto& [point, edges] : cases) EXPECT_EQ(edgesAt(window, point, 8), edges) << point.x() << ", " << point.y();
}

}  // namespace quillo::platform
