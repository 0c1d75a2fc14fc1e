#pragma once

#include "app/base/ordered_set.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/panel.h"

namespace quillo {

class DocumentState;
class ExpressionController;
class KernelTrainer;
class MocapController;
class MocapLibrary;
class PairList;
struct EditorContext;
struct KeyframeGroup;
struct MatchedPair;
struct TrackedKeyframe;

/// Expressions, a performer's faces, and which of them belong together; and the training that makes the rig follow.
class ExpressionPanel final : public Panel {
public:
    explicit ExpressionPanel(EditorContext& session);
    ~ExpressionPanel() override;

protected:
    View build() override;

private:
    enum class Focus { expression, mocap, pair };
    /// A row of the faces: a group, or a keyframe of one or of none.
    struct FaceRow {
        QString id{};
        bool isGroup = false;
        bool isMember = false;
    };

    View trainingSection();
    View expressionSection();
    View faceSection();
    View pairSection();
    View expressionRow(int index);
    View faceRow(const FaceRow& row);
    View pairRow(const QString& key);
    View faceThumbnail(const TrackedKeyframe& keyframe) const;
    std::vector<FaceRow> faceRows() const;
    bool hasFace() const;

    std::optional<QString> selectedExpression() const;
    void selectExpression(const QString& id);
    void showExpressionMenu(const QString& id, QPoint at);
    void armKeyframe(const QString& id);
    void armGroup(const QString& id);
    void selectPair(const QString& key);

    void chooseRow(Focus focus, std::function<bool()> isHighlighted, std::function<void()> remove,
                   const std::function<void()>& select);
    QString focusDescription() const;
    void deleteFocused();

    EditorContext& session_;
    DocumentState& document_;
    ExpressionController& expressions_;
    KernelTrainer& trainer_;
    MocapController& mocap_;
    MocapLibrary& library_;
    PairList& pairs_;
    std::optional<Focus> focus_ = Focus::expression;  // the kind of thing that was chosen last; none once it is deleted
    std::optional<QString> shownExpression_;
    bool shownFace_ = false;
    QString focusedPair_;  // the id of its group, or of its keyframe
    OrderedSet<QString> openGroups_;
};

}  // namespace quillo
