#pragma once

#include "app/base/task.h"
#include "app/ui/view/panel.h"

namespace quillo {

class KernelTrainer;
struct EditorContext;

/// Trains the rig on a performer's face, and says what it then follows.
class ModelPanel final : public Panel {
public:
    explicit ModelPanel(EditorContext& session);

protected:
    View build() override;

private:
    View trainingRows();

    EditorContext& session_;
    KernelTrainer& trainer_;
};

}  // namespace quillo
