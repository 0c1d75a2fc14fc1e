/*
 * Asks the user about files: which to open or save, what a saved bundle should contain, and what
 * to do with unsaved, replaced or recovered work. The pickers pass their titles and extensions on
 * to the shared file picker. The questions go through askChoice, which gives the index of a button
 * or nothing, and turn that into an enum value. Only the save options have a panel of their own,
 * with state that changes while it is open.
 */
#include "app/document/panels/file_dialogs.h"

#include <QLocale>

#include "app/l10n/app_localizations.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/ui/dialogs/file_picker.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// As the app's language writes it, with the 24-hour clock where the system has it; with the day unless it is today.
QString timeText(const QDateTime& time) {
    const QLocale locale(currentMessages().localeName());
    // Read from the system and not from the app's language: a pattern such as "h:mm AP" holds an a
    // for the half of the day, "HH:mm" does not.
    const bool has24Hours = !QLocale::system().timeFormat(QLocale::ShortFormat).contains(u'a', Qt::CaseInsensitive);
    const QString clock =
        has24Hours ? time.toString(QStringLiteral("HH:mm")) : locale.toString(time.time(), QLocale::ShortFormat);
    // At 14:05 today this gives "14:05" on a 24-hour system; for another day the short date comes
    // before it.
    if (time.date() == QDate::currentDate()) return clock;
    return locale.toString(time.date(), QLocale::ShortFormat) + u' ' + clock;
}

// Takes the text by value, since a coroutine's reference parameters could dangle while the
// question is open.
Task<UnsavedAnswer> askWhetherToSave(QString text) {
    const QString title = documentMessages().saveProject();
    const QStringList answers{commonMessages().save(), commonMessages().discard(), commonMessages().cancel()};
    const std::optional<int> answer = co_await askChoice(nullptr, title, text, answers);
    // The index is cast straight to the enum, so the buttons above must stand in the order of its
    // values. Closing without a choice counts as cancel, so that nothing is saved or discarded by
    // accident.
    co_return UnsavedAnswer(answer.value_or(int(UnsavedAnswer::cancel)));
}

class SaveOptionsDialog final : public AnswerPanel<BundleSaveOptions> {
protected:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        const auto option = [&](QString label, bool& value) {
            // `value` refers to a field of options_, which lives as long as the panel, so the
            // callback may still write to it after build() has returned.
            const auto change = [this, &value](bool on) {
                value = on;
                // The check mark is drawn from the value, so without a rebuild it would go on
                // showing the old one.
                requestRebuild();
            };
            return view<KCheckLabel>({.label = std::move(label), .checked = value, .onChanged = change});
        };
        return view<KSheetDialog>({
            .title = documentMessages().saveProject(),
            .content = column({.gap = theme.spacing.sm},
                              {option(documentMessages().includeTextures(), options_.includeTextures),
                               view<KText>({.text = documentMessages().offMuchSmallerFileRigOnlyNo(),
                                            .style = &TextStyleSet::smallMuted,
                                            .maxLines = 0}),
                               option(documentMessages().includeMocapCalibrationData(), options_.includeMocap)}),
            .contentWidth = 340,
            .actions =
                {view<KButton>({.label = commonMessages().cancel(),
                                .variant = KButtonVariant::subtle,
                                .onTap = [this] { cancel(); }}),
                 view<KButton>({.label = commonMessages().save(), .onTap = [this] { answer(options_); }}).focus(save_)},
        });
    }

private:
    // Both boxes begin checked: saving without touching them includes everything that is offered.
    BundleSaveOptions options_{.includeTextures = true, .includeMocap = true};
    FocusNode save_ = focusAtOnce();
};

}  // namespace

Task<QString> FileDialogs::pickSaveFile(SaveFileSuggestion suggestion) {
    return pickFileToSave(suggestion.title, suggestion.folder, suggestion.name, suggestion.extension);
}

Task<QStringList> FileDialogs::pickProjects() {
    // Either ending is offered when a project is opened.
    const QStringList extensions{QStringLiteral("qilproject"), QStringLiteral("vntr")};
    return pickFiles(extensions, documentMessages().openProject());
}

Task<QString> FileDialogs::pickArtwork() {
    const QStringList extensions{QStringLiteral("psd"), QStringLiteral("psb")};
    return pickFile(extensions, documentMessages().importPsd());
}

Task<std::optional<BundleSaveOptions>> FileDialogs::askSaveOptions() { return showDialog<SaveOptionsDialog>(nullptr); }

Task<UnsavedAnswer> FileDialogs::askUnsaved(QString name) {
    return askWhetherToSave(documentMessages().saveChangesToName(name));
}

// Has the same answers as askUnsaved; only the text differs, warning that what is left out will be
// lost.
Task<UnsavedAnswer> FileDialogs::askLeaveOut(QString name) {
    return askWhetherToSave(documentMessages().whatYouLeaveOutOfNameIsLost(name));
}

Task<ReplaceAnswer> FileDialogs::askReplace(QString name) {
    const QString title = documentMessages().saveProject();
    const QString text = documentMessages().anotherProgramHasSavedName(name);
    // Save as, replace, cancel: the order has to follow ReplaceAnswer, because the index is cast
    // to it below.
    const QStringList answers{documentMessages().saveAs(), commonMessages().replace(), commonMessages().cancel()};
    const std::optional<int> answer = co_await askChoice(nullptr, title, text, answers);
    co_return ReplaceAnswer(answer.value_or(int(ReplaceAnswer::cancel)));
}

Task<RecoveryAnswer> FileDialogs::promptRecovery(QString name, RecoveryCandidate candidate) {
    const QString title = documentMessages().recoverUnsavedWork();
    const QString time = timeText(candidate.modified);
    QString text = documentMessages().nameHasUnsavedChangesFromTimeRestore(name, time);
    // A stale candidate changes only the wording; the answers stay the same.
    if (candidate.isStale) text = documentMessages().unsavedChangesToNameFromTimeWere(name, time);
    const QStringList answers{commonMessages().restore(), commonMessages().discard()};
    const std::optional<int> answer = co_await askChoice(nullptr, title, text, answers);
    // There is no button for `later`: it is what closing the question gives, so the work is
    // neither restored nor discarded.
    co_return RecoveryAnswer(answer.value_or(int(RecoveryAnswer::later)));
}

}  // namespace quillo
