#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class ExpressionController;
class ExpressionList;
class PoseEyeController;
class RelaxSlider;
struct EditorContext;

/// The expressions by name.
class KeyframesPanel final : public Panel {
public:
    explicit KeyframesPanel(EditorContext& session);

protected:
    View build() override;

private:
    View expressionRow(int index);

    EditorContext& session_;
    ExpressionController& expressions_;
};

/// The next expression's name, and the button that keeps the rig's present state under it.
View newExpressionRow(ExpressionController& expressions);

/// The card that keeps what the artist has made as an expression, and takes poses and expressions back towards rest.
class NewExpressionPanel final : public Panel {
public:
    explicit NewExpressionPanel(EditorContext& session);

protected:
    View build() override;

private:
    View newSection();
    View relaxSection();
    void fitInView();

    EditorContext& session_;
    ExpressionController& expressions_;
    ExpressionList& list_;
    PoseEyeController& poses_;
};

}  // namespace quillo
