#pragma once

#include <memory>
#include <stdexcept>
#include <vector>

#include <QByteArray>
#include <QString>

#include "app/base/task.h"
#include "native/rigbridge.h"

namespace quillo {

class EngineSessionHolder;
class EngineWorkerService;

/// A runtime model that can't be made or shown; the text is for the user.
class LiveRigError : public std::runtime_error {
public:
    explicit LiveRigError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

struct UnloadCoreModel {
    void (*unload)(CoreModel*) = nullptr;
    void operator()(CoreModel* model) const { unload(model); }
};
/// A loaded runtime model, unloaded with its owner.
using CoreModelPtr = std::unique_ptr<CoreModel, UnloadCoreModel>;

/// Loads a runtime model file that has no bases of its own: it takes those that the session's engine holds
/// for `layers` now. Null when the session has no engine. Throws LiveRigError.
///
/// The work is done by `workers`, or on the calling thread when that is null. The session is not touched
/// after the first wait.
Task<CoreModelPtr> loadLiveModel(const EngineSessionHolder& session, const EngineWorkerService* workers,
                                 QByteArray file, std::vector<int> layers);

}  // namespace quillo
