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

QWidget* owner() {
    if (QWidget* active = QApplication::activeWindow()) return active;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() == Qt::Window) return window;
    return nullptr;
}

/// As the app's language writes it, with the 24-hour clock where the system has it.
QString timeOfDay(QTime time) {
    if (!QLocale::system().timeFormat(QLocale::ShortFormat).contains(u'a', Qt::CaseInsensitive))
        return time.toString(QStringLiteral("HH:mm"));
    return QLocale(currentMessages().localeName()).toString(time, QLocale::ShortFormat);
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

/// Asks with a few answers; gives the number of the one chosen, and `closed` for none.
Task<int> ask(QString title, QString text, QStringList answers, int closed) {
    auto* dialog = new QDialog(owner());
    const DialogOwner deletes(dialog);
    dialog->setWindowTitle(title);
    dialog->setFixedWidth(360);
    auto* rows = new QVBoxLayout(dialog);
    auto* label = new QLabel(text, dialog);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    rows->addWidget(label);
    const auto chosen = std::make_shared<int>(closed);
    auto* buttons = new QHBoxLayout;
    rows->addLayout(buttons);
    buttons->addStretch();
    for (int i = 0; i < answers.size(); ++i) {
        auto* button = new QPushButton(answers[i], dialog);
        button->setDefault(i == 0);
        buttons->addWidget(button);
        QObject::connect(button, &QPushButton::clicked, dialog, [dialog, chosen, i] {
            *chosen = i;
            dialog->accept();
        });
    }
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
    QFileDialog* dialog = makeFileDialog(QString(), QString(), extensions);
    const DialogOwner deletes(dialog);
    dialog->setFileMode(QFileDialog::ExistingFiles);
    const bool isAccepted = co_await accepted(dialog);
    if (!isAccepted) co_return QStringList();
    co_return dialog->selectedFiles();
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
    const int answer = co_await ask(title, text, answers, 2);
    co_return UnsavedAnswer(answer);
}

Task<RecoveryAnswer> FileDialogs::promptRecovery(QString name, RecoveryCandidate candidate) {
    const AppLocalizations messages = currentMessages();
    const QString title = messages.recoverUnsavedWork();
    const QString time = timeOfDay(candidate.modified.time());
    QString text = messages.nameHasUnsavedChangesFromTimeRestore(name, time);
    if (candidate.isStale) text = messages.unsavedChangesToNameFromTimeWere(name, time);
    const QStringList answers{messages.restore(), messages.discard()};
    const int answer = co_await ask(title, text, answers, 2);
    co_return RecoveryAnswer(answer);
}

}  // namespace quillo
