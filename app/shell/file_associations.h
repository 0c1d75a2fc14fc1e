#pragma once

#include <functional>
#include <vector>

#include <QString>
#include <QStringList>

#include "platform/registry/user_registry.h"

namespace quillo {

/// One kind of the studio's files, as the desktop shows it.
struct FileTypeEntry {
    QString progId;
    QStringList extensions;  // without the dot
    std::function<QString()> friendlyName;  // in the language of the moment
};

const std::vector<FileTypeEntry>& fileAssociationTable();

/// Registers the studio's file kinds for the current user, so that a file manager names them.
class FileAssociationRegistrar {
public:
    /// `notify` tells the desktop that the registry changed.
    using Notify = std::function<void(const platform::UserRegistry&)>;

    /// Works on the registry in the app's data folder and tells the desktop.
    FileAssociationRegistrar();
    FileAssociationRegistrar(platform::UserRegistry registry, Notify notify);

    /// True when anything changed. Takes over extensions that another program had claimed.
    bool registerFileAssociations();
    /// Leaves alone the extensions that now belong to another program.
    void unregisterFileAssociations();

private:
    bool writeIfDifferent(const QString& key, const QString& name, const QString& text);

    platform::UserRegistry registry_;
    Notify notify_;
};

/// Both log a failure as "file types: <text>" and never throw.
void registerFileAssociationsAtStart();
void runInstallerUninstallHook();

}  // namespace quillo
