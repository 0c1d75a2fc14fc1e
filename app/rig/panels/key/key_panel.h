/*
 * Declares a card panel that edits the selected key package through the input state and binds its
 * slots to the expression chosen in the controller. Its remaining fields track a pending key
 * capture and what the last build showed.
 */
#pragma once

#include <memory>

#include "app/base/rig_enums.h"
#include "app/ui/view/panel.h"

namespace quillo {

class ExpressionController;
class KeyCapture;
class RigInputState;
struct EditorContext;
struct ExpressionKeyframe;
struct KeyPackage;

/// The card in which keys are bound to expressions.
class KeyPanel final : public Panel {
public:
    explicit KeyPanel(EditorContext& session);
    ~KeyPanel() override;

protected:
    View build() override;

private:
    View bindingSection();
    View directionPad(const KeyPackage& package);
    Views keyRows(const KeyPackage& package);
    Views gestureRows(const KeyPackage& package);
    View footer(const KeyPackage* package);
    View slotSection();
    View slotRow(const KeyPackage& package, DirectionSlot slot);
    View expressionSection();

    const ExpressionKeyframe* chosenExpression() const;
    // An empty id chooses none.
    void chooseExpression(const QString& id);
    void addFirstPackage();
    void captureKey(const QString& package);
    // The reason goes to the log, and the call does nothing when no capture is pending.
    void endCapture(const char* why);

    EditorContext& session_;
    RigInputState& input_;
    ExpressionController& expressions_;
    std::unique_ptr<KeyCapture> capture_;  // while a key is asked for
    QString capturedFor_;                  // the id of its package
    // This and the live flag record what the last build showed, so that a mere change of value
    // does not rebuild the card.
    QString shownPackage_;
    bool shownLive_ = true;
};

}  // namespace quillo
