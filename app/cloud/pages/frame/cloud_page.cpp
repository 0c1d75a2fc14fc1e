#include "app/cloud/pages/frame/cloud_page.h"

#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr double kLabelWidth = 240;
constexpr double kDetailsWidth = 320;
constexpr double kNarrowDetailsWidth = 250;

}  // namespace

// ---- What it shows ----

View CloudPage::build() {
    watch(cloud_);
    watch(cloud_.account());
    return frame(cloud_.account().isSignedIn() ? page() : signedOutPage());
}

CloudPage::Page CloudPage::signedOutPage() {
    const AccountMessages say = accountMessages();
    Page page{.title = title()};
    page.rows.add(column({.padding = {0, 240, 0, 0}},
                         {view<KEmptyState>({.icon = "cloud", .message = say.notSignedInSentence()}), signInButton()}));
    return page;
}

View CloudPage::signInButton() {
    return view<KButton>({.label = accountMessages().signInDots(), .icon = "log-in", .variant = KButtonVariant::primary, .onTap = [this] { signIn(); }})
        .align(Align::Center);
}

View CloudPage::frame(Page page) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double gap = theme.spacing.sm;
    Views heading;
    heading.add(view<KText>({.text = page.title, .style = &TextStyleSet::dialogTitle}).expand());
    heading.add(row({.gap = gap, .align = Align::Center}, std::move(page.actions)));
    View content = column({.gap = page.gap < 0 ? 2 * gap : page.gap, .padding = {2 * gap, 0, 2 * gap, 2 * gap}}, std::move(page.rows));
    View headingRow = row({.padding = {3 * gap, 2 * gap, 2 * gap, 2 * gap}, .align = Align::Center}, std::move(heading)).minHeight(theme.sizes.row);
    const auto limited = [&](View view) { return row({std::move(view).expand().maxWidth(2 * theme.sizes.rackFlex)}); };
    View body = column({limited(std::move(headingRow)), scrolling(limited(std::move(content))).expand(), errorLine()});
    if (!page.details) return body;
    return row({std::move(body).expand(), column({.fill = theme.colors.borderSubtle}, {}).width(1),
                scrolling(std::move(page.details)).width(width() < 1100 ? kNarrowDetailsWidth : kDetailsWidth)});
}

View CloudPage::errorLine() {
    const QString text = !error_.isEmpty() ? error_ : cloud_.account().isSignedIn() ? cloud_.lastError() : QString();
    if (text.isEmpty()) return {};
    const ThemeTokens& theme = appThemeTokensOf(this);
    return row({.gap = theme.spacing.sm, .padding = {3 * theme.spacing.sm, theme.spacing.sm}, .align = Align::Center},
               {view<KText>({.text = text, .color = theme.colors.error}).tooltip(text).expand(),
                view<KRowAction>({.label = commonMessages().tryAgain(), .onTap = [this] { refreshNow(); }, .pinned = true})});
}

// ---- What it does ----

void CloudPage::showEvent(QShowEvent* event) {
    Panel::showEvent(event);
    if (cloud_.account().isSignedIn()) spawn(refresh(), "CloudPage");
}

void CloudPage::refreshNow() {
    showError({});
    spawn(refresh(), "CloudPage");
}

void CloudPage::showError(QString text) {
    error_ = std::move(text);
    requestRebuild();
}

void CloudPage::run(Task<QString> action) {
    ++working_;
    showError({});
    spawn(follow(std::move(action)), "CloudPage");
}

Task<> CloudPage::follow(Task<QString> action) {
    const WeakGuard alive = guard_.watch();
    QString error;
    try {
        error = co_await std::move(action);
    } catch (...) {
        error = cloudErrorText();
    }
    if (!alive) co_return;
    --working_;
    showError(error);
}

void CloudPage::run(Task<bool> action) {
    run([](Task<bool> task) -> Task<QString> {
        co_await std::move(task);
        co_return QString();  // the cloud keeps what went wrong
    }(std::move(action)));
}

void CloudPage::run(Task<> action) {
    run([](Task<> task) -> Task<QString> {
        co_await std::move(task);
        co_return QString();
    }(std::move(action)));
}

void CloudPage::signIn() { run(askToSignIn(this, cloud_.account())); }

// ---- Parts of pages ----

View pageSection(QString title) { return view<KText>({.text = std::move(title), .style = &TextStyleSet::titleBold}); }

View pageRule(const QWidget* page) { return column({.fill = appThemeTokensOf(page).colors.borderSubtle}, {}).height(1); }

View pageField(QString label, Views value) {
    return row({.gap = 8, .padding = {8, 0}, .align = Align::Center},
               {view<KText>({.text = std::move(label), .style = &TextStyleSet::bodySecondary}).width(kLabelWidth),
                row({.gap = 12, .align = Align::Center}, std::move(value)).expand()})
        .minHeight(28);
}

View pageField(QString label, QString value) { return pageField(std::move(label), {view<KText>({.text = std::move(value)}).expand()}); }

View pageNote(QString text) {
    return column({.padding = {8, 0}}, {view<KText>({.text = std::move(text), .style = &TextStyleSet::smallMuted, .maxLines = 0})});
}

}  // namespace quillo
