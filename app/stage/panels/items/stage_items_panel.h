/*
 * Declares the panel that lists the stage's items with their layers. A build fills `lines_`
 * through `list()` and `addLines()`, and `lineView()` makes a row from a line when the list asks
 * for it. Lines and callbacks carry ids, which are looked up again at use, because items and
 * layers can go in between.
 */
#pragma once

#include <functional>
#include <unordered_set>
#include <vector>

#include "app/base/task.h"
#include "app/base/layer_enums.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

class InputMappingService;
class LayerNode;
class StageItem;
class StageScene;
class StageService;

/// Lists what stands on the stage, with its layers and how each takes the light.
class StageItemsPanel final : public Panel {
public:
    /// `openFiles` opens files as documents.
    using OpenFiles = std::function<Task<>(QStringList paths)>;
    StageItemsPanel(StageScene& scene, StageService& stage, const InputMappingService& keys, OpenFiles openFiles)
        : scene_(scene), stage_(stage), keys_(keys), openFiles_(std::move(openFiles)) {}

protected:
    View build() override;

private:
    struct Line {
        qint64 item;
        // With `item` it forms the key under which a fold is remembered.
        std::optional<int> layer = {};  // none for the item itself
        int level = 0;
        KRowFold fold = KRowFold::leaf;
    };

    View actions();
    View list();
    void addLines(const StageItem& item, const std::unordered_set<int>* shown);
    View lineView(const Line& line);
    View itemRow(const Line& line, StageItem& item);
    QString keysOfOrder() const;
    View layerRow(const Line& line, StageItem& item, const LayerNode& layer);
    View lightButton(StageItem& item, int layer, LayerLight light);
    void toggleFold(const Line& line);

    void changeLight(qint64 item, int layer);
    void showMenu(qint64 item, QPoint at);
    Task<> rename(qint64 item);
    Task<> addPicture();
    Task<> chooseVideo();

    // The scene, the stage and the keys are not owned and must outlive the panel.
    StageScene& scene_;
    StageService& stage_;
    const InputMappingService& keys_;
    const OpenFiles openFiles_;
    TextController search_;
    // Keys from `foldKey` of what is folded; new items and groups therefore start open.
    std::unordered_set<quint64> folded_;
    // Replaced in a build and read by the row callback until the next one.
    std::vector<Line> lines_;
};

}  // namespace quillo
