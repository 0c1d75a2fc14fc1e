#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;

/// The button between the rulers that mirrors edits. `key` is what does the same, if any.
class MirrorToggle final : public Panel {
public:
    MirrorToggle(EditorContext& session, QString key, QWidget* parent);

protected:
    View build() override;

private:
    EditorContext& session_;
    const QString key_;
};

}  // namespace quillo
