/*
 * Tests the dialogs for signing in, error reports and feedback on a studio that starts signed in
 * to a test cloud. Each test shows a dialog, presses and types in it, then checks its words, the
 * notices or the calls that reached the cloud. Answers arrive later, so outcomes are awaited
 * before they are checked.
 */
#include <QPlainTextEdit>
#include <gmock/gmock.h>

#include "app/cloud/panels/account/error_report_dialog.h"
#include "app/cloud/panels/account/feedback_dialog.h"
#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;
using test_cloud::World;

namespace {

class AccountDialogs : public testing::Test {
protected:
    // The members are built before this body runs, so the support service receives the path first
    // and the folder exists by the time a test begins.
    AccountDialogs() { QDir().mkpath(mira.folder.filePath("crashes")); }

    // Takes the first text area it finds, which suits dialogs that have just one. Real key presses
    // are used, so the text passes through the field as typed input does.
    static void write(QWidget& dialog, const QString& text) {
        auto* field = dialog.findChild<QPlainTextEdit*>();
        field->setFocus();
        QTest::keyClicks(field, text);
        ShownPanel::settle();
    }

    // The order of these members matters: each is built from those above it and destroyed before
    // them.
    test_cloud::TestCloud service;
    SignedInStudio mira{service, "mira"};
    AppDatabase database{mira.folder.filePath("app.db")};
    NoticeCentre notices;
    SupportService support{{.cloud = mira.cloud,
                            .database = database,
                            .notices = notices,
                            .facts = {"studio", "1.0.4", "windows test"},
                            .crashFolder = mira.folder.filePath("crashes")}};
};

TEST_F(AccountDialogs, SignInShowsItsCodeAndWhatBecameOfIt) {
    mira.account.signOut();
    SignInDialog dialog(mira.account);
    ShownPanel shown(dialog);
    // Nothing is pressed here: the dialog begins the sign-in by itself once it is shown.
    ASSERT_TRUE(waitUntil([&] { return mira.account.pendingLogin().has_value(); }));
    ShownPanel::settle();
    const QString code = mira.account.pendingLogin()->userCode;
    EXPECT_TRUE(shown.says(code));
    EXPECT_FALSE(shown.says("Sign in"));
    service.with([&](World& world) { world.answerSignIn(code.toStdString(), "", false); });
    ASSERT_TRUE(waitUntil([&] { return !mira.account.isSigningIn(); }));
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("Sign-in was denied."));
    shown.press("Sign in");
    ASSERT_TRUE(waitUntil([&] { return mira.account.pendingLogin().has_value(); }));
    // The second attempt has its own pending login, so its code is read anew instead of reusing
    // the one that was denied.
    service.with(
        [&](World& world) { world.answerSignIn(mira.account.pendingLogin()->userCode.toStdString(), "mira", true); });
    ASSERT_TRUE(waitUntil([&] { return mira.account.isSignedIn() && !mira.account.isSigningIn(); }));
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("Signed in as @mira."));
}

TEST_F(AccountDialogs, ErrorReportsTellWhatIsSentAndTakeANote) {
    // The dialog lists three errors at most, so five give three lines and "and 2 more errors".
    for (const char* error : {"first", "second", "third", "fourth", "fifth"}) support.captureError(error, {});
    ErrorReportDialog dialog(support, mira.account);
    ShownPanel shown(dialog);
    EXPECT_TRUE(shown.says("third"));
    EXPECT_TRUE(shown.says("and 2 more errors"));
    EXPECT_FALSE(shown.says("The report will be sent after you sign in."));
    write(dialog, "I drew.");
    shown.press("Send report");
    // Each of the five reports is a call of its own.
    EXPECT_TRUE(waitUntil([&] { return service.callCount("POST", "/support/reports") == 5; }));
    EXPECT_NE(service.calls("/support/reports")[0].body.find(R"("note":"I drew.")"), std::string::npos);
}

TEST_F(AccountDialogs, FeedbackStaysUntilItIsSent) {
    FeedbackDialog dialog({support, mira.account, notices}, FeedbackInKindEnum::bug, "PNG");
    ShownPanel shown(dialog);
    shown.press("Send");
    EXPECT_TRUE(service.calls("/support/feedback").empty()) << "nothing was written yet";
    write(dialog, "It hangs.");
    shown.press("Attach a screenshot of the window");
    // The refusal answers one call only, so the same press succeeds the second time.
    service.inject({.path = "/support/feedback", .status = 422, .body = R"({"detail": "Too short."})"});
    shown.press("Send");
    ASSERT_TRUE(waitUntil([&] { return shown.says("Too short."); }));
    shown.press("Send");
    ASSERT_TRUE(waitUntil([&] { return !notices.notices().empty(); }));
    EXPECT_EQ(notices.notices()[0].message, "Thanks, your feedback was sent.");
    // The second call is the one after the refusal, so this also shows that the chosen screenshot
    // outlived it. The image bytes travel as Base64 in the JSON body.
    EXPECT_NE(service.calls("/support/feedback")[1].body.find(R"("screenshot_png":"UE5H")"), std::string::npos);
}

}  // namespace
