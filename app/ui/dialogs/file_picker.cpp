#include "app/ui/dialogs/file_picker.h"

#include <memory>

#include <QCoroFuture>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QHeaderView>
#include <QPointer>
#include <QPromise>
#include <QSplitter>
#include <QTreeView>

#include "app/l10n/common_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/overlay.h"

namespace quillo {

namespace {

/// The toolkit has no word for a folder in most languages. The dialog asks for it from a thread of its own.
class FileKinds final : public QObject, public QFileIconProvider {
public:
    explicit FileKinds(QObject* parent) : QObject(parent), folder_(settingsMessages().folder()) {}
    QString type(const QFileInfo& file) const override { return file.isDir() ? folder_ : QFileIconProvider::type(file); }

private:
    const QString folder_;
};

/// The toolkit's own dialog, so that it has the looks and the language of the app.
QFileDialog* makeFileDialog(QString title, const QString& folder, const QStringList& extensions) {
    if (title.endsWith(u'…')) title.chop(1);
    auto* dialog = new QFileDialog(windowInUse(), title, folder);
    dialog->setOption(QFileDialog::DontUseNativeDialog);
    dialog->setIconProvider(new FileKinds(dialog));
    QStringList patterns;
    for (const QString& extension : extensions) patterns += QStringLiteral("*.") + extension;
    dialog->setNameFilter(patterns.join(u' '));
    dialog->resize(860, 520);
    if (auto* parts = dialog->findChild<QSplitter*>()) parts->setSizes({140, 700});
    for (auto* files : dialog->findChildren<QTreeView*>()) {
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
    return dialog;
}

/// What was chosen; nothing when it was cancelled, or went away with its window.
Task<QStringList> chosenFiles(QFileDialog* dialog) {
    const auto answer = std::make_shared<QPromise<QStringList>>();
    answer->start();
    const QFuture<QStringList> future = answer->future();
    const auto end = [answer](const QStringList& files) {
        if (answer->future().isFinished()) return;
        answer->addResult(files);
        answer->finish();
    };
    QObject::connect(dialog, &QDialog::finished, dialog, [end, dialog](int result) {
        end(result == QDialog::Accepted ? dialog->selectedFiles() : QStringList());
        dialog->deleteLater();
    });
    QObject::connect(dialog, &QObject::destroyed, qApp, [end] { end(QStringList()); });
    dialog->open();
    co_return co_await future;
}

}  // namespace

Task<QStringList> pickFiles(QStringList extensions, QString title) {
    QFileDialog* dialog = makeFileDialog(title, QString(), extensions);
    dialog->setFileMode(QFileDialog::ExistingFiles);
    co_return co_await chosenFiles(dialog);
}

Task<QString> pickFile(QStringList extensions, QString title) {
    QFileDialog* dialog = makeFileDialog(title, QString(), extensions);
    dialog->setFileMode(QFileDialog::ExistingFile);
    const QStringList files = co_await chosenFiles(dialog);
    co_return files.value(0);
}

Task<QString> pickFolder(QString title) {
    QFileDialog* dialog = makeFileDialog(title, QString(), {});
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    const QStringList folders = co_await chosenFiles(dialog);
    co_return folders.value(0);
}

/// The dialog's own question, whether to replace a file, would run an event loop inside the dialog, which may end
/// meanwhile. Asked here, it also knows the whole name when the user left the extension out.
Task<QString> pickFileToSave(QString title, QString folder, QString name, QString extension) {
    const QString ending = u'.' + extension;
    for (;;) {
        const QStringList extensions{extension};
        QFileDialog* dialog = makeFileDialog(title, folder, extensions);
        dialog->setAcceptMode(QFileDialog::AcceptSave);
        dialog->setFileMode(QFileDialog::AnyFile);
        dialog->setOption(QFileDialog::DontConfirmOverwrite);
        dialog->setDefaultSuffix(extension);
        dialog->selectFile(name);
        const QString heading = dialog->windowTitle();
        const QStringList files = co_await chosenFiles(dialog);
        if (files.isEmpty()) co_return QString();
        QString path = files.constFirst();
        if (!path.endsWith(ending, Qt::CaseInsensitive)) path += ending;
        const QFileInfo file(path);
        if (!file.exists()) co_return path;
        const QString question = QFileDialog::tr("%1 already exists.\nDo you want to replace it?").arg(file.fileName());
        const bool replaces = co_await askWhether(nullptr, heading, question, commonMessages().replace());
        if (replaces) co_return path;
        folder = file.absolutePath();
        name = file.fileName();
    }
}

}  // namespace quillo
