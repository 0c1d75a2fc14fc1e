#pragma once

#include <QByteArray>
#include <QStringList>

namespace quillo {

/// The user's binding file with the entries that the default file has and the user's lacks, unless
/// their keys are taken. The user's own lines stay as they are; an entry that can't be added so is
/// left out.
QByteArray mergeNewDefaults(const QByteArray& userText, const QByteArray& defaultText);

/// The file with another chord for the entry at `path`; nothing else in it changes. `key` is a label
/// of key_names.h. Throws YamlError when there is no such binding.
QByteArray rewriteBinding(const QByteArray& text, const QStringList& path, const QString& key,
                          const QStringList& modifiers);

}  // namespace quillo
