/*
 * Keeps the stage's settings in a JSON file and hands finished frames to the engine's Spout
 * sender. The setters ignore a value that changes nothing, and otherwise store it, tell the
 * listeners and save, either at once or through a debouncer. Frames pass from sendFrame() to
 * handOver(), which copies them into the engine's buffer, while sendFrame() counts the refusals in
 * a row. isSpoutRunning_ becomes true only after a start with a non-null engine, which is why the
 * other sending code uses engine_ unchecked.
 */
#include "app/stage/service/stage_service.h"

#include <cstring>
#include <filesystem>

#include "app/base/app_data.h"
#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/json.h"
#include "app/base/log.h"
#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

namespace {

constexpr char kSenderName[] = "vantor";
constexpr int kRefusalsToTell = 5;

const QString kCannotStart =
    QStringLiteral("Spout sender failed to start (OpenDirectX11 failed — check GPU/driver DirectX 11 support)");
const QString kCannotSend = QStringLiteral(
    "Spout SendImage is failing every frame — the \"vantor\" sender never registers, so OBS sees nothing (SendImage "
    "only creates/registers the sender on its first SUCCESS). Native-side cause; check the debug log "
    "(SpoutLogWarning) for the specific DirectX/shared-memory failure.");

QString settingsFile() { return appDataFilePath(QStringLiteral("stage.json")); }

}  // namespace

StageService::StageService(const EngineBindings* engine, StageWindow window)
    : engine_(engine),
      window_(std::move(window)),
      saveLater_("StageService", std::chrono::milliseconds(300), [this] { save(); }) {
    load();
}

StageService::~StageService() {
    saveLater_.flush();
    // An exception that left a destructor would end the program, hence the guard around the engine
    // call.
    if (isSpoutRunning_) runGuarded("StageService", [this] { engine_->Spout_Stop(); });
}

// ---- Settings ----

void StageService::load() {
    const QString path = settingsFile();
    if (!std::filesystem::exists(path.toStdString())) return;
    try {
        // The assignment comes last, so a throw while reading or parsing leaves the defaults in
        // place.
        settings_ = stageSettingsFromJson(parseJson(readFile(path)));
    } catch (...) {
        logLine("StageService", QStringLiteral("stage.json unreadable (%1) — using defaults").arg(currentErrorText()));
    }
}

void StageService::save() {
    // The whole settings are written below, so a waiting save would only repeat this one.
    saveLater_.cancel();
    try {
        std::filesystem::create_directories(appDataFolder().toStdString());
        writeFileReplacing(settingsFile(), jsonText(stageSettingsToJson(settings_)));
    } catch (...) {
        logLine("StageService", QStringLiteral("could not save stage.json (%1)").arg(currentErrorText()));
    }
}

void StageService::setSettings(StageSettings settings) {
    if (settings_ == settings) return;
    settings_ = std::move(settings);
    notifyListeners();
    save();
}

void StageService::setBackgroundColor(const QColor& color) {
    // Compared as 8-bit channels, so colours that differ only in their spec or by less than that
    // count as the same.
    if (settings_.backgroundColor.rgba() == color.rgba()) return;
    settings_.backgroundColor = QColor::fromRgba(color.rgba());
    notifyListeners();
    save();
}

void StageService::setBackdropVideo(std::optional<QString> path) {
    if (settings_.backgroundVideo == path) return;
    settings_.backgroundVideo = std::move(path);
    notifyListeners();
    save();
}

void StageService::setLighting(const StageLighting& lighting) {
    if (settings_.lighting == lighting) return;
    settings_.lighting = lighting;
    // The other setters write at once; here each call only asks for a save, so a dragged slider
    // doesn't write the file at every step.
    saveLater_.request();
    notifyListeners();
}

void StageService::selectLight(LightRole role) {
    if (std::exchange(selectedLight_, role) != role) notifyListeners();
}

// ---- The shared texture ----

void StageService::onWindowsChanged() {
    if (isSpoutRunning_ && !isWindowShown()) stopSpout();
    notifyListeners();
}

void StageService::startSpout() {
    if (isSpoutRunning_) return;
    refusals_ = 0;
    if (!engine_ || engine_->Spout_Start(kSenderName) != 1) return showError(kCannotStart);
    isSpoutRunning_ = true;
    spoutError_.clear();
    if (!isWindowShown()) window_.show();
    notifyListeners();
}

void StageService::stopSpout() {
    if (!isSpoutRunning_) return;
    engine_->Spout_Stop();
    isSpoutRunning_ = false;
    refusals_ = 0;
    spoutError_.clear();
    notifyListeners();
}

void StageService::sendFrame(std::span<const uchar> rgba, int width, int height) {
    if (!isSpoutRunning_) return;
    if (!handOver(rgba, width, height)) {
        // Equality, not "at least": a run of refusals is told once, at the fifth, and the sixth
        // stays quiet.
        if (++refusals_ == kRefusalsToTell) showError(kCannotSend);
        return;
    }
    refusals_ = 0;
    if (spoutError_.isNull()) return;
    spoutError_.clear();
    notifyListeners();
}

bool StageService::handOver(std::span<const uchar> rgba, int width, int height) const {
    // Negative sides count as 0 and are refused below. The product is taken in size_t, so that
    // large sides don't overflow an int; 5 by 4 pixels need 80 bytes.
    const std::size_t size = std::size_t(std::max(width, 0)) * std::size_t(std::max(height, 0)) * 4;
    if (size == 0 || rgba.size() < size) return false;
    uint8_t* const frame = engine_->Spout_BeginFrame(width, height);
    if (!frame) return false;
    std::memcpy(frame, rgba.data(), size);
    return engine_->Spout_EndFrame() == 1;
}

void StageService::showError(const QString& error) {
    logLine("StageService", error);
    spoutError_ = error;
    notifyListeners();
}

}  // namespace quillo
