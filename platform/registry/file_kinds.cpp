/*
 * Carries file associations from the registry over to the desktop's MIME database.
 * notifyAssociationsChanged gathers the kinds with readFileKinds and has writePackage write them
 * as one XML package, or removes that package when there are none. Then it runs
 * update-mime-database, because the desktop reads the database that this tool builds from the
 * packages. The package is written anew as a whole, so a kind that left the registry is gone from
 * it as well.
 */
#include "platform/registry/file_kinds.h"

#include <map>
#include <stdexcept>

#include <QDir>
#include <QProcess>
#include <QSaveFile>
#include <QStandardPaths>
#include <QXmlStreamWriter>

#include "platform/registry/user_registry.h"

namespace quillo::platform {

namespace {

// The caller is blocked for up to this long.
constexpr int kUpdateTimeoutMs = 10000;

struct FileKind {
    QString name;
    QStringList extensions;
};

// By MIME type: "Quillo.Project" is application/x-quillo-project.
std::map<QString, FileKind> readFileKinds(const UserRegistry& registry) {
    const QString classes = QStringLiteral("Software\\Classes");
    std::map<QString, FileKind> kinds;
    for (const QString& key : registry.childKeys(classes)) {
        // Extensions are the keys with a leading dot; the default value of such a key names the
        // key of its kind.
        if (!key.startsWith(QLatin1Char('.'))) continue;
        const auto kind = registry.readRegistryString(classes + QLatin1Char('\\') + key);
        if (!kind || kind->isEmpty()) continue;
        const QString kindKey = classes + QLatin1Char('\\') + *kind;
        // FriendlyTypeName goes before the key's default value. An extension whose kind has
        // neither is left out.
        auto name = registry.readRegistryString(kindKey, QStringLiteral("FriendlyTypeName"));
        if (!name) name = registry.readRegistryString(kindKey);
        if (!name) continue;
        // Extensions of one kind share an entry: two that both point to Test.Sketch become two
        // globs of application/x-test-sketch.
        FileKind& entry = kinds[QStringLiteral("application/x-") + QString(*kind).replace('.', '-').toLower()];
        entry.name = *name;
        entry.extensions += key;
    }
    return kinds;
}

void writePackage(const QString& path, const std::map<QString, FileKind>& kinds) {
    QSaveFile file(path);
    if (file.open(QIODevice::WriteOnly)) {
        QXmlStreamWriter xml(&file);
        xml.setAutoFormatting(true);
        xml.writeStartDocument();
        xml.writeStartElement(QStringLiteral("mime-info"));
        xml.writeDefaultNamespace(QStringLiteral("http://www.freedesktop.org/standards/shared-mime-info"));
        for (const auto& [type, kind] : kinds) {
            xml.writeStartElement(QStringLiteral("mime-type"));
            xml.writeAttribute(QStringLiteral("type"), type);
            xml.writeTextElement(QStringLiteral("comment"), kind.name);
            for (const QString& extension : kind.extensions) {
                xml.writeEmptyElement(QStringLiteral("glob"));
                xml.writeAttribute(QStringLiteral("pattern"), QLatin1Char('*') + extension);
            }
            xml.writeEndElement();
        }
        // Also closes the mime-info element, which is still open here.
        xml.writeEndDocument();
        // The file only takes its place at commit, so after an earlier failure the old package is
        // still there.
        if (!xml.hasError() && file.flush() && file.commit()) return;
    }
    throw std::runtime_error(QStringLiteral("%1: %2").arg(path, file.errorString()).toStdString());
}

}  // namespace

void notifyAssociationsChanged(const UserRegistry& registry) {
    const QString database = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QStringLiteral("/mime");
    const QString package = database + QStringLiteral("/packages/quillo-studio.xml");
    const auto kinds = readFileKinds(registry);
    if (kinds.empty()) {
        // Without kinds and without a package there is nothing to undo, so the tool isn't started.
        // After a removal it does run, to make the database forget the old kinds.
        if (!QFile::exists(package)) return;
        QFile::remove(package);
    } else {
        QDir().mkpath(database + QStringLiteral("/packages"));
        writePackage(package, kinds);
    }

    QProcess update;
    update.setStandardOutputFile(QProcess::nullDevice());
    update.start(QStringLiteral("update-mime-database"), {database});
    // Also false when the tool could not be started, for instance because it isn't installed.
    if (!update.waitForFinished(kUpdateTimeoutMs)) {
        throw std::runtime_error("update-mime-database: " + update.errorString().toStdString());
    }
    if (update.exitCode() != 0) {
        throw std::runtime_error("update-mime-database: " + update.readAllStandardError().trimmed().toStdString());
    }
}

}  // namespace quillo::platform
