#pragma once

#include <utility>

#include "app/shell/documents/document_tab.h"

namespace quillo {

/// While a runtime model is made of a document, its tab doesn't close; nor does it when the model failed meanwhile.
class RuntimeModelJob {
public:
    explicit RuntimeModelJob(DocumentTabPtr tab) : tab_(std::move(tab)) { ++tab_->models; }
    ~RuntimeModelJob() {
        --tab_->models;
        if (!isDone) ++tab_->failedModels;
    }
    RuntimeModelJob(const RuntimeModelJob&) = delete;
    RuntimeModelJob& operator=(const RuntimeModelJob&) = delete;

    bool isDone = false;

private:
    const DocumentTabPtr tab_;
};

}  // namespace quillo
