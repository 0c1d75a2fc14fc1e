/*
 * Finds the updater one folder above the program's own and hands a package over to it. What
 * findInstaller returns goes into startInstaller; without an Update.exe there is none.
 */
#include "platform/process/installer.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QSysInfo>

namespace quillo::platform {

std::optional<Installer> findInstaller() {
    QDir folder(QCoreApplication::applicationDirPath());
    if (!folder.cdUp()) return std::nullopt;
    const QString program = folder.filePath(QStringLiteral("Update.exe"));
    if (!QFileInfo(program).isFile()) return std::nullopt;
    return Installer{program, folder.filePath(QStringLiteral("packages"))};
}

bool startInstaller(const Installer& installer, const QString& package) {
    // Detached, since the updater has to outlive this program. True only says that it started, not
    // that the package was installed.
    return QProcess::startDetached(installer.program, {QStringLiteral("apply"), QStringLiteral("--wait"), QStringLiteral("--restart"),
                                                       QStringLiteral("--package"), QDir::toNativeSeparators(package)});
}

// Releases are published for one system, whatever this copy runs on.
QString releasePlatform() {
    // Whatever isn't arm64 counts as x64.
    const bool isArm = QSysInfo::currentCpuArchitecture().contains(QLatin1String("arm64"));
    return isArm ? QStringLiteral("windows-arm64") : QStringLiteral("windows-x64");
}

}  // namespace quillo::platform
