#pragma once

#include <functional>
#include <span>

#include "app/base/change_notifier.h"
#include "app/base/timers.h"
#include "app/stage/model/stage_settings.h"

namespace quillo {

class EngineBindings;

/// The stage's own window, as the stage sees it.
struct StageWindow {
    std::function<bool()> isShown = [] { return false; };
    std::function<void()> show = [] {};
    std::function<void()> hide = [] {};
};

/// What the stage looks like, kept in `stage.json`, and the texture that other programs receive.
/// Listeners hear of every change of these.
class StageService final : public ChangeNotifier {
public:
    /// Reads the settings. `engine` may be null: then nothing is ever sent.
    StageService(const EngineBindings* engine, StageWindow window);
    ~StageService();

    const StageSettings& settings() const { return settings_; }
    const StageLighting& lighting() const { return settings_.lighting; }
    void setSettings(StageSettings settings);
    void setBackgroundColor(const QColor& color);
    /// None takes the video away.
    void setBackdropVideo(std::optional<QString> path);
    /// A run of changes is saved once, shortly after the last.
    void setLighting(const StageLighting& lighting);
    void setLight(LightRole role, const StageLight& light) { setLighting(withLight(lighting(), role, light)); }
    /// Writes what waits to be saved.
    void flush() { saveLater_.flush(); }

    /// The light that panels and keys act on.
    LightRole selectedLight() const { return selectedLight_; }
    void selectLight(LightRole role);

    // ---- The window ----

    bool isWindowShown() const { return window_.isShown(); }
    void toggleWindow() { isWindowShown() ? window_.hide() : window_.show(); }
    /// To be called when a window of the app comes or goes: without the stage's window nothing is sent.
    void onWindowsChanged();

    // ---- The shared texture ----

    void startSpout();
    void stopSpout();
    void toggleSpout() { isSpoutRunning_ ? stopSpout() : startSpout(); }
    bool isSpoutRunning() const { return isSpoutRunning_; }
    const QString& spoutError() const { return spoutError_; }  // null while all is well
    /// Rows of RGBA from top to bottom, without gaps; refused when there are too few bytes.
    void sendFrame(std::span<const uchar> rgba, int width, int height);

private:
    void load();
    void save();
    bool handOver(std::span<const uchar> rgba, int width, int height) const;
    void showError(const QString& error);

    const EngineBindings* const engine_;
    const StageWindow window_;
    StageSettings settings_;
    LightRole selectedLight_ = LightRole::key;
    Debouncer saveLater_;
    bool isSpoutRunning_ = false;
    int refusals_ = 0;  // one after another
    QString spoutError_;
};

}  // namespace quillo
