/*
 * Checks the order in which session parts are reset, stopped and destroyed, and the ways to get a
 * part that can't be made from the context alone. The parts write each call into one shared list,
 * which the first test compares as a whole after its session has gone.
 */
#include "app/engine/context/session_parts.h"

#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"

namespace quillo {

using testing::ElementsAre;

namespace {

// Outlives the session, so that destructors can still write to it.
std::vector<std::string> steps;

struct Poses : EditorPart {
    explicit Poses(EditorContext&) {}
    ~Poses() override { steps.push_back("poses end"); }
    void reset() override { steps.push_back("poses reset"); }
    void dispose() override { steps.push_back("poses dispose"); }
};

struct Mirror : EditorPart {
    // Asking for Poses here completes it first, so it comes before Mirror in the order although
    // the test asks for Mirror first.
    explicit Mirror(EditorContext& context) : poses(context.part<Poses>()) {}
    ~Mirror() override { steps.push_back("mirror end"); }
    void reset() override { steps.push_back("mirror reset"); }
    void dispose() override { steps.push_back("mirror dispose"); }
    Poses& poses;
};

struct Late : EditorPart {
    explicit Late(EditorContext&) {}
};

// Neither an EditorPart nor constructible from a context, so it needs a maker.
struct Tracker {
    int port;
};

TEST(SessionParts, StopWithTheSessionAndEndAfterIt) {
    steps.clear();
    {
        TestEditingSession session;
        Mirror& mirror = session.context.part<Mirror>();
        EXPECT_EQ(&mirror.poses, &session.context.part<Poses>());
        session.context.parts.reset();
        session.context.parts.dispose();
        steps.push_back("panels end");
        EXPECT_EQ(&mirror, &session.context.part<Mirror>());
        // Late was not made before dispose(), while Mirror is still found.
        EXPECT_THROW(session.context.part<Late>(), std::logic_error);
    }
    EXPECT_THAT(steps, ElementsAre("poses reset", "mirror reset", "mirror dispose", "poses dispose", "panels end", "mirror end",
                                   "poses end"));
}

TEST(SessionParts, MayBeProvidedOrLent) {
    TestEditingSession session;
    EXPECT_THROW(session.context.part<Tracker>(), std::logic_error);
    session.context.parts.provide<Tracker>([](EditorContext&) { return std::make_unique<Tracker>(Tracker{7}); });
    EXPECT_EQ(session.context.part<Tracker>().port, 7);
    // Even an int will do, since parts are found by their type alone.
    int lent = 3;
    session.context.parts.lend(lent);
    EXPECT_EQ(&session.context.part<int>(), &lent);
}

}  // namespace

}  // namespace quillo
