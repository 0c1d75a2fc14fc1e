/*
 * Lets the artist pick mocap files, reads them into the session or saves a set from it, and turns
 * the outcome into text to show. Importing and loading share importPicked, where a flag decides
 * whether whole sets are opened or just mentioned. A picker suspends the coroutine, so a guard on
 * the document's MocapLibrary is taken beforehand and asked afterwards, before session is used
 * again. Errors thrown while reading or writing become part of the returned text.
 */
#include "app/tracker/panels/files/mocap_file_actions.h"

#include <QFileInfo>

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/edits/mocap_files.h"
#include "app/tracker/library/mocap_library.h"
#include "app/ui/dialogs/file_picker.h"

namespace quillo {

namespace {

const QString kSetExtension = QStringLiteral("qilmocap");

// Gives one line per kind of news and leaves out kinds with nothing to tell. Two takes and one
// snapshot share a line, joined by a comma, while sets still in the list get a line each that
// names the menu place where they can be loaded.
QString textOf(const ImportedMocap& imported) {
    const TrackerMessages say = trackerMessages();
    QStringList added, told;
    if (imported.takes > 0) added += say.countClips(qint64(imported.takes));
    if (imported.snapshots > 0) added += say.countSnapshots(qint64(imported.snapshots));
    if (!added.isEmpty()) told += say.addedWhat(added.join(QStringLiteral(", ")));
    const QString place = say.mocap() + QStringLiteral(" › ") + stageMessages().media();
    for (const QString& set : imported.sets)
        told += say.nameIsAMocapSet(QFileInfo(set).fileName(), place, say.loadMocap());
    if (!imported.others.isEmpty()) told += say.noMocapInNames(imported.others.join(QStringLiteral(", ")));
    return told.join(u'\n');
}

/// Adds a whole set.
Task<QString> openSet(EditorContext& session, QString path) {
    const QString name = QFileInfo(path).fileName();
    QString failure;
    try {
        // There are three outcomes: no value means that the file holds no mocap, an empty list
        // means that the set was loaded whole, and a filled list names what could not be read.
        const std::optional<QStringList> unread = co_await openMocapSet(session, path);
        if (!unread) co_return trackerMessages().noMocapInNames(name);
        if (unread->isEmpty()) co_return trackerMessages().mocapLoadedNameFiles(name, 1);
        co_return trackerMessages().couldNotReadNames(unread->join(QStringLiteral(", ")));
    } catch (...) {
        failure = currentErrorText();
    }
    co_return commonMessages().couldNotLoadNameError(name, failure);
}

// The title is taken by value because the coroutine goes on after its caller's temporary is gone.
Task<QString> importPicked(EditorContext& session, QString title, bool takesSets) {
    const WeakGuard alive = session.document.part<MocapLibrary>().watch();
    const QStringList kinds{QStringLiteral("json"), QStringLiteral("vclip"), kSetExtension};
    const QStringList paths = co_await pickFiles(kinds, title);
    if (!alive || paths.isEmpty()) co_return QString();
    const QString name = QFileInfo(paths.front()).fileName();
    QString failure;
    try {
        ImportedMocap imported = co_await importMocapFiles(session, paths);
        // Moving the sets out before textOf runs keeps it from telling the artist to load what is
        // about to be opened here.
        const QStringList sets = takesSets ? std::exchange(imported.sets, {}) : QStringList();
        QStringList told(textOf(imported));
        for (const QString& set : sets) {
            // Opening a set suspends too, so the document may have closed since the previous one.
            if (!alive) co_return QString();
            told += co_await openSet(session, set);
        }
        // If just sets were picked, textOf gave an empty text, which would put a blank line on
        // top.
        told.removeAll(QString());
        co_return told.join(u'\n');
    } catch (...) {
        failure = currentErrorText();
    }
    co_return commonMessages().couldNotLoadNameError(name, failure);
}

}  // namespace

Task<QString> importMocap(EditorContext& session) { return importPicked(session, trackerMessages().addMocap(), false); }

Task<QString> loadMocap(EditorContext& session) { return importPicked(session, trackerMessages().loadMocap(), true); }

Task<QString> loadMocapSet(EditorContext& session) {
    const WeakGuard alive = session.document.part<MocapLibrary>().watch();
    const QStringList kinds{kSetExtension};
    const QString path = co_await pickFile(kinds, trackerMessages().loadMocap());
    if (!alive || path.isEmpty()) co_return QString();
    co_return co_await openSet(session, path);
}

Task<QString> exportMocapSet(EditorContext& session) {
    const WeakGuard alive = session.document.part<MocapLibrary>().watch();
    const QString title = trackerMessages().exportMocapTitle();
    const QString suggestion = QStringLiteral("mocap.") + kSetExtension;
    const QString path = co_await pickFileToSave(title, QString(), suggestion, kSetExtension);
    if (!alive || path.isEmpty()) co_return QString();
    QString failure;
    try {
        co_await saveMocapSet(session, path);
        // A successful export has nothing to tell; an empty text stands for that as well as for
        // cancelling.
        co_return QString();
    } catch (...) {
        failure = currentErrorText();
    }
    co_return commonMessages().couldNotSaveError(failure);
}

}  // namespace quillo
