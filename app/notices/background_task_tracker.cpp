#include "app/notices/background_task_tracker.h"

namespace quillo {

int BackgroundTaskTracker::begin(QString label) {
    const int id = nextId_++;
    tasks_.push_back({id, std::move(label)});
    notifyListeners();
    return id;
}

void BackgroundTaskTracker::end(int id) {
    std::erase_if(tasks_, [id](const Entry& task) { return task.id == id; });
    notifyListeners();
}

}  // namespace quillo
