/*
 * Keeps a registry of texts in one JSON file. The tree is stored flat: a whole path such as
 * A\below is one member of the root object, so a parent needs no entry of its own. A change reads
 * the whole file, alters the object in memory and writes all of it back.
 */
#include "platform/registry/user_registry.h"

#include <algorithm>
#include <stdexcept>

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSaveFile>

namespace quillo::platform {

namespace {

// One object whose members are the keys, each an object of values.
QJsonObject readKeys(const QString& path) {
    // A missing file and damaged JSON both give an empty object, so reading finds nothing and the
    // next write starts anew.
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {};
    return QJsonDocument::fromJson(file.readAll()).object();
}

void writeKeys(const QString& path, const QJsonObject& keys) {
    QDir().mkpath(QFileInfo(path).path());
    const QByteArray text = QJsonDocument(keys).toJson();
    QSaveFile file(path);
    // Unbuffered, so that a full disk already shows in write. Until commit the old file stays as
    // it was.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) || file.write(text) != text.size() || !file.commit()) {
        throw std::runtime_error(QStringLiteral("%1: %2").arg(path, file.errorString()).toStdString());
    }
}

}  // namespace

std::optional<QString> UserRegistry::readRegistryString(const QString& key, const QString& name) const {
    // A missing key gives an empty object and a missing name an undefined value, so one check at
    // the end is enough.
    const QJsonValue value = readKeys(file_).value(key).toObject().value(name);
    if (!value.isString()) return std::nullopt;
    return value.toString();
}

void UserRegistry::writeRegistryString(const QString& key, const QString& name, const QString& text) {
    QJsonObject keys = readKeys(file_);
    QJsonObject values = keys.value(key).toObject();
    values.insert(name, text);
    keys.insert(key, values);
    writeKeys(file_, keys);
}

void UserRegistry::deleteRegistryTree(const QString& key) {
    QJsonObject keys = readKeys(file_);
    // With the backslash, deleting A takes A\below along but spares AB.
    const QString below = key + QLatin1Char('\\');
    bool changed = false;
    // keys() returns a list of its own, so members can be removed during the loop.
    for (const QString& present : keys.keys()) {
        if (present != key && !present.startsWith(below)) continue;
        keys.remove(present);
        changed = true;
    }
    if (changed) writeKeys(file_, keys);
}

std::vector<QString> UserRegistry::childKeys(const QString& key) const {
    const QString below = key + QLatin1Char('\\');
    std::vector<QString> names;
    for (const QString& present : readKeys(file_).keys()) {
        if (!present.startsWith(below)) continue;
        // Below A, the key A\b\c gives b, even if A\b has no entry. If it has one, b comes up
        // twice, hence the search.
        const QString name = present.mid(below.size()).section(QLatin1Char('\\'), 0, 0);
        if (std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
    }
    return names;
}

}  // namespace quillo::platform
