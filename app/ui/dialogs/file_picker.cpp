#include "app/ui/dialogs/file_picker.h"

#include <memory>

#include <QApplication>
#include <QCoroFuture>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QPointer>
#include <QPromise>
#include <QScopedValueRollback>
#include <QSettings>
#include <QSplitter>
#include <QTemporaryDir>
#include <QTimer>
#include <QTreeView>
#include <QUrl>

#include "app/base/slow_drives.h"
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

/// Where the artist was last. The toolkit looks at that folder before it shows any other, so it remembers another one
/// meanwhile.
class LastFolder {
public:
    static QString take() {
        QString folder = QUrl(settings().value(kKey).toString()).toLocalFile();
        keep(QDir::homePath());
        return folder;
    }
    static void keep(const QString& folder) { settings().setValue(kKey, QUrl::fromLocalFile(folder).toString()); }

private:
    static QSettings settings() { return QSettings(QSettings::UserScope, QStringLiteral("QtProject")); }
    inline static const QString kKey = QStringLiteral("FileDialog/lastVisited");
};

/// Where a dialog begins: at home when that drive doesn't answer.
Task<QString> beginningAt(QString folder) {
    const QString last = LastFolder::take();
    if (folder.isEmpty()) folder = last;
    const bool isThere = !folder.isEmpty() && co_await isAnswering(folder);
    if (!isThere) folder = QDir::homePath();
    co_return QString(folder);
}

/// Tells of a missing file in an event loop inside accept(), so it must not end meanwhile, nor begin again once it is done.
class FileDialog final : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

    void accept() override {
        if (isAccepting_ || !isVisible()) return;
        const QScopedValueRollback accepting(isAccepting_, true);
        // The list of names that match: while it is open, the window that is next in use would get no focus.
        if (QWidget* const names = QApplication::activePopupWidget()) names->close();
        QFileDialog::accept();
    }
    void end() {
        if (isAccepting_) QTimer::singleShot(100, this, [this] { end(); });
        else deleteLater();
    }

private:
    bool isAccepting_ = false;
};

/// The toolkit's own dialog, so that it has the looks and the language of the app.
FileDialog* makeFileDialog(QString title, const QString& folder, const QStringList& extensions) {
    if (title.endsWith(u'…')) title.chop(1);
    auto* dialog = new FileDialog(windowInUse(), title, folder);
    // Which may be another window than the one that has the keys.
    QObject::connect(dialog, &QDialog::finished, dialog, [active = QPointer(QApplication::activeWindow())] {
        if (active) active->activateWindow();
    });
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

/// A dialog waits at its end for the thread that looks at every file it might show, also on drives that are gone. So that
/// thread gets one folder more, and the dialog ends when it comes back from there.
void endWhenIdle(FileDialog* dialog) {
    dialog->setParent(nullptr, dialog->windowFlags());  // else it ends with its window
    dialog->setDirectory(QDir::homePath());
    auto* const files = dialog->findChild<QFileSystemModel*>();
    const auto last = std::make_shared<QTemporaryDir>();
    QObject::connect(files, &QFileSystemModel::directoryLoaded, dialog, [dialog, last](const QString& folder) {
        if (folder == last->path()) dialog->end();
    });
    files->fetchMore(files->index(last->path()));
}

/// What was chosen; nothing when it was cancelled, or went away with its window.
Task<QStringList> chosenFiles(FileDialog* dialog) {
    const auto answer = std::make_shared<QPromise<QStringList>>();
    answer->start();
    const QFuture<QStringList> future = answer->future();
    const auto end = [answer](const QStringList& files) {
        if (answer->future().isFinished()) return;
        answer->addResult(files);
        answer->finish();
    };
    const auto folder = std::make_shared<QString>(dialog->directory().path());
    QObject::connect(dialog, &QDialog::finished, dialog, [end, dialog, folder](int result) {
        end(result == QDialog::Accepted ? dialog->selectedFiles() : QStringList());
        *folder = dialog->directory().path();
        LastFolder::keep(*folder);
        endWhenIdle(dialog);
    });
    QObject::connect(dialog, &QObject::destroyed, qApp, [end, folder] {
        LastFolder::keep(*folder);
        end(QStringList());
    });
    dialog->open();
    co_return co_await future;
}

}  // namespace

Task<QStringList> pickFiles(QStringList extensions, QString title) {
    const QString folder = co_await beginningAt(QString());
    FileDialog* dialog = makeFileDialog(title, folder, extensions);
    dialog->setFileMode(QFileDialog::ExistingFiles);
    co_return co_await chosenFiles(dialog);
}

Task<QString> pickFile(QStringList extensions, QString title) {
    const QString folder = co_await beginningAt(QString());
    FileDialog* dialog = makeFileDialog(title, folder, extensions);
    dialog->setFileMode(QFileDialog::ExistingFile);
    const QStringList files = co_await chosenFiles(dialog);
    co_return files.value(0);
}

Task<QString> pickFolder(QString title) {
    const QString folder = co_await beginningAt(QString());
    FileDialog* dialog = makeFileDialog(title, folder, {});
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
        const QString beginning = co_await beginningAt(folder);
        FileDialog* dialog = makeFileDialog(title, beginning, extensions);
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
