#pragma once

#include <vector>

#include <QWidget>

#include "app/ui/kit/menu.h"

namespace quillo {

class StageScene;

/// Which open documents stand on the stage, and what moves each item.
std::vector<KMenuItem> stageDocumentsMenu(StageScene& scene, QWidget* owner);

}  // namespace quillo
