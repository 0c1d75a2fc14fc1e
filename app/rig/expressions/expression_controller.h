#pragma once

#include "app/base/signal.h"
#include "app/document/commands/list_edit_controller.h"
#include "app/engine/context/editor_part.h"
#include "app/rig/commands/list_snapshots.h"
#include "app/rig/relax/relax_slider.h"

namespace quillo {

struct EditorContext;
struct KeyframeGroup;

/// The expressions of a session and what they are paired with: `session.part<ExpressionController>()`. Each edit is one
/// undo step; one that refuses gives false and records none.
class ExpressionController final : public ListEditController<ExpressionsSnapshot>, public EditorPart {
public:
    explicit ExpressionController(EditorContext& session);

    /// The expression that the artist works on; null for none. Until the next edit.
    const ExpressionKeyframe* selected() const;
    bool isSelected(const QString& id) const;
    /// Selects an expression and puts it onto the rig, which can be undone.
    bool select(const QString& id);
    /// Also shows the face that it is paired with, and arms that.
    bool selectWithFace(const QString& id);
    void clearSelection();

    /// Keeps the rig's present state as an expression; gives its id. Without a name it gets the next free one.
    QString createNamed(std::optional<QString> name = std::nullopt);
    bool rename(const QString& id, const QString& name);
    /// What other expressions and pairs say about it goes too.
    bool remove(const QString& id);
    QString nextFreeName() const;

    /// Takes the rig's present state into the list, without an undo step of its own: as a new expression or, when `id`
    /// is given, in place of the state of that one. Gives the expression's id.
    QString takeRig(const std::optional<QString>& id = std::nullopt);

    // ---- Pairs: which expression a performer's face asks for ----

    /// The keyframe group that a new pair would be made from. Null for none.
    const KeyframeGroup* groupToPair() const;
    bool canPair() const;
    /// Pairs the selected expression with the armed keyframe, or with each one of the armed group.
    bool pairSelection(const QString& name);
    QString nextPairName() const;
    /// Removes the pairs of a keyframe group or of a mocap keyframe.
    bool removePairs(const QString& key);

    /// Takes all layers without head poses to their rest.
    RelaxSlider relax;

    /// Told the id of an expression that was deleted.
    const Signal<QString>& removed() const { return removed_; }

    void reset() override;

private:
    ExpressionsSnapshot snapshot() const override { return ExpressionsSnapshot::take(document_); }
    void restore(const ExpressionsSnapshot& snapshot) override { snapshot.restore(document_); }
    std::unique_ptr<DocumentCommand> choose(const QString& id);

    EditorContext& session_;
    DocumentState& document_;
    std::optional<QString> selected_;
    Signal<QString> removed_;
};

}  // namespace quillo
