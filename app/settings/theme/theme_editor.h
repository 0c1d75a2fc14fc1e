#pragma once

#include <QColor>
#include <QString>

namespace quillo {

class ThemeService;

/// Changes the user's theme.yaml for the settings screen; the app takes the new look at once.
/// Every operation throws what a user can be told when it fails, and then leaves the file as it was.
class ThemeEditor {
public:
    explicit ThemeEditor(ThemeService& service) : service_(service) {}

    /// Replaces the whole file by a preset. Throws std::invalid_argument for an unknown one.
    void applyPreset(const QString& preset);

    /// Sets one colour, `key` being its name in the file's "colors" section; the rest of the file stays.
    void setColor(const QString& key, const QColor& color);

    /// Opens the file in the program that the system has for it.
    void openFile();

private:
    void writePreset(const QString& preset);

    ThemeService& service_;
};

}  // namespace quillo
