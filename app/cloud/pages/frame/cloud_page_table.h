#pragma once

#include <functional>
#include <map>
#include <memory>

#include "app/cloud/pages/frame/cloud_navigation.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The page of each section of the cloud hub.
class CloudPageTable {
public:
    using Make = std::function<std::unique_ptr<QWidget>()>;
    void add(CloudView view, Make make) { pages_[view] = std::move(make); }
    const Make* find(CloudView view) const {
        const auto found = pages_.find(view);
        return found == pages_.end() ? nullptr : &found->second;
    }

private:
    std::map<CloudView, Make> pages_;
};

/// Shows the page of the place where the hub stands.
class CloudPageHost final : public Panel {
public:
    CloudPageHost(const CloudPageTable& pages, CloudNavigation& navigation) : pages_(pages), navigation_(navigation) {}

protected:
    View build() override;

private:
    const CloudPageTable& pages_;
    CloudNavigation& navigation_;
};

}  // namespace quillo
