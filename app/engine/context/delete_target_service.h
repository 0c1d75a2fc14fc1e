#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QObject>
#include <QPointer>

#include "app/base/subscription.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// One thing that was chosen, for the Delete key.
struct DeleteTarget {
    QObject* list = nullptr;                // the control in which it stands, where that is a list: listWithFocus()
    std::function<bool()> isHighlighted{};  // whether it is still there, and shown as the chosen one
    std::function<void()> remove{};
    std::function<void()> onReplaced{};  // something outside of the list was chosen
};

/// What the Delete key takes in place of the selected layers: the thing that was chosen last, in a list on the screen.
///   session.part<DeleteTargetService>().choose({.list = listWithFocus(this), .isHighlighted = …, .remove = …},
///                                              [&] { clips.select(id); });
/// Lists take nothing back. A target ends with its list's place on the screen and when layers are selected; it is only
/// taken while it is highlighted and nothing else was chosen since.
class DeleteTargetService final : public QObject, public EditorPart {
public:
    explicit DeleteTargetService(EditorContext& session);

    /// `select` makes it the chosen one.
    void choose(DeleteTarget target, const std::function<void()>& select = [] {});
    /// Something was chosen that is in no list, such as a point on the canvas.
    void clear();
    /// Names something that can be chosen in many places: its id, or an empty text.
    void watchChoice(std::function<QString()> chosen) { choices_.push_back(std::move(chosen)); }

    /// One press of the key. False when it is meant for the selected layers: those that follow on a press that took a
    /// target do nothing until something is chosen.
    bool deleteTarget();

    void reset() override { forget(); }
    void dispose() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void forget();
    std::vector<QString> chosen() const;
    bool isChosenLast() const;

    std::optional<DeleteTarget> target_;
    QPointer<QObject> list_;
    std::vector<QString> chosenWith_;  // what was chosen when the target was
    bool isSpent_ = false;
    std::vector<std::function<QString()>> choices_;
    Subscription selection_;
};

}  // namespace quillo
