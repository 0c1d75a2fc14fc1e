/*
 * Changes the user's theme file and then has the service reload it, so that the new look comes
 * from the file itself. A preset replaces the whole text, while a single colour is edited within
 * the existing text.
 */
#include "app/settings/theme/theme_editor.h"

#include <stdexcept>

#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/settings/theme/hex_color.h"
#include "app/settings/theme/theme_service.h"
#include "app/settings/yaml/yaml_text.h"
#include "platform/urls/open_url.h"

namespace quillo {

void ThemeEditor::applyPreset(const QString& preset) {
    if (!themePresets().contains(preset)) throw std::invalid_argument("unknown theme preset");
    writePreset(preset);
    service_.reload();
}

void ThemeEditor::writePreset(const QString& preset) {
    // Loaded before anything is written, so that an exception here leaves the user's file
    // untouched.
    const QByteArray text = loadThemeAsset(preset);
    const QString path = ThemeService::userFile();
    QDir().mkpath(QFileInfo(path).path());
    writeFileReplacing(path, text);
    logLine("ThemeEditor", QStringLiteral("wrote bundled theme \"%1\" to %2").arg(preset, path));
}

void ThemeEditor::setColor(const QString& key, const QColor& color) {
    const QString path = ThemeService::userFile();
    // A colour can only be set in an existing file, so the first preset is written as a base.
    if (!QFileInfo::exists(path)) writePreset(themePresets().first());

    const QString colors = QStringLiteral("colors");
    // The quotes are needed: in YAML an unquoted "#" after a space starts a comment, and the value
    // would be empty.
    const QByteArray value = '"' + colorToHex(color).toUtf8() + '"';
    YamlText text(readFile(path));
    const YamlNode* section = text.find({colors});
    // A missing or empty section cannot take a child key, so it is written as a whole, for example
    // as { tick: "#AABBCC" }.
    if (section && section->kind != YamlNode::Kind::Null)
        text.setValue({colors, key}, value);
    else
        text.setValue({colors}, "{ " + key.toUtf8() + ": " + value + " }");
    writeFileReplacing(path, text.text());
    service_.reload();
}

void ThemeEditor::openFile() {
    if (!platform::openUrl(QUrl::fromLocalFile(ThemeService::userFile())))
        throw std::runtime_error("no program could open " + ThemeService::userFile().toStdString());
}

}  // namespace quillo
