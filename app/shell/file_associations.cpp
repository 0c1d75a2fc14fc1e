/*
 * Writes and removes the registry entries that tie file extensions to the studio's file kinds.
 * Registering and unregistering both walk one table, so a kind taken out of it is no longer
 * cleaned up either. Each write first compares with the stored text, which lets a start with
 * nothing new leave the desktop alone.
 */
#include "app/shell/file_associations.h"

#include "app/base/app_data.h"
#include "app/base/guarded.h"
#include "app/l10n/settings_messages.h"
#include "platform/registry/file_kinds.h"

namespace quillo {

namespace {

QString keyOf(const QString& name) { return QStringLiteral("Software\\Classes\\") + name; }

}  // namespace

const std::vector<FileTypeEntry>& fileAssociationTable() {
    // Built on the first call. The names are functions, so each registration asks for them again
    // and picks up a changed language.
    static const std::vector<FileTypeEntry> table{
        {"Quillo.Project", {"qilproject", "vntr"}, [] { return settingsMessages().quilloProject(); }},
        {"Quillo.Mocap", {"qilmocap", "vclip"}, [] { return settingsMessages().quilloMocap(); }},
        {"Quillo.Runtime", {"qilruntime"}, [] { return settingsMessages().quilloRuntime(); }},
    };
    return table;
}

FileAssociationRegistrar::FileAssociationRegistrar()
    : FileAssociationRegistrar(platform::UserRegistry(appDataFilePath(QStringLiteral("registry.json"))),
                               platform::notifyAssociationsChanged) {}

FileAssociationRegistrar::FileAssociationRegistrar(platform::UserRegistry registry, Notify notify)
    : registry_(std::move(registry)), notify_(std::move(notify)) {}

bool FileAssociationRegistrar::registerFileAssociations() {
    bool changed = false;
    for (const FileTypeEntry& entry : fileAssociationTable()) {
        const QString name = entry.friendlyName();
        // The |= runs every write even after one has changed something; a short-circuiting ||
        // would skip the rest.
        changed |= writeIfDifferent(keyOf(entry.progId), {}, name);
        changed |= writeIfDifferent(keyOf(entry.progId), QStringLiteral("FriendlyTypeName"), name);
        for (const QString& extension : entry.extensions) {
            changed |= writeIfDifferent(keyOf(QLatin1Char('.') + extension), {}, entry.progId);
        }
    }
    if (changed) notify_(registry_);
    return changed;
}

void FileAssociationRegistrar::unregisterFileAssociations() {
    for (const FileTypeEntry& entry : fileAssociationTable()) {
        for (const QString& extension : entry.extensions) {
            const QString key = keyOf(QLatin1Char('.') + extension);
            // The extension's key goes only while it still names this progId: if .vntr now holds
            // Other.Project, it stays, but the Quillo.Project key below is still deleted.
            if (registry_.readRegistryString(key) == entry.progId) registry_.deleteRegistryTree(key);
        }
        registry_.deleteRegistryTree(keyOf(entry.progId));
    }
    notify_(registry_);
}

bool FileAssociationRegistrar::writeIfDifferent(const QString& key, const QString& name, const QString& text) {
    // A missing value reads as no value, which differs from any text, even an empty one, so it
    // gets written.
    if (registry_.readRegistryString(key, name) == text) return false;
    registry_.writeRegistryString(key, name, text);
    return true;
}

void registerFileAssociationsAtStart() {
    runGuarded("file types", [] { FileAssociationRegistrar().registerFileAssociations(); });
}

void runInstallerUninstallHook() {
    runGuarded("file types", [] { FileAssociationRegistrar().unregisterFileAssociations(); });
}

}  // namespace quillo
