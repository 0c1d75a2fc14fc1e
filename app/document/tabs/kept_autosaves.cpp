/*
 * Keeps undecided autosaves under numbered names next to the original, used as a stack: setting
 * aside adds the next number, bringing back takes the highest.
 */
#include "app/document/tabs/kept_autosaves.h"

#include <QFile>

#include "app/base/log.h"
#include "app/document/project/file_names.h"

namespace quillo {

namespace {

/// The first is number 1.
QString keptPath(const QString& autosave, int number) { return autosave + u'.' + QString::number(number); }

// Counts up to the first gap: with .1 and .2 there it gives 2, so the next becomes .3.
int countKept(const QString& autosave) {
    int count = 0;
    while (QFile::exists(keptPath(autosave, count + 1))) ++count;
    return count;
}

// QFile::rename doesn't overwrite an existing target; a failure is only logged and the file stays.
void rename(const QString& from, const QString& to) {
    QFile file(from);
    if (!file.rename(to)) logLine("Autosave", QStringLiteral("%1 stays: %2").arg(from, file.errorString()));
}

}  // namespace

void setAsideAutosave(const QString& projectPath) {
    const QString autosave = autosavePathOf(projectPath);
    rename(autosave, keptPath(autosave, countKept(autosave) + 1));
}

void bringBackAutosave(const QString& projectPath) {
    const QString autosave = autosavePathOf(projectPath);
    const int count = countKept(autosave);
    if (count > 0 && !QFile::exists(autosave)) rename(keptPath(autosave, count), autosave);
}

}  // namespace quillo
