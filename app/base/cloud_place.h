#pragma once

#include <optional>

#include <QString>

#include "app/base/cloud_enums.h"

namespace quillo {

/// Where the cloud hub stands.
struct CloudPlace {
    CloudView view = CloudView::files;
    std::optional<QString> group;  // id of the open group
    CloudGroupPage page = CloudGroupPage::files;
    CloudBusinessPage business = CloudBusinessPage::info;

    static CloudPlace ofView(CloudView view) { return {view, {}, {}, {}}; }
    static CloudPlace ofGroup(QString group, CloudGroupPage page = CloudGroupPage::files) {
        return {CloudView::groups, std::move(group), page, {}};
    }
    static CloudPlace ofCompany(CloudBusinessPage page) { return {CloudView::company, {}, {}, page}; }

    /// The group page counts only with a group, the business page only in the company section.
    friend bool operator==(const CloudPlace& a, const CloudPlace& b);
};

/// "CloudPlace(CloudView.files, group: null, page: …, business: …)", for log lines.
QString placeText(const CloudPlace& place);

std::size_t qHash(const CloudPlace& place, std::size_t seed = 0) noexcept;

}  // namespace quillo
