#pragma once

#include <optional>

#include <QString>

namespace quillo::platform {

/// The program that installed this one and can replace it by a newer release. Copies that were unpacked by hand, or built
/// here, have none.
struct Installer {
    QString program{};
    QString packages{};  // the folder in which it keeps the packages of installed releases
};
std::optional<Installer> findInstaller();

/// Lets it wait for the end of this program, install the package and start the new release. False when it did not start.
bool startInstaller(const Installer& installer, const QString& package);

/// Under which name releases for this machine are published.
QString releasePlatform();

}  // namespace quillo::platform
