#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "app/base/json.h"
#include "app/base/json_later.h"

namespace quillo {

class DocumentState;

/// What one domain keeps in project files under a key of its own.
struct ProjectSection {
    std::string key;
    /// The document's value; null when there is nothing to keep. Leave it out for a key that is only read.
    std::function<Json(DocumentState&)> write{};
    /// In place of `write`, for lists that may be long. An empty one is nothing to keep.
    std::function<LateJsonList(DocumentState&)> writeLate{};
    /// Gives the document what a project holds; null when it holds nothing. May throw JsonError.
    std::function<void(DocumentState&, const Json& value)> read;
};

using LateSections = std::map<std::string, LateJsonList>;  // by key

/// The sections of project files, in the order in which a document takes them up: each may rely on those
/// before it. What no section knows stays with the document and is saved again, so that a project never
/// loses what another release put into it.
class ProjectSections {
public:
    /// Throws std::logic_error for a key that is taken.
    void add(ProjectSection section);

    Json write(DocumentState& document) const;
    /// The same, but puts the long lists into `late`, unfinished: the quick way for the thread that edits.
    Json write(DocumentState& document, LateSections& late) const;
    /// Read an empty object for a new document.
    void read(DocumentState& document, const Json& sections) const;

private:
    bool knows(const std::string& key) const;

    std::vector<ProjectSection> sections_;
};

}  // namespace quillo
