/*
 * Builds the page registered for the current section, keyed by that section, and shows nothing
 * where none is registered.
 */
#include "app/cloud/pages/frame/cloud_page_table.h"

#include "app/ui/view/boxes.h"

namespace quillo {

View CloudPageHost::build() {
    watch(navigation_);
    const CloudView section = navigation_.place().view;
    const CloudPageTable::Make* const make = pages_.find(section);
    if (!make) return {};
    return column({widget<QWidget>(*make).key(int(section)).expand()});
}

}  // namespace quillo
