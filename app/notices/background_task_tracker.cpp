/*
 * Keeps labelled tasks in the order they began, under ids that count up and are not reused, and
 * tells listeners of changes.
 */
#include "app/notices/background_task_tracker.h"

#include <algorithm>

namespace quillo {

int BackgroundTaskTracker::begin(QString label) {
    const int id = nextId_++;
    tasks_.push_back({id, std::move(label)});
    notifyListeners();
    return id;
}

void BackgroundTaskTracker::rename(int id, QString label) {
    const auto task = std::ranges::find(tasks_, id, &Entry::id);
    // Repeating the present label notifies nobody, so frequent progress reports stay cheap.
    if (task == tasks_.end() || task->label == label) return;
    task->label = std::move(label);
    notifyListeners();
}

void BackgroundTaskTracker::end(int id) {
    std::erase_if(tasks_, [id](const Entry& task) { return task.id == id; });
    notifyListeners();
}

}  // namespace quillo
