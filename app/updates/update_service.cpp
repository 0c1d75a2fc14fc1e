/*
 * Checks the release site for a signed manifest, then downloads, verifies and hands over the
 * package it names. checkForUpdate turns the manifest into a result, which the caller passes back
 * to install. There run first prepares the package, from a delta and the installed package if
 * possible and otherwise by a full download, and then applies it. Callers of install share one
 * Installation, held in installation_ while it is under way. Sizes and hashes come from the signed
 * manifest, and a file gets its final name only after matching them.
 */
#include "app/updates/update_service.h"

#include <array>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QPromise>
#include <QSaveFile>

#include <QCoroFuture>

#include "app/base/background.h"
#include "app/base/capitalise.h"
#include "app/base/guarded.h"
#include "app/base/files.h"
#include "app/l10n/settings_messages.h"
#include "app/updates/zip_delta.h"
#include "platform/secrets/digest.h"

namespace quillo {

namespace {

constexpr std::chrono::seconds kPatience{15};

// Missing and null both give an empty text, which callers test for; a number 2 gives "2".
QString textOf(const Json& object, const char* key) {
    const auto found = object.find(key);
    if (found == object.end() || found->is_null()) return {};
    return QString::fromStdString(found->is_string() ? found->get<std::string>() : found->dump());
}

// A missing filename or hash throws and so fails the whole check. A missing url or size passes
// here and is refused in downloadArtifact: the empty address is no web address, and a size of 0
// matches no package with content.
UpdateArtifact artifactOf(const Json& json) {
    UpdateArtifact artifact{.url = textOf(json, "url"),
                            .filename = json.at("filename").get<QString>(),
                            .sha256 = json.at("sha256").get<QString>()};
    if (const auto size = json.find("size_bytes"); size != json.end() && size->is_number())
        artifact.sizeBytes = size->get<qint64>();
    return artifact;
}

bool isWebAddress(const QUrl& url) {
    return url.isValid() && !url.host().isEmpty() &&
           (url.scheme() == QLatin1String("https") || url.scheme() == QLatin1String("http"));
}

/// Puts the package together at a path. False when it isn't the one with this hash.
bool rebuild(const QString& installed, const QString& delta, const QString& sha256, const QString& path) {
    const QByteArray base = readFile(installed);
    const QByteArray changes = readFile(delta);
    const std::optional<RebuiltPackage> package = applyZipDelta(base, changes);
    // The comparison minds the case, so the caller passes the hash in lower case.
    if (!package || QString::fromLatin1(package->sha256) != sha256) return false;
    // QSaveFile writes to a temporary file and renames it on commit, so a failed write leaves
    // nothing half done under the path.
    QSaveFile file(path);
    bool isWritten = file.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
    for (const QByteArrayView piece : package->pieces)
        isWritten = isWritten && file.write(piece.data(), piece.size()) == piece.size();
    if (!isWritten || !file.commit()) throw FileError(QStringLiteral("write"), path, file.errorString());
    return true;
}

}  // namespace

// ---- Versions ----

int compareVersions(const QString& a, const QString& b) {
    const auto numbersOf = [](const QString& version) {
        const QStringList parts = version.section(QLatin1Char('-'), 0, 0).split(QLatin1Char('.'));
        return std::array<qlonglong, 3>{parts.value(0).toLongLong(), parts.value(1).toLongLong(),
                                        parts.value(2).toLongLong()};
    };
    const auto numbersA = numbersOf(a), numbersB = numbersOf(b);
    if (numbersA != numbersB) return numbersA < numbersB ? -1 : 1;
    const QString tagA = a.section(QLatin1Char('-'), 1), tagB = b.section(QLatin1Char('-'), 1);
    // With equal numbers the version without a tag is the newer: "1.0.4" against "1.0.4-beta"
    // gives 1 - 0 = 1, and two versions without tags give 0.
    if (tagA.isEmpty() || tagB.isEmpty()) return int(tagA.isEmpty()) - int(tagB.isEmpty());
    return tagA.compare(tagB);
}

// ---- Is there a newer one? ----

Task<UpdateCheckResult> UpdateService::checkForUpdate() {
    UpdateCheckResult failed{.currentVersion = with_.version};
    // Without keys no manifest could be verified, so the site isn't even asked.
    if (with_.keys.empty()) {
        failed.error = settingsMessages().thisBuildCannotVerifyUpdatesDownloadThe();
        co_return failed;
    }
    try {
        // Awaited inside the try, since the exceptions of readManifest come out of the co_await
        // and must become a result here.
        co_return co_await readManifest();
    } catch (const UpdateError& error) {
        // An UpdateError already speaks to the user and is shown as it is; anything else is
        // wrapped in a general message below.
        failed.error = QString::fromUtf8(error.what());
    } catch (...) {
        failed.error = settingsMessages().couldNotCheckError(errorText(std::current_exception()));
    }
    co_return failed;
}

Task<UpdateCheckResult> UpdateService::readManifest() {
    platform::HttpClient http;
    platform::HttpRequest request;
    request.url = with_.host.resolved(QUrl(QStringLiteral("/updates/stable.json")));
    request.patience = kPatience;
    const std::unique_ptr<platform::HttpAnswer> answer = co_await http.send(request);
    if (answer->status() != 200) throw UpdateError(settingsMessages().theReleaseSiteAnsweredStatus(answer->status()));
    const QByteArray body = co_await answer->readAll();
    const Json envelope = parseJson(body);
    if (!envelope.is_object()) throw std::runtime_error("the answer is no object");
    // No field of the manifest is read before this has succeeded.
    const std::optional<Json> manifest = verifySignedEnvelope(envelope, with_.keys);
    if (!manifest) throw UpdateError(settingsMessages().theUpdateCouldNotBeVerified());

    // A manifest without a version leaves latestVersion set but empty. That compares as 0.0.0 and
    // so offers no update over a higher version.
    UpdateCheckResult result{.ok = true,
                             .currentVersion = with_.version,
                             .latestVersion = textOf(*manifest, "version"),
                             .minimumVersion = textOf(*manifest, "minimum_version")};
    if (const QString notes = textOf(*manifest, "notes_url"); !notes.isEmpty()) result.notesUrl = notes;
    const auto artifacts = manifest->find("artifacts");
    if (artifacts == manifest->end() || !artifacts->is_array()) co_return result;
    // The first match of each kind wins. An artifact without a product suits all products, and one
    // without a kind counts as a setup. A delta is taken only when it starts from exactly the
    // running version.
    for (const Json& json : *artifacts) {
        if (!json.is_object() || textOf(json, "platform") != with_.platform) continue;
        if (const QString product = textOf(json, "product"); !product.isEmpty() && product != with_.product) continue;
        const QString kind = textOf(json, "kind");
        if ((kind.isEmpty() || kind == QLatin1String("setup")) && !result.setupUrl) {
            result.setupUrl = textOf(json, "url");
            result.setupSha256 = textOf(json, "sha256");
        } else if (kind == QLatin1String("package") && !result.package) {
            result.package = artifactOf(json);
        } else if (kind == QLatin1String("delta") && !result.delta && textOf(json, "base_version") == with_.version) {
            result.delta = DeltaUpdate{artifactOf(json), with_.version};
        }
    }
    co_return result;
}

// ---- Installing it ----

struct UpdateService::Installation {
    std::vector<Progress> watchers;
    QPromise<bool> done;
};

// The first caller starts the work; later ones only add their progress callback and wait for the
// same outcome, and the result they pass in is not used.
Task<bool> UpdateService::install(UpdateCheckResult result, Progress progress) {
    const bool isFirst = !installation_;
    if (isFirst) installation_ = std::make_shared<Installation>();
    // A copy of its own keeps the shared state alive for this caller after run has let go of
    // installation_.
    const std::shared_ptr<Installation> installation = installation_;
    installation->watchers.push_back(std::move(progress));
    // Started after installation_ is set and the watcher added, because run reads the former and
    // reports to the latter.
    if (isFirst) spawn(run(std::move(result)), "UpdateService");
    const QFuture<bool> done = installation->done.future();
    co_return co_await done;
}

Task<> UpdateService::run(UpdateCheckResult result) {
    const std::shared_ptr<Installation> installation = installation_;
    installation->done.start();
    const Progress tellAll = [installation](qint64 received, qint64 total) {
        for (const Progress& progress : installation->watchers) progress(received, total);
    };
    try {
        const QString package = co_await preparePackage(result, tellAll);
        const bool isApplied = co_await applyPackage(package);
        installation->done.addResult(isApplied);
    } catch (...) {
        // The future carries the exception to everyone who waits in install.
        installation->done.setException(std::current_exception());
    }
    // Cleared before finish, which may resume the waiting callers: one that asks for an
    // installation again must start a new one and not join this finished one.
    installation_.reset();
    installation->done.finish();
}

// ---- Bringing it here ----

Task<QString> UpdateService::preparePackage(UpdateCheckResult result, Progress progress) {
    if (!result.package) throw UpdateError(settingsMessages().thisCopyCannotUpdateItselfDownloadThe());
    const std::optional<QString> rebuilt = co_await rebuildPackage(result, progress);
    QString file;
    if (rebuilt) file = *rebuilt;
    else file = co_await downloadArtifact(*result.package, progress);
    co_await copyIntoPackages(file);
    co_return QString(file);
}

/// None when the whole package must be fetched after all.
Task<std::optional<QString>> UpdateService::rebuildPackage(UpdateCheckResult result, Progress progress) {
    // A delta needs the full package it was made from. Without either, the caller downloads
    // everything.
    if (!result.delta) co_return std::nullopt;
    const std::optional<QString> installed = installedPackageFile(result.delta->baseVersion);
    if (!installed) co_return std::nullopt;
    QString delta;
    try {
        delta = co_await downloadArtifact(result.delta->artifact, progress);
    } catch (const UpdateError&) {
        // A delta that is gone from the site or fails its check is no reason to stop, as the whole
        // package may still be had.
        co_return std::nullopt;
    }
    const QString file = downloadPath(result.package->filename);
    const QString sha256 = result.package->sha256.toLower();
    bool isRebuilt = false;
    // The exception is kept until the delta file is removed, so that file goes after a success and
    // after a failure alike.
    std::exception_ptr failure;
    try {
        isRebuilt = co_await runInBackground(rebuild, *installed, delta, sha256, file);
    } catch (...) {
        failure = std::current_exception();
    }
    QFile::remove(delta);
    if (failure) std::rethrow_exception(failure);
    if (!isRebuilt) co_return std::nullopt;
    co_return std::optional<QString>(file);
}

Task<QString> UpdateService::downloadArtifact(UpdateArtifact artifact, Progress progress) {
    // Taken first, so a refused filename ends the download before any request is sent.
    const QString path = downloadPath(artifact.filename);
    platform::HttpClient http;
    platform::HttpRequest request;
    request.url = QUrl(artifact.url, QUrl::StrictMode);
    request.patience = kPatience;
    if (!isWebAddress(request.url)) throw UpdateError(settingsMessages().theUpdateFailedVerificationAndWasDiscarded());
    const std::unique_ptr<platform::HttpAnswer> answer = co_await http.send(request);
    if (answer->status() != 200) throw UpdateError(settingsMessages().theReleaseSiteAnsweredStatus(answer->status()));

    // The total is only for showing progress; the checks below use the size from the manifest.
    const qint64 total = answer->size().value_or(artifact.sizeBytes);
    platform::Sha256 hash;
    qint64 received = 0;
    QSaveFile file(path);  // takes the name when it is checked: another studio may be fetching the same
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        throw FileError(QStringLiteral("write"), path, file.errorString());
    // With 100 bytes announced, the loop still asks for a piece when 100 have come, to see whether
    // the answer ends there. If 120 have come it stops, and the size check below refuses them.
    while (received <= artifact.sizeBytes) {  // more than was announced is refused unread
        const QByteArray piece = co_await answer->next();
        if (piece.isEmpty()) break;
        if (file.write(piece) != piece.size()) throw FileError(QStringLiteral("write"), path, file.errorString());
        hash.add(piece);
        received += piece.size();
        progress(received, total);
    }
    // Throwing before the commit lets QSaveFile drop its temporary file, so refused bytes never
    // appear under the path.
    if (received != artifact.sizeBytes || QString::fromLatin1(hash.hex()) != artifact.sha256.toLower())
        throw UpdateError(settingsMessages().theUpdateFailedVerificationAndWasDiscarded());
    if (!file.commit()) throw FileError(QStringLiteral("write"), path, file.errorString());
    co_return QString(path);
}

/// In a folder of this user alone. Names that lead elsewhere are refused.
QString UpdateService::downloadPath(const QString& filename) const {
    static const QString kForbidden = QStringLiteral("/\\:*?\"<>|");
    const bool isPlain = !filename.isEmpty() && filename != QLatin1String(".") && filename != QLatin1String("..") &&
                         std::none_of(filename.begin(), filename.end(),
                                      [](QChar c) { return c.unicode() < 32 || kForbidden.contains(c); });
    if (!isPlain) throw UpdateError(settingsMessages().theUpdateFailedVerificationAndWasDiscarded());
    QDir().mkpath(with_.downloadFolder);
    // Set on each call, so a folder that existed before is narrowed to its owner too.
    QFile::setPermissions(with_.downloadFolder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return QDir(with_.downloadFolder).filePath(filename);
}

std::optional<QString> UpdateService::installedPackageFile(const QString& version) const {
    if (!with_.installer) return std::nullopt;
    const QString product = capitalise(with_.product);
    // For the product "studio" and version 1.0.4 this is Quillo.Studio-1.0.4-full.nupkg.
    // copyIntoPackages keeps the artifact's own filename, so the next delta finds its base only if
    // the release used this pattern.
    const QString file =
        QDir(with_.installer->packages).filePath(QStringLiteral("Quillo.%1-%2-full.nupkg").arg(product, version));
    if (!QFileInfo(file).isFile()) return std::nullopt;
    return file;
}

/// The next delta is applied to it. Without the copy the next update is only larger.
Task<> UpdateService::copyIntoPackages(QString file) const {
    if (!with_.installer || !QFileInfo(with_.installer->packages).isDir()) co_return;
    const QString copy = QDir(with_.installer->packages).filePath(QFileInfo(file).fileName());
    co_await runInBackground(
        [](const QString& from, const QString& to) {
            // QFile::copy doesn't overwrite, so an earlier copy has to go first.
            QFile::remove(to);
            return QFile::copy(from, to);
        },
        file, copy);
}

// ---- Handing over ----

Task<bool> UpdateService::applyPackage(QString package) {
    // Checked before the user is asked about unsaved work, which would be for nothing if there is
    // no installer.
    if (!with_.installer) throw UpdateError(settingsMessages().thisCopyCannotUpdateItselfDownloadThe());
    if (ending_.mayEnd) {
        const bool mayEnd = co_await ending_.mayEnd();
        if (!mayEnd) co_return false;
    }
    // The installer starts before the studio ends, so a failed start is still reported in an open
    // window.
    if (!platform::startInstaller(*with_.installer, package))
        throw UpdateError(settingsMessages().thisCopyCannotUpdateItselfDownloadThe());
    if (ending_.end) co_await ending_.end();
    co_return true;
}

// ---- Build settings ----

QUrl updateHost() { return QUrl(QStringLiteral(QUILLO_UPDATE_HOST)); }

// Entries are separated by spaces and have the form id=key, so a key here can't contain spaces as
// PEM headers do. Only the first equals sign divides: "now=AAA=" gives the id "now" and the key
// "AAA=", with its padding kept. Entries without an id or an equals sign are skipped.
SigningKeys updateKeys() {
    SigningKeys keys;
    for (const QByteArray& entry : QByteArray(QUILLO_UPDATE_KEYS).split(' ')) {
        const qsizetype mark = entry.indexOf('=');
        if (mark > 0) keys[QString::fromLatin1(entry.left(mark))] = entry.mid(mark + 1);
    }
    return keys;
}

}  // namespace quillo
