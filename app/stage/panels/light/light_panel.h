#pragma once

#include <QAbstractScrollArea>
#include <QPointer>

#include "app/stage/depth/depth_bake_engine.h"
#include "app/stage/depth/depth_model_downloader.h"
#include "app/stage/lights/light_nudger.h"
#include "app/stage/scene/stage_scene.h"
#include "app/stage/service/stage_service.h"
#include "app/ui/view/panel.h"

namespace quillo {

class DepthStore;
class PreferencesStore;

/// What the sections of the light card work with.
struct LightServices {
    StageService& stage;
    StageScene& scene;
    DepthBakeEngine& baking;
    DepthModelDownloader& models;
    PreferencesStore& preferences;
    LightNudger& nudger;
};

/// The document whose relief the light section is about: that of the selected item, or the one in front when none is
/// selected. Null for a runtime model.
EditorSession* lightTargetOf(const StageScene& scene);
/// Its relief; null without a document.
DepthStore* lightStoreOf(const StageScene& scene);
bool hasRelief(const StageScene& scene);
/// What the artist does to give it one.
QString wayToRelief(const StageScene& scene);
/// Whether lights show on the target.
bool lightShows(const LightServices& with);

class LightCard final : public Panel {
public:
    explicit LightCard(const LightServices& services) : with_(services) {}

protected:
    View build() override;
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void fit();

    QPointer<QAbstractScrollArea> dock_;
    bool isNarrow_ = false;  // the dock has no room for wide sections
    const LightServices with_;
};

/// The switch of all light, and how it is mixed with the art.
class LightingPanel final : public Panel {
public:
    explicit LightingPanel(const LightServices& services) : with_(services) {}

protected:
    View build() override;

private:
    const LightServices with_;
};

/// One of the three lights.
class LightsPanel final : public Panel {
public:
    explicit LightsPanel(const LightServices& services) : with_(services) {}

protected:
    View build() override;

private:
    View colors(const StageLight& light);
    void change(const std::function<void(StageLight&)>& change);

    const LightServices with_;
};

/// Moves and turns the selected light by hand.
class LightNudgePanel final : public Panel {
public:
    explicit LightNudgePanel(const LightServices& services) : with_(services) {}

protected:
    View build() override;

private:
    const LightServices with_;
};

}  // namespace quillo
