#pragma once

#include <functional>
#include <stdexcept>

#include <QUrl>

#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/updates/release_signature.h"
#include "platform/http/http_client.h"
#include "platform/process/installer.h"

namespace quillo {

/// Why an update was not installed, in the user's words.
class UpdateError : public std::runtime_error {
public:
    explicit UpdateError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// One file of a release.
struct UpdateArtifact {
    QString url{};
    QString filename{};
    QString sha256{};
    qint64 sizeBytes = 0;
};

/// What changed since an older release.
struct DeltaUpdate {
    UpdateArtifact artifact{};
    QString baseVersion{};
};

/// Negative, 0 or positive as `a` is older than `b`, equal to it or newer. A release is newer than its pre-releases.
int compareVersions(const QString& a, const QString& b);

struct UpdateCheckResult {
    bool ok = false;
    QString currentVersion{};
    std::optional<QString> latestVersion{};
    std::optional<QString> setupUrl{};
    std::optional<QString> setupSha256{};
    std::optional<QString> notesUrl{};
    std::optional<UpdateArtifact> package{};
    std::optional<DeltaUpdate> delta{};
    QString minimumVersion{};  // the oldest that a package can replace; empty for any
    std::optional<QString> error{};

    bool updateAvailable() const { return ok && latestVersion && compareVersions(*latestVersion, currentVersion) > 0; }
    bool canInstallInPlace() const {
        return updateAvailable() && package &&
               (minimumVersion.isEmpty() || compareVersions(currentVersion, minimumVersion) >= 0);
    }
};

/// Finds newer releases, brings them to this machine and hands them to the installer.
class UpdateService {
public:
    struct Inputs {
        QUrl host{};
        SigningKeys keys{};
        QString version{};
        QString product{};
        QString platform{};
        std::optional<platform::Installer> installer{};
        QString downloadFolder{};  // made when missing, for this user alone
    };
    /// How the studio ends: `mayEnd` asks what to do with unsaved work, `end` closes the window.
    struct Ending {
        std::function<Task<bool>()> mayEnd{};
        std::function<Task<>()> end{};
    };
    explicit UpdateService(Inputs inputs) : with_(std::move(inputs)) {}

    void setEnding(Ending ending) { ending_ = std::move(ending); }
    const QUrl& host() const { return with_.host; }
    bool hasInstaller() const { return with_.installer.has_value(); }

    /// Never fails; the result tells what went wrong.
    Task<UpdateCheckResult> checkForUpdate();

    using Progress = std::function<void(qint64 received, qint64 total)>;
    /// Prepares the package and applies it. Whoever asks again meanwhile joins what is under way. Throws UpdateError.
    Task<bool> install(UpdateCheckResult result, Progress progress);
    /// The whole package as a checked file, put together from the installed one where that is quicker. Throws
    /// UpdateError.
    Task<QString> preparePackage(UpdateCheckResult result, Progress progress);
    /// Ends the studio as when quitting, and lets the installer go on. False when the user would rather stay. Throws
    /// UpdateError.
    Task<bool> applyPackage(QString package);

private:
    struct Installation;

    Task<> run(UpdateCheckResult result);
    Task<UpdateCheckResult> readManifest();
    Task<QString> downloadArtifact(UpdateArtifact artifact, Progress progress);
    Task<std::optional<QString>> rebuildPackage(UpdateCheckResult result, Progress progress);
    QString downloadPath(const QString& filename) const;
    std::optional<QString> installedPackageFile(const QString& version) const;
    Task<> copyIntoPackages(QString file) const;

    const Inputs with_;
    Ending ending_;
    std::shared_ptr<Installation> installation_;  // under way
};

/// The address and the keys that this build was given.
QUrl updateHost();
SigningKeys updateKeys();

}  // namespace quillo
