#include "app/document/panels/file_dialogs.h"

#include <memory>

#include <QApplication>
#include <QCheckBox>
#include <QCoroFuture>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QLabel>
#include <QLocale>
#include <QPointer>
#include <QPromise>
#include <QPushButton>
#include <QVBoxLayout>

#include "app/l10n/app_localizations.h"

namespace quillo {

namespace {

constexpr int kDialogMargin = 20;
constexpr int kButtonGap = 8;

QWidget* owner() {
    if (QWidget* active = QApplication::activeWindow()) return active;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() == Qt::Window) return window;
    return nullptr;
}

/// As the app's language writes it, with the 24-hour clock where the system has it; with the day unless it is today.
QString timeText(const QDateTime& time) {
    const QLocale locale(currentMessages().localeName());
    const bool has24Hours = !QLocale::system().timeFormat(QLocale::ShortFormat).contains(u'a', Qt::CaseInsensitive);
    const QString clock =
        has24Hours ? time.toString(QStringLiteral("HH:mm")) : locale.toString(time.time(), QLocale::ShortFormat);
    if (time.date() == QDate::currentDate()) return clock;
    return locale.toString(time.date(), QLocale::ShortFormat) + u' ' + clock;
}

/// Shows a dialog and waits for its end. False when it was cancelled, or went away with its window.
Task<bool> accepted(QDialog* dialog) {
    const auto answer = std::make_shared<QPromise<bool>>();
    answer->start();
    const QFuture<bool> future = answer->future();
    const auto end = [answer](bool isAccepted) {
        if (answer->future().isFinished()) return;
        answer->addResult(isAccepted);
        answer->finish();
    };
    QObject::connect(dialog, &QDialog::finished, dialog, [end](int result) { end(result == QDialog::Accepted); });
    QObject::connect(dialog, &QObject::destroyed, qApp, [end] { end(false); });
    dialog->open();
    co_return co_await future;
}

/// Deletes a dialog that its window may have deleted before.
struct DialogOwner {
    explicit DialogOwner(QDialog* dialog) : dialog(dialog) {}
    ~DialogOwner() {
        if (dialog) dialog->deleteLater();
    }
    QPointer<QDialog> dialog;
};

/// The toolkit's own dialog, so that it has the looks and the language of the app.
QFileDialog* makeFileDialog(const QString& title, const QString& folder, const QStringList& extensions) {
    auto* dialog = new QFileDialog(owner(), title, folder);
    dialog->setOption(QFileDialog::DontUseNativeDialog);
    QStringList patterns;
    for (const QString& extension : extensions) patterns += QStringLiteral("*.") + extension;
    dialog->setNameFilter(patterns.join(u' '));
    return dialog;
}

/// Files that are there; none when it was cancelled.
Task<QStringList> pickFiles(QFileDialog::FileMode mode, QStringList extensions) {
    QFileDialog* dialog = makeFileDialog(currentMessages().open(), QString(), extensions);
    const DialogOwner deletes(dialog);
    dialog->setFileMode(mode);
    const bool isAccepted = co_await accepted(dialog);
    if (!isAccepted) co_return QStringList();
    co_return dialog->selectedFiles();
}

/// Asks whether to keep work or to give it up; gives the number of the answer, and `closed` for none. The answers are
/// to keep it, to give it up, and perhaps to cancel; the second stands apart from the others.
Task<int> ask(QString title, QString text, QStringList answers, int closed) {
    auto* dialog = new QDialog(owner(), Qt::Dialog | Qt::WindowTitleHint | Qt::WindowCloseButtonHint);
    const DialogOwner deletes(dialog);
    dialog->setWindowTitle(title);
    dialog->setFixedWidth(360);
    auto* label = new QLabel(text, dialog);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    const auto chosen = std::make_shared<int>(closed);
    std::vector<QPushButton*> buttons;
    for (int i = 0; i < answers.size(); ++i) {
        buttons.push_back(new QPushButton(answers[i], dialog));
        QObject::connect(buttons.back(), &QPushButton::clicked, dialog, [dialog, chosen, i] {
            *chosen = i;
            dialog->accept();
        });
    }
    buttons[0]->setDefault(true);
    buttons[0]->setFocus();

    auto* row = new QHBoxLayout;
    row->setSpacing(kButtonGap);
    row->addWidget(buttons[1]);
    row->addStretch();
    for (std::size_t i = 2; i < buttons.size(); ++i) row->addWidget(buttons[i]);
    row->addWidget(buttons[0]);
    auto* rows = new QVBoxLayout(dialog);
    rows->setContentsMargins(kDialogMargin, kDialogMargin, kDialogMargin, kDialogMargin);
    rows->setSpacing(kDialogMargin);
    rows->addWidget(label);
    rows->addLayout(row);

    co_await accepted(dialog);
    co_return *chosen;
}

}  // namespace

/// Shows the dialog again with the whole name when the user left the extension out and the file exists: it then asks
/// whether to replace it.
Task<QString> FileDialogs::pickSaveFile(SaveFileSuggestion suggestion) {
    const QString ending = u'.' + suggestion.extension;
    for (;;) {
        const QStringList extensions{suggestion.extension};
        QFileDialog* dialog = makeFileDialog(suggestion.title, suggestion.folder, extensions);
        const DialogOwner deletes(dialog);
        dialog->setAcceptMode(QFileDialog::AcceptSave);
        dialog->setFileMode(QFileDialog::AnyFile);
        dialog->setDefaultSuffix(suggestion.extension);
        dialog->selectFile(suggestion.name);
        const bool isAccepted = co_await accepted(dialog);
        if (!isAccepted || dialog->selectedFiles().isEmpty()) co_return QString();
        QString path = dialog->selectedFiles().constFirst();
        if (path.endsWith(ending, Qt::CaseInsensitive)) co_return path;
        path += ending;
        const QFileInfo file(path);
        if (!file.exists()) co_return path;
        suggestion.folder = file.absolutePath();
        suggestion.name = file.fileName();
    }
}

Task<QStringList> FileDialogs::pickProjects() {
    const QStringList extensions{QStringLiteral("qilproject"), QStringLiteral("vntr")};
    return pickFiles(QFileDialog::ExistingFiles, extensions);
}

Task<QString> FileDialogs::pickArtwork() {
    const QStringList extensions{QStringLiteral("psd"), QStringLiteral("psb")};
    const QStringList files = co_await pickFiles(QFileDialog::ExistingFile, extensions);
    co_return files.value(0);
}

Task<std::optional<BundleSaveOptions>> FileDialogs::askSaveOptions() {
    const AppLocalizations messages = currentMessages();
    auto* dialog = new QDialog(owner());
    const DialogOwner deletes(dialog);
    dialog->setWindowTitle(messages.saveProject());
    dialog->setFixedWidth(340);
    auto* textures = new QCheckBox(messages.includeTextures(), dialog);
    auto* hint = new QLabel(messages.offMuchSmallerFileRigOnlyNo(), dialog);
    hint->setWordWrap(true);
    auto* mocap = new QCheckBox(messages.includeMocapCalibrationData(), dialog);
    textures->setChecked(true);
    mocap->setChecked(true);
    auto* buttons = new QDialogButtonBox(dialog);
    buttons->addButton(messages.cancel(), QDialogButtonBox::RejectRole);
    buttons->addButton(messages.save(), QDialogButtonBox::AcceptRole)->setDefault(true);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    auto* rows = new QVBoxLayout(dialog);
    for (QWidget* row : std::initializer_list<QWidget*>{textures, hint, mocap, buttons}) rows->addWidget(row);

    const bool isAccepted = co_await accepted(dialog);
    if (!isAccepted) co_return std::nullopt;
    const BundleSaveOptions options{.includeTextures = textures->isChecked(), .includeMocap = mocap->isChecked()};
    co_return options;
}

Task<UnsavedAnswer> FileDialogs::askUnsaved(QString name) {
    const AppLocalizations messages = currentMessages();
    const QString title = messages.saveProject();
    const QString text = messages.saveChangesToName(name);
    const QStringList answers{messages.save(), messages.discard(), messages.cancel()};
    const int answer = co_await ask(title, text, answers, int(UnsavedAnswer::cancel));
    co_return UnsavedAnswer(answer);
}

Task<RecoveryAnswer> FileDialogs::promptRecovery(QString name, RecoveryCandidate candidate) {
    const AppLocalizations messages = currentMessages();
    const QString title = messages.recoverUnsavedWork();
    const QString time = timeText(candidate.modified);
    QString text = messages.nameHasUnsavedChangesFromTimeRestore(name, time);
    if (candidate.isStale) text = messages.unsavedChangesToNameFromTimeWere(name, time);
    const QStringList answers{messages.restore(), messages.discard()};
    const int answer = co_await ask(title, text, answers, int(RecoveryAnswer::later));
    co_return RecoveryAnswer(answer);
}

}  // namespace quillo
