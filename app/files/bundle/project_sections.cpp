#include "app/files/bundle/project_sections.h"

#include <algorithm>
#include <stdexcept>

#include "app/document/model/document_state.h"

namespace quillo {

namespace {

struct UnknownSections {
    Json values = Json::object();
};

}  // namespace

void ProjectSections::add(ProjectSection section) {
    if (knows(section.key)) throw std::logic_error("project section registered twice: " + section.key);
    sections_.push_back(std::move(section));
}

Json ProjectSections::write(DocumentState& document) const {
    LateSections late;
    Json values = write(document, late);
    for (const auto& [key, list] : late) values[key] = madeJson(list);
    return values;
}

Json ProjectSections::write(DocumentState& document, LateSections& late) const {
    Json values = document.part<UnknownSections>().values;
    for (const ProjectSection& section : sections_) {
        if (section.write)
            if (Json value = section.write(document); !value.is_null()) values[section.key] = std::move(value);
        if (section.writeLate)
            if (LateJsonList list = section.writeLate(document); !list.empty()) late[section.key] = std::move(list);
    }
    return values;
}

void ProjectSections::read(DocumentState& document, const Json& sections) const {
    Json unknown = Json::object();
    for (const auto& [key, value] : sections.items())
        if (!knows(key)) unknown[key] = value;
    document.part<UnknownSections>().values = std::move(unknown);

    const Json nothing;
    for (const ProjectSection& section : sections_) {
        const auto found = sections.find(section.key);
        section.read(document, found == sections.end() ? nothing : *found);
    }
}

bool ProjectSections::knows(const std::string& key) const {
    return std::any_of(sections_.begin(), sections_.end(), [&](const ProjectSection& section) { return section.key == key; });
}

}  // namespace quillo
