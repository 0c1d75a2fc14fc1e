/*
 * Frames the pages of the cloud workspace and keeps them in step with who is signed in. build()
 * takes a Page from the derived class and frame() lays it out with its heading, body, details pane
 * and error line. A load starts when the page appears, when the user becomes known or on a retry,
 * and goes through load() to the derived refresh(). What controls ask for goes through run() into
 * follow(), which counts it in working_ and reports its error on the page, or through tellAway_
 * when the page is out of sight.
 */
#include "app/cloud/pages/frame/cloud_page.h"

#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// Both label widths are fixed, so that the values line up from row to row, in forms and in the
// narrower pane of details.
constexpr double kLabelWidth = 240;
constexpr double kDetailLabelWidth = 76;
constexpr double kDetailsWidth = 320;
constexpr double kNarrowDetailsWidth = 280;

// Uses the app's theme, as the callers have no widget to pass whose own theme could be asked for.
View fieldLabel(QString label, double width) {
    return view<KText>({.text = std::move(label),
                        .style = &TextStyleSet::bodySecondary,
                        .color = appThemeTokens().colors.textMuted})
        .width(width);
}

}  // namespace

// signIn_ and isUserKnown_ start from the present state, so followUser() acts only on later
// changes. The first load is left to showEvent().
CloudPage::CloudPage(QilCloudService& cloud, std::function<void(const QString& error)> tellAway)
    : cloud_(cloud), tellAway_(std::move(tellAway)), signIn_(cloud.account().signInNumber()), isUserKnown_(cloud.state().me) {
    scope_.listen(cloud, [this] { followUser(); });
}

// ---- What it shows ----

View CloudPage::build() {
    watch(cloud_);
    watch(cloud_.account());
    return frame(cloud_.account().isSignedIn() ? page() : signedOutPage());
}

CloudPage::Page CloudPage::signedOutPage() {
    error_.clear();  // of what the earlier user did
    const AccountMessages say = accountMessages();
    return {.title = title(),
            .middle = column({.gap = appThemeTokensOf(this).spacing.sm},
                             {view<KEmptyState>({.icon = "cloud", .message = say.notSignedInSentence()})
                                  .height(2 * appThemeTokensOf(this).sizes.rowSpacious),
                              signInButton()})};
}

View CloudPage::signInButton() {
    return view<KButton>({.label = accountMessages().signInDots(),
                          .icon = "log-in",
                          .variant = KButtonVariant::primary,
                          .onTap = [this] { signIn(); }})
        .align(Align::Center);
}

View CloudPage::frame(Page page) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double gap = theme.spacing.sm;
    Views heading;
    heading.add(view<KText>({.text = page.title, .style = &TextStyleSet::dialogTitle}).expand());
    heading.add(row({.gap = gap, .align = Align::Center}, std::move(page.actions)));
    // A negative gap stands for the theme's: the default of -1 gives 2 * spacing.sm, while a gap
    // of 0 is kept and puts the rows edge to edge.
    View content = column({.gap = page.gap < 0 ? 2 * gap : page.gap, .padding = {2 * gap, 0, 2 * gap, 2 * gap}},
                          std::move(page.rows));
    View headingRow = row({.padding = {3 * gap, 2 * gap, 2 * gap, 2 * gap}, .align = Align::Center}, std::move(heading))
                          .minHeight(theme.sizes.row);
    // Heading and rows share one greatest width, which pageErrorLine() uses too, so that all three
    // keep the same edges in a wide window.
    const auto limited = [&](View view) { return row({std::move(view).expand().maxWidth(2 * theme.sizes.rackFlex)}); };
    // A page that sets middle has its rows ignored, and middle is centred without a scroll box.
    View below = page.middle ? column({.pack = Align::Center}, {std::move(page.middle)})
                             : scrolling(limited(std::move(content)));
    View body = column({limited(std::move(headingRow)), std::move(below).expand(), errorLine()});
    if (!page.details) return body;
    // The empty column of width 1 is the line between body and pane. At a page width of 1000 the
    // pane gets 280, from 1100 on it gets 320.
    return row({std::move(body).expand(), column({.fill = theme.colors.borderSubtle}, {}).width(1),
                column({scrolling(std::move(page.details)).expand(), std::move(page.detailsFoot)})
                    .width(width() < 1100 ? kNarrowDetailsWidth : kDetailsWidth)});
}

View CloudPage::errorLine() {
    // The page's own error goes before the service's. The latter counts only while somebody is
    // signed in, so the signed-out page does not show what failed for the earlier user.
    const QString text = !error_.isEmpty() ? error_ : cloud_.account().isSignedIn() ? cloud_.lastError() : QString();
    return pageErrorLine(this, text, [this] { tryAgain(); });
}

// ---- What it does ----

void CloudPage::showEvent(QShowEvent* event) {
    Panel::showEvent(event);
    // Without a known user the load waits; followUser() starts it once the state has one.
    if (isUserKnown_) spawn(load(), "CloudPage");
}

/// The artist may sign in from anywhere, and the service may be out of reach at first.
void CloudPage::followUser() {
    const int signIn = cloud_.account().signInNumber();
    // Stores the new number and compares the old one in a single step, so the many notices that
    // bring no new sign-in change nothing here.
    if (std::exchange(signIn_, signIn) != signIn) {
        // What was loaded belonged to the earlier sign-in, so isLoading() may be true again for
        // the next one.
        hasLoaded_ = false;
        showError({});
        if (!cloud_.account().isSignedIn()) forgetUser();
    }
    const bool wasKnown = std::exchange(isUserKnown_, cloud_.state().me.has_value());
    // Only the step from unknown to known loads, not each notice. A hidden page does nothing, as
    // showEvent() loads when it appears.
    if (isUserKnown_ && !wasKnown && isVisible()) spawn(load(), "CloudPage");
}

void CloudPage::tryAgain() {
    showError({});
    spawn(load(CloudCall::shown), "CloudPage");
}

Task<> CloudPage::load(CloudCall how) {
    const WeakGuard alive = guard_.watch();
    // Kept across the wait, so that a late answer is not taken for the next user's. A load begun
    // under sign-in 3 that ends under 4 returns here without setting hasLoaded_. The guard is
    // tested first, since signIn_ is a member.
    const int signIn = signIn_;
    co_await refresh(how);
    if (!alive || signIn != signIn_) co_return;
    hasLoaded_ = true;
    requestRebuild();
}

QString CloudPage::emptyText(const QString& search, const QString& whenNone) const {
    if (!cloud_.lastError().isEmpty()) return {};
    return search.isEmpty() ? whenNone : commonMessages().noMatchesSentence();
}

void CloudPage::showError(QString text) {
    error_ = std::move(text);
    requestRebuild();
}

void CloudPage::run(Task<QString> action) {
    // A counter and not a flag, because actions can overlap: with two running, the end of the
    // first leaves 1 and isWorking() stays true.
    ++working_;
    showError({});
    spawn(follow(std::move(action)), "CloudPage");
}

Task<> CloudPage::follow(Task<QString> action) {
    const WeakGuard alive = guard_.watch();
    // Copied into the coroutine, because tellAway_ goes with the page and is needed just when the
    // page has gone.
    const std::function<void(const QString& error)> tellAway = tellAway_;
    QString error;
    // An exception becomes a text here, so that working_ is counted down after a failure as well.
    try {
        error = co_await std::move(action);
    } catch (...) {
        error = cloudErrorText();
    }
    // The guard comes before isVisible(), which needs a living page. A hidden page still gets the
    // error below and shows it when the artist returns.
    if (tellAway && !error.isEmpty() && !(alive && isVisible())) tellAway(error);
    if (!alive) co_return;
    --working_;
    // Called with an empty text too, as it also asks for the rebuild in which controls see that
    // the work has ended.
    showError(error);
}

void CloudPage::run(Task<bool> action) {
    // The task is a parameter and not a capture: parameters live as long as the coroutine,
    // captures would go with this temporary lambda. The empty text lets errorLine() fall back to
    // the service's last error.
    run([](Task<bool> task) -> Task<QString> {
        co_await std::move(task);
        co_return QString();  // the cloud keeps what went wrong
    }(std::move(action)));
}

void CloudPage::run(Task<> action) {
    // There is no result to judge by, so only an exception, caught in follow(), counts as an error
    // of the page.
    run([](Task<> task) -> Task<QString> {
        co_await std::move(task);
        co_return QString();
    }(std::move(action)));
}

void CloudPage::signIn() { run(signInAndStay()); }

/// The button that was pressed goes with the sign-in: who works with the keyboard goes on at the top of the page.
Task<> CloudPage::signInAndStay() {
    const WeakGuard alive = guard_.watch();
    const bool isSignedIn = co_await askToSignIn(this, cloud_.account());
    if (!alive || !isSignedIn) co_return;
    // Rebuilt at once and not by request, so that the search below finds the controls of the
    // signed-in page.
    rebuildNow();
    for (QWidget* control : findChildren<QWidget*>()) {
        // Passes over what is hidden, disabled, out of the Tab order or hands its focus to another
        // widget; the first control left gets it.
        if (!control->isVisible() || !control->isEnabled() || control->focusProxy() ||
            !(control->focusPolicy() & Qt::TabFocus))
            continue;
        if (control->testAttribute(Qt::WA_InputMethodEnabled))
            continue;  // a text field would keep the studio's shortcuts from working
        control->setFocus(Qt::OtherFocusReason);
        break;
    }
}

// ---- Parts of pages ----

View pageErrorLine(const QWidget* page, const QString& text, std::function<void()> tryAgain) {
    if (text.isEmpty()) return {};
    const ThemeTokens& theme = appThemeTokensOf(page);
    const double inset = theme.spacing.sm;
    View line = row({.gap = inset, .padding = {3 * inset, 0, 2 * inset, 0}, .align = Align::Center},
                    {view<KSizedIcon>({.icon = "circle-alert", .size = KIconSize::small, .color = theme.colors.error}),
                     view<KText>({.text = text, .color = theme.colors.error}).tooltip(text).expand(),
                     view<KRowAction>({.label = commonMessages().tryAgain(), .onTap = std::move(tryAgain)})})
                    .minHeight(theme.sizes.row);
    return column({pageRule(page), row({std::move(line).expand().maxWidth(2 * theme.sizes.rackFlex)})});
}

View pageSection(QString title) { return view<KText>({.text = std::move(title), .style = &TextStyleSet::titleBold}); }

View pageRule(const QWidget* page) {
    return column({.fill = appThemeTokensOf(page).colors.borderSubtle}, {}).height(1);
}

View pageField(QString label, Views value) {
    return row({.gap = 8, .padding = {8, 0}, .align = Align::Center},
               {fieldLabel(std::move(label), kLabelWidth),
                row({.gap = 12, .align = Align::Center}, std::move(value)).expand()})
        .minHeight(28);
}

View pageField(QString label, QString value) {
    return pageField(std::move(label), {view<KText>({.text = std::move(value)}).expand()});
}

View pageAction(QString label, KRowAction::Props action) {
    return row({.padding = {8, 0}, .align = Align::Center},
               {fieldLabel(std::move(label), kLabelWidth), view<KRowAction>(std::move(action))})
        .minHeight(28);
}

View pageDetail(QString label, QString value) {
    return row({.gap = 8, .padding = {8, 0}, .align = Align::Center},
               {fieldLabel(std::move(label), kDetailLabelWidth),
                view<KText>({.text = std::move(value), .style = &TextStyleSet::bodySecondary, .maxLines = 4}).expand()})
        .minHeight(28);
}

View pageNote(QString text) {
    return column({.padding = {8, 0}},
                  {view<KText>({.text = std::move(text), .style = &TextStyleSet::smallMuted, .maxLines = 0})});
}

View pageLoading() { return row({.padding = {8, 4}}, {view<KBusyIndicator>({.label = commonMessages().loading()})}); }

View pageCount(const QWidget* page, int count) {
    if (count == 0) return {};
    const ThemeTokens& theme = appThemeTokensOf(page);
    // Half the side as radius makes a single digit a circle; longer numbers widen it beyond the
    // minimum. With a side of 20 the radius is 10 and the ends stay round at any width.
    const double side = theme.sizes.iconSmall + theme.spacing.xs;
    return row({.padding = {theme.spacing.xs, 0},
                .pack = Align::Center,
                .align = Align::Center,
                .fill = theme.colors.bgHover,
                .radius = side / 2},
               {view<KText>({.text = QString::number(count), .style = &TextStyleSet::smallSecondary})})
        .minWidth(side)
        .height(side)
        .align(Align::Center);
}

}  // namespace quillo
