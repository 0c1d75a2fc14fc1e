/*
 * Checks how notices replace each other by key, how refused loads are worded and logged, and that
 * dismissal runs its callback once.
 */
#include "app/notices/notice_centre.h"

#include <gmock/gmock.h>

#include "app/base/log.h"

using namespace quillo;
using testing::ElementsAre;

namespace {

std::vector<QString> messagesOf(const NoticeCentre& centre) {
    std::vector<QString> messages;
    for (const Notice& notice : centre.notices()) messages.push_back(notice.message);
    return messages;
}

TEST(NoticeCentre, KeepsTheLatestOfAKey) {
    std::vector<QString> log;
    setLogSink([&](const QString& line) { log.push_back(line); });
    NoticeCentre centre;
    reportLoadRefused(nullptr, "too early");
    reportLoadRefused(&centre, "first");
    centre.showNotice({.message = "other"});
    reportLoadRefused(&centre, "second");
    // The sink refers to the local log, so it is taken out before that goes out of scope.
    setLogSink({});

    EXPECT_THAT(messagesOf(centre), ElementsAre("second", "other"));
    // Ids count notices shown, not those present: "first" had 0, "other" 1 and "second" 2. The
    // report without a centre used none.
    EXPECT_EQ(centre.notices()[0].id, 2);
    EXPECT_TRUE(centre.hasWarning());
    EXPECT_THAT(log, ElementsAre("IOUtils: load refused - too early", "IOUtils: load refused - first",
                                 "IOUtils: load refused - second"));
}

TEST(NoticeCentre, NamesEveryRefusedFile) {
    NoticeCentre centre;
    for (const char* path : {"/a/face.psd", "/b/face.psd", "/a/face.psd"}) reportLoadRefused(&centre, "damaged", path);
    // The third report has the key of the first and replaces it; the one from /b stays, though its
    // text is the same.
    EXPECT_THAT(messagesOf(centre), ElementsAre("face.psd: damaged", "face.psd: damaged"));
}

TEST(NoticeCentre, DismissesOnce) {
    NoticeCentre centre;
    int dismissals = 0;
    const int id = centre.showNotice({.message = "a", .onDismissed = [&] { ++dismissals; }});
    centre.dismiss(id);
    centre.dismiss(id);
    EXPECT_EQ(dismissals, 1);
    EXPECT_TRUE(centre.notices().empty());
}

}  // namespace
