#include "app/engine/context/delete_target_service.h"

#include <algorithm>
#include <utility>

#include <QEvent>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"

namespace quillo {

DeleteTargetService::DeleteTargetService(EditorContext& session)
    // It also tells of points, which are chosen on the canvas.
    : selection_(session.document.selection.listen([this, &selection = session.document.selection,
                                                    before = session.document.selection.selectedIds()]() mutable {
          if (std::exchange(before, selection.selectedIds()) != before) clear();
      })) {}

void DeleteTargetService::choose(DeleteTarget target, const std::function<void()>& select) {
    const QPointer<QObject> list(target.list);
    if (list != list_) clear();
    select();
    forget();
    if (!list && target.list) return;  // it went with the choice
    list_ = list;
    if (list_) list_->installEventFilter(this);
    target_ = std::move(target);
    chosenWith_ = chosen();
}

void DeleteTargetService::clear() {
    const auto before = std::exchange(target_, std::nullopt);
    forget();
    if (before && before->onReplaced) before->onReplaced();
}

void DeleteTargetService::forget() {
    if (list_) list_->removeEventFilter(this);
    list_.clear();
    target_.reset();
    isSpent_ = false;
}

bool DeleteTargetService::deleteTarget() {
    if (!target_) return isSpent_;
    const DeleteTarget target = *target_;
    const bool hasList = target.list == list_;  // it may have been destroyed
    const bool isHighlighted = hasList && target.isHighlighted();
    const bool isChosen = isHighlighted && isChosenLast();
    forget();
    if (!hasList || (!target.list && !isHighlighted)) return false;  // it has left the screen
    if (isChosen) target.remove();
    isSpent_ = true;  // whatever is selected now was not chosen by anybody
    return true;
}

std::vector<QString> DeleteTargetService::chosen() const {
    std::vector<QString> ids;
    for (const auto& choice : choices_) ids.push_back(choice());
    return ids;
}

/// Something that is no longer chosen leaves the target to be the last one.
bool DeleteTargetService::isChosenLast() const {
    const std::vector<QString> now = chosen();
    return std::ranges::equal(now, chosenWith_, [](const QString& id, const QString& before) {
        return id.isEmpty() || id == before;
    });
}

bool DeleteTargetService::eventFilter(QObject* watched, QEvent* event) {
    if (watched == list_ && event->type() == QEvent::Hide) forget();
    return false;
}

void DeleteTargetService::dispose() {
    forget();
    selection_ = {};
}

}  // namespace quillo
