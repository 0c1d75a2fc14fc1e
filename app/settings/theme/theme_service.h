#pragma once

#include <memory>

#include <QStringList>

#include "app/base/change_notifier.h"
#include "app/settings/yaml/yaml_node.h"

class QFileSystemWatcher;
class QTimer;

namespace quillo {

/// The ids of the themes that come with the app, in the order in which settings offer them. The first
/// is the default.
const QStringList& themePresets();

/// The text of a preset's theme file. Throws FileError.
QByteArray loadThemeAsset(const QString& preset);

/// Keeps the app's look (see theme_tokens.h) as the user's theme.yaml says, also when that file changes
/// while the app runs. Listeners hear of every file that was read, whether or not it changed a value.
class ThemeService : public ChangeNotifier {
public:
    ThemeService();
    ~ThemeService();

    /// theme.yaml in the app's data folder.
    static QString userFile();

    /// Reads the user's file, made from the default theme when there is none, and follows it. Whatever
    /// fails is logged, and the best look to be had stays.
    void startUp();

    /// Takes the look that a theme file describes. Text that is no YAML map changes nothing but `problems`.
    void applyYamlText(const QByteArray& text);

    /// Reads the user's file anew, when there is one. Throws FileError.
    void reload();

    /// What was wrong with the file that was read last.
    const QStringList& problems() const { return problems_; }

private:
    void loadUserFile(const QByteArray& defaultText);
    void applyDocument(const YamlRef& document);
    void watchUserFile();
    void watchReplacedFile();
    void hotApply();

    QStringList problems_;
    YamlRef base_;  // the default theme; null when it could not be read
    std::unique_ptr<QFileSystemWatcher> watcher_;
    std::unique_ptr<QTimer> reloadTimer_;
};

}  // namespace quillo
