/*
 * Brings typed chords into one form by splitting them at "+", which is why the plus key itself
 * needs a name.
 */
#include "app/settings/keys/hotkey_text.h"

namespace quillo {

QString hotkeyName(const QString& keyLabel) { return keyLabel == u"+" ? QStringLiteral("plus") : keyLabel; }

QStringList parseKeyChord(const QString& text) {
    QStringList names;
    for (const QString& part : text.split(u'+'))
        if (const QString name = part.trimmed().toLower(); !name.isEmpty() && !names.contains(name)) names << name;
    return names;
}

// Parsing the joined text again cleans the names: "Control", "G", "control" gives "control+g".
QString chordTextOf(const QStringList& names) { return parseKeyChord(names.join(u'+')).join(u'+'); }

QString chordDisplayText(const QString& text) { return parseKeyChord(text).join(u'+').toUpper(); }

}  // namespace quillo
