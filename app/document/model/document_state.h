#pragma once

#include <memory>
#include <typeindex>
#include <typeinfo>
#include <unordered_map>
#include <vector>

#include "app/document/model/layer_model.h"
#include "app/document/model/layer_selection.h"
#include "app/document/model/live_mesh.h"

namespace quillo {

/// Everything that one editing session keeps of its open document. It lives as long as the session;
/// opening another document empties its stores.
///
/// The domains hang their own stores on it, each made when it is first asked for:
///   auto& cages = document.part<CageStore>();
class DocumentState {
public:
    DocumentState() = default;
    DocumentState(const DocumentState&) = delete;
    DocumentState& operator=(const DocumentState&) = delete;
    ~DocumentState();

    LayerModel layers;
    LayerSelection selection;
    LiveMeshRecords meshes;

    /// The document's one `Part`, made by Part(DocumentState&) where there is such a constructor, else
    /// by Part().
    template <class Part>
    Part& part() {
        const std::type_index type(typeid(Part));
        if (const auto found = partsByType_.find(type); found != partsByType_.end())
            return *static_cast<Part*>(found->second);
        std::shared_ptr<Part> part;
        if constexpr (std::is_constructible_v<Part, DocumentState&>) {
            part = std::make_shared<Part>(*this);
        } else {
            part = std::make_shared<Part>();
        }
        parts_.push_back(part);
        partsByType_.emplace(type, part.get());
        return *part;
    }

private:
    std::vector<std::shared_ptr<void>> parts_;  // in the order of their making; released last first
    std::unordered_map<std::type_index, void*> partsByType_;
};

}  // namespace quillo
