/*
 * Drives the support page, the form for a new thread and the words for a poll's time left. The
 * tests change the world of a test cloud directly, press and type by the texts a panel shows, then
 * check both its words and the state of the studio's cloud service. The cloud answers later than
 * the press that asked it, so outcomes are awaited with waitUntil or the task is finished first.
 * The first test is one long story whose steps build on each other, so their order matters.
 */
#include "app/cloud/pages/support/support_page.h"

#include <QPlainTextEdit>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/pages/support/poll_card.h"
#include "app/cloud/pages/support/support_threads.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"
#include "app/ui/kit/panel_testing.h"
#include "app/ui/view/scroll_box.h"

using namespace quillo;
using test_cloud::Json;
using test_cloud::World;

namespace {

TEST(SupportPage, ThreadsPollsAndNewsStandInOneList) {
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    std::string thread;
    service.with([&](World& world) {
        // The scheme of the link is not one of the web, which the check for "Open in browser"
        // below relies on.
        world.announce(
            {{"body", "Quiet hours on Sunday\nfrom nine"}, {"link_url", "javascript:alert(1)"}, {"level", "info"}});
        // At most two choices, a free answer among them, so that the third press below goes over
        // the limit.
        world.openPoll(
            {{"question", "What takes longest?"},
             {"max_choices", 2},
             {"allow_other", true},
             {"options", Json::array({{{"id", "a"}, {"label", "Cages"}}, {{"id", "b"}, {"label", "Hair"}}})}});
    });
    AppDatabase database(mira.folder.filePath("app.db"));
    NoticeCentre notices;
    AnnouncementService news({.api = mira.cloud.api(),
                              .events = mira.cloud.events(),
                              .database = database,
                              .notices = notices,
                              .facts = {.product = "studio", .version = "1.0.4"}});
    ASSERT_TRUE(valueOf(news.fetch()));
    int signIns = 0;
    SupportSelection selection;
    SupportDrafts drafts(mira.account);
    SupportPage page({.cloud = mira.cloud,
                      .announcements = news,
                      .selection = selection,
                      .drafts = drafts,
                      .signIn = [&] { ++signIns; }});
    ShownPanel shown(page, {1000, 700});
    ASSERT_TRUE(waitUntil([&] { return shown.says("What takes longest?"); }));
    EXPECT_TRUE(shown.says("Quiet hours on Sunday"));

    shown.press("What takes longest?");
    const auto poll = [&] { return mira.cloud.state().polls.front(); };
    shown.press("Other");
    shown.press("Send");
    EXPECT_FALSE(poll().myVote) << "a free answer needs a text";
    shown.type("Your answer", "Naming", Qt::Key(0));
    // "Other" with its text is the first choice and "Cages" the second, so "Hair" finds no room:
    // the vote keeps option "a" and "Naming".
    shown.press("Cages");
    shown.press("Hair");  // a third one: ignored
    shown.press("Send");
    ASSERT_TRUE(waitUntil([&] { return shown.says("Answer saved."); }));
    EXPECT_EQ(poll().myVote->optionIds, std::vector<QString>{"a"});
    EXPECT_EQ(poll().myVote->otherText, "Naming");

    shown.press("Quiet hours on Sunday");
    EXPECT_FALSE(shown.says("Open in browser")) << "no address of the web";

    // Sixty lines make the first message long enough to push the replies out of sight when the
    // thread is scrolled to its top.
    const auto asked = valueOf(mira.cloud.createSupportThread("Lashes", QString("They jump.\n").repeated(60)));
    ASSERT_TRUE(asked);
    // Only the list of threads is refreshed here, which is enough for the unread count. An open
    // thread gets the new message when it is loaded again, as further down.
    const auto reply = [&](const char* text) {
        service.with([&](World& world) { world.replyAsStaff(asked->id.toStdString(), text); });
        finish(mira.cloud.refreshSupportThreads());
        ShownPanel::settle();
    };
    // A message scrolled away is still found as a widget, but its visible region is empty, so this
    // asks for more than says() does.
    const auto isInSight = [&](const char* text) {
        const QWidget* const message = shown.find(text);
        return message && !message->visibleRegion().isEmpty();
    };
    reply("Mirror them.");
    EXPECT_EQ(mira.cloud.unreadSupportCount(), 1);
    shown.press("Lashes");
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.unreadSupportCount() == 0; }));
    EXPECT_TRUE(isInSight("Mirror them."));

    // Scrolled to the first message, the artist has not seen what comes.
    for (QWidget* at = shown.find("Mirror them."); at; at = at->parentWidget())
        if (auto* const messages = dynamic_cast<ScrollBase*>(at)) messages->verticalScrollBar()->setValue(0);
    reply("Or redraw them.");
    // The message is now in the open thread, yet the view stays at the top, so the count must stay
    // 1.
    finish(mira.cloud.loadSupportThread(asked->id));
    ShownPanel::settle();
    EXPECT_EQ(mira.cloud.unreadSupportCount(), 1);
    page.findChild<QPlainTextEdit*>()->setPlainText("Thanks!");
    ShownPanel::settle();
    // One's own reply takes the view to the newest message, which also brings the waiting staff
    // reply to its reader, so the count falls to 0.
    shown.press("Send");
    EXPECT_TRUE(waitUntil([&] { return isInSight("Thanks!") && mira.cloud.unreadSupportCount() == 0; }));

    mira.account.signOut();
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("Quiet hours on Sunday"));
    EXPECT_FALSE(shown.says("Lashes"));
    shown.press("Sign in…");
    EXPECT_EQ(signIns, 1);
}

TEST(SupportPage, AMessageWaitsForItsWriterUntilItIsSent) {
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    service.with([](World& world) { world.addUser("noor"); });
    SupportDrafts drafts(mira.account);
    // Each time the form is a new one, as after a look at another page.
    const auto withForm = [&](const std::function<void(ShownPanel&, QPlainTextEdit&)>& use) {
        // The form ends with each call while the drafts live on, so a text found by the next form
        // can only have come through them.
        NewSupportThreadForm form(mira.cloud, drafts, FocusNode(), [](const QString&) {});
        ShownPanel shown(form);
        use(shown, *form.findChild<QPlainTextEdit*>());
    };
    // The handle is not known yet at this point. A text written now must still be there once it
    // is, and again after the same artist signs in anew.
    ASSERT_EQ(mira.account.handle(), "");
    withForm([](ShownPanel&, QPlainTextEdit& text) { text.setPlainText("It hangs."); });
    ASSERT_TRUE(waitUntil([&] { return !mira.account.handle().isEmpty(); }));
    withForm([](ShownPanel&, QPlainTextEdit& text) { EXPECT_EQ(text.toPlainText(), "It hangs."); });
    mira.signIn("mira");
    ASSERT_TRUE(waitUntil([&] { return !mira.account.handle().isEmpty(); }));
    withForm([&](ShownPanel& shown, QPlainTextEdit& text) {
        EXPECT_EQ(text.toPlainText(), "It hangs.");
        // The form is destroyed right after the press, so sending and clearing the draft must get
        // on without it.
        shown.press("Send");  // and away
    });
    ASSERT_TRUE(waitUntil([&] { return drafts.newMessage().text().isEmpty(); }));
    EXPECT_THAT(mira.cloud.state().supportThreads, testing::SizeIs(1));
    withForm([](ShownPanel&, QPlainTextEdit& text) {
        EXPECT_EQ(text.toPlainText(), "");
        text.setPlainText("Mine");
    });
    // Another account must not see the "Mine" that the first artist left unsent.
    mira.signIn("noor");
    withForm([](ShownPanel&, QPlainTextEdit& text) { EXPECT_EQ(text.toPlainText(), ""); });
}

TEST(SupportPage, TimeLeftIsToldInWholeUnits) {
    const QDateTime now = QDateTime::currentDateTimeUtc();
    // The spare 60 seconds cover the time until the text is made: with exactly three days, a
    // moment's delay could already give 2.
    EXPECT_EQ(timeLeftText(now.addSecs(3 * 86400 + 60)), "Closes in 3 days");
    EXPECT_EQ(timeLeftText(now.addSecs(2 * 3600 + 60)), "Closes in 2 hours");
    // Less than a minute still counts as 1, never as 0.
    EXPECT_EQ(timeLeftText(now.addSecs(20)), "Closes in 1 minute");
    EXPECT_EQ(timeLeftText(now.addSecs(-1)), "This poll has closed.");
}

}  // namespace
