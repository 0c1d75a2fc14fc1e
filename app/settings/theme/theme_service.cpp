/*
 * Loads the app's look from YAML, puts it in force and follows the user's file while the app runs.
 * startUp applies the bundled default theme first and keeps it as base_, then lays the user's file
 * over it through applyYamlText and applyDocument. From then on a change of the file or its folder
 * starts reloadTimer_, and when that runs out hotApply reads the file again by the same path.
 * Watcher and timer need a running Qt event loop.
 */
#include "app/settings/theme/theme_service.h"

#include <chrono>

#include <QDir>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QTimer>

#include "app/base/app_data.h"
#include "app/base/files.h"
#include "app/base/log.h"
#include "app/settings/assets/asset_path.h"
#include "app/settings/theme/theme_reader.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

namespace {

// An editor may write a file in several steps; they give one reload.
constexpr std::chrono::milliseconds kReloadDelay{200};

void log(const QString& message) { logLine("ThemeService", message); }

}  // namespace

const QStringList& themePresets() {
    static const QStringList kPresets{QStringLiteral("default"), QStringLiteral("light"), QStringLiteral("dark_mono"),
                                      QStringLiteral("light_mono")};
    return kPresets;
}

QByteArray loadThemeAsset(const QString& preset) {
    // The default preset has no suffix: "default" reads config/theme.yaml, "light" reads
    // config/theme_light.yaml.
    const QString suffix = preset == themePresets().first() ? QString() : u'_' + preset;
    return readFile(assetPath(QStringLiteral("config/theme%1.yaml").arg(suffix)));
}

ThemeService::ThemeService() : reloadTimer_(std::make_unique<QTimer>()) {
    // Starting a running timer begins its wait anew, so the reload comes once the file has been
    // quiet for kReloadDelay.
    reloadTimer_->setSingleShot(true);
    reloadTimer_->setInterval(kReloadDelay);
    QObject::connect(reloadTimer_.get(), &QTimer::timeout, [this] { hotApply(); });
}

// Defined here, where QTimer and QFileSystemWatcher are complete types, which unique_ptr needs to
// delete them.
ThemeService::~ThemeService() = default;

QString ThemeService::userFile() { return appDataFilePath(QStringLiteral("theme.yaml")); }

void ThemeService::startUp() {
    QByteArray defaultText;
    try {
        defaultText = loadThemeAsset(themePresets().first());
        base_ = parseYamlRootMap(defaultText);
        applyDocument(base_);  // what stays when the user's file is broken
    } catch (const std::exception& error) {
        log(QStringLiteral("bundled theme unavailable (%1)").arg(QString::fromUtf8(error.what())));
    }
    // A try of its own, so the user's file is still read when the bundled theme fails.
    try {
        loadUserFile(defaultText);
    } catch (const std::exception& error) {
        log(QStringLiteral("disk theme unavailable (%1) — using bundled").arg(QString::fromUtf8(error.what())));
        if (!base_) log(QStringLiteral("bundled theme failed too — defaults"));
    }
}

void ThemeService::loadUserFile(const QByteArray& defaultText) {
    const QString path = userFile();
    if (!QFileInfo::exists(path)) {
        if (defaultText.isEmpty()) throw std::runtime_error("no bundled theme to copy");
        QDir().mkpath(QFileInfo(path).path());
        writeFileReplacing(path, defaultText);
        log(QStringLiteral("created %1 from bundled default").arg(path));
    }
    applyYamlText(readFile(path));
    watchUserFile();
}

void ThemeService::applyYamlText(const QByteArray& text) {
    YamlRef document;
    try {
        document = parseYamlRootMap(text);
    } catch (const YamlError& error) {
        problems_ = {QStringLiteral("theme.yaml is not valid YAML: ") + QString::fromUtf8(error.what())};
        log(problems_.first() + QStringLiteral(" — keeping current style"));
        return;
    }
    // Keys that the user's file leaves out come from the bundled theme; without base_ they fall to
    // the reader's defaults.
    applyDocument(base_ ? mergeThemeMaps(base_, document) : document);
}

void ThemeService::applyDocument(const YamlRef& document) {
    // The reader only adds to the list, so the problems of the file before must go first.
    problems_.clear();
    setAppThemeTokens(readThemeTokens(*document, problems_));
    for (const QString& problem : problems_) log(problem + QStringLiteral(" — using default for that value"));
    notifyListeners();
}

void ThemeService::reload() {
    if (QFileInfo::exists(userFile())) applyYamlText(readFile(userFile()));
}

void ThemeService::watchUserFile() {
    reloadTimer_->stop();
    watcher_ = std::make_unique<QFileSystemWatcher>();
    const QString path = userFile();
    const QString folder = QFileInfo(path).path();
    // The folder tells of files that come or are renamed into place, the file of its own bytes.
    if (!watcher_->addPath(folder) || !watcher_->addPath(path))
        log(QStringLiteral("file watching unavailable (%1)").arg(folder));
    QObject::connect(watcher_.get(), &QFileSystemWatcher::fileChanged, [this] { watchReplacedFile(); });
    QObject::connect(watcher_.get(), &QFileSystemWatcher::directoryChanged, [this, path] {
        // The folder also reports other files. While ours is still watched, its own signal is
        // enough; QFileSystemWatcher drops a file that was removed or renamed, and then the
        // folder's signal must bring the watch back.
        if (!watcher_->files().contains(path)) watchReplacedFile();
    });
}

/// A watch belongs to a file, not to its name: it ends when another file takes the name.
void ThemeService::watchReplacedFile() {
    const QString path = userFile();
    watcher_->removePath(path);
    // Nothing to watch now; the folder's signal leads here again when the file returns.
    if (!QFileInfo::exists(path)) return;
    watcher_->addPath(path);
    reloadTimer_->start();
}

void ThemeService::hotApply() {
    if (!QFileInfo::exists(userFile())) return;
    log(QStringLiteral("theme.yaml changed — hot-applying"));
    // Called from the event loop, which an exception must not pass through.
    try {
        reload();
    } catch (const std::exception& error) {
        log(QString::fromUtf8(error.what()) + QStringLiteral(" — keeping current style"));
    }
}

}  // namespace quillo
