/*
 * Builds three dialogs that are only read and closed: program details, legal texts and library
 * licences. Each show function hands its data to openDialog for the matching class, which keeps
 * what it needs in members, and build() makes the views from these, the theme and the translated
 * messages. The common base supplies the close button and its focus. Only the licence dialog
 * changes while open: a tap on a package stores the choice and asks for a rebuild.
 */
#include "app/shell/about/about_dialogs.h"

#include <map>

#include <QPlainTextEdit>
#include <QSysInfo>
#include <QUrl>

#include "app/base/capitalise.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/shell/about/client_identity.h"
#include "app/shell/about/library_notices.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"
#include "platform/urls/open_url.h"

namespace quillo {

namespace {

/// A dialog that is read, then closed.
class ReadingDialog : public DialogPanel {
protected:
    View closeButton() {
        return view<KButton>({.label = commonMessages().close(), .onTap = [this] { cancel(); }}).focus(close_);
    }

private:
    // A member rather than a local of closeButton, so that repeated builds give the button the
    // same node.
    FocusNode close_ = focusAtOnce();
};

class AboutDialog final : public ReadingDialog {
public:
    // more holds label and value pairs from the caller, listed below the dialog's own rows.
    explicit AboutDialog(LabelledTexts more) : more_(std::move(more)) {}

protected:
    View build() override {
        const ClientIdentity identity = clientIdentity();
        // The build kind is a fixed word, not part of identity. Its message is in lower case,
        // hence capitalise.
        const LabelledTexts rows{{commonMessages().version(), identity.version},
                                 {editorMessages().buildKind(), capitalise(settingsMessages().releaseLower())},
                                 {settingsMessages().system(), QSysInfo::prettyProductName()}};
        const auto row = [](const auto& each) {
            return view<KLabelValueRow>({.label = each.first, .value = each.second});
        };
        return view<KSheetDialog>({.title = QStringLiteral("Quillo Studio"),
                                   .content = column({each(rows, row), each(more_, row)}),
                                   .actions = {closeButton()}});
    }

private:
    LabelledTexts more_;
};

class LegalDialog final : public ReadingDialog {
public:
    // The pages are appended as "/terms" and "/privacy", so site should end without a slash.
    explicit LegalDialog(QString site) : site_(std::move(site)) {}

protected:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        const HubMessages say = hubMessages();
        const auto text = [](QString text, NamedStyle style) {
            return view<KText>({.text = std::move(text), .style = style, .maxLines = 0});
        };
        // This and paragraph may capture text by reference because they are called only while
        // build() runs.
        const auto heading = [&](QString title) { return text(std::move(title), &TextStyleSet::titleBold); };
        const auto paragraph = [&](QString body) { return text(std::move(body), &TextStyleSet::bodySecondary); };
        // The tap comes after build() has returned, so the handler holds its own copy of page and
        // reaches site_ through the dialog. It doesn't call cancel(), so the dialog stays open
        // behind the browser.
        const auto opens = [this](QString label, QString page) {
            return view<KButton>({.label = std::move(label), .variant = KButtonVariant::subtle, .onTap = [this, page] {
                                      platform::openUrl(QUrl(site_ + page));
                                  }});
        };
        return view<KSheetDialog>({
            .title = editorMessages().legalTitle(),
            .content =
                column({.gap = theme.spacing.xs},
                       {heading(say.yourAccountAndUsage()), paragraph(say.whileSignedInQuilloRecordsTheCountry()),
                        space(theme.spacing.sm), heading(say.yourFiles()),
                        paragraph(say.projectsMocapAndRuntimesYouUploadStay()), space(theme.spacing.sm),
                        heading(accountMessages().sendFeedback()),
                        paragraph(accountMessages().includesTheErrorAppVersionSystemDetails()),
                        paragraph(accountMessages().includesACrashDumpWhichMayContain()), space(theme.spacing.sm),
                        text(say.theFullTermsOfUseAndPrivacy(), &TextStyleSet::smallMuted)}),
            .contentWidth = 520,
            .actions = {opens(say.termsOfUse(), QStringLiteral("/terms")),
                        opens(say.privacyPolicy(), QStringLiteral("/privacy")), closeButton()},
        });
    }

private:
    QString site_;
};

/// A long text to read, select and copy.
class ReadingText final : public QPlainTextEdit {
public:
    struct Props {
        QString text = {};
    };

    // Read-only still allows selecting and copying. Without frame and viewport background the text
    // lies directly on the dialog. QPlainTextEdit wraps at its width by default, so no horizontal
    // scroll bar is needed.
    explicit ReadingText(QWidget* parent) : QPlainTextEdit(parent) {
        setReadOnly(true);
        setFrameShape(QFrame::NoFrame);
        viewport()->setAutoFillBackground(false);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    }
    // Font and colour are taken from the theme on each call, so a call after a theme change brings
    // the new ones.
    void setProps(Props next) {
        const TextStyle style = TextStyleSet(appThemeTokensOf(this)).bodySecondary();
        setFont(style.font());
        QPalette colors = palette();
        colors.setColor(QPalette::Text, style.color);
        setPalette(colors);
        // setPlainText resets cursor, selection and scroll position, so an unchanged text is left
        // alone and the reader keeps their place.
        if (next.text != toPlainText()) setPlainText(next.text);
    }
};

class LicensesDialog final : public ReadingDialog {
public:
    // Groups the notices by package. An entry for several packages puts its text under each of
    // them, and a package named by several entries gathers all their texts. The registry itself is
    // not kept as a member.
    explicit LicensesDialog(const NoticeRegistry& notices) {
        notices.collect([this](const NoticeEntry& entry) {
            for (const QString& package : entry.packages) texts_[package].append(entry.text);
            return true;
        });
        // The dialog opens with the first package in sorted order. Without notices chosen_ stays
        // empty.
        if (!texts_.empty()) chosen_ = texts_.begin()->first;
    }

protected:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        const auto package = [this](const auto& entry) {
            const QString& name = entry.first;
            // The handler copies name, since the reference would not outlast this call.
            return view<KRow>(
                {.title = name, .density = KRowDensity::compact, .selected = name == chosen_, .onTap = [this, name] {
                     // The choice must be stored before the rebuild, as build() takes both the
                     // selected row and the text from it.
                     chosen_ = name;
                     requestRebuild();
                 }});
        };
        // chosen_ is set only from keys of texts_, so at() finds it; the empty case is handled
        // before. Several texts are set apart by a blank line.
        const QString text = chosen_.isEmpty() ? QString() : texts_.at(chosen_).join(QStringLiteral("\n\n"));
        // Three columns side by side: the scrolling package list, a row without content that
        // serves as a dividing line, and the text, which takes the remaining width.
        return view<KSheetDialog>({
            .title = editorMessages().licenses(),
            .content =
                row({scrolling(column({each(texts_, package)})).width(theme.sizes.rackNarrow).align(Align::Stretch),
                     row({.fill = theme.colors.borderSubtle}, {}).width(theme.card.borderWidth).align(Align::Stretch),
                     row({.padding = Padding(theme.spacing.sm)},
                         {view<ReadingText>({.text = text}).key(chosen_).expand().align(Align::Stretch)})
                         .expand()
                         .align(Align::Stretch)}),
            .contentWidth = 760,
            .contentHeight = 420,
            .actions = {closeButton()},
        });
    }

private:
    // QString compares by character code, so names with a capital come before those in lower case:
    // Zlib before abseil.
    std::map<QString, QStringList> texts_;  // sorted as they are listed
    // Empty or a key of texts_.
    QString chosen_;
};

}  // namespace

void showAboutDialog(QWidget* owner, LabelledTexts more) { openDialog<AboutDialog>(owner, std::move(more)); }
void showLegalDialog(QWidget* owner, QString accountSite) { openDialog<LegalDialog>(owner, std::move(accountSite)); }
// The constructor reads the notices into the dialog, so a later change to the registry doesn't
// show in one that is open.
void showLicensesDialog(QWidget* owner, const NoticeRegistry& notices) { openDialog<LicensesDialog>(owner, notices); }

}  // namespace quillo
