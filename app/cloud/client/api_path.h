#pragma once

#include <vector>

#include <QString>

namespace quillo {

namespace detail {
QString fillApiPath(const char* pattern, const std::vector<QString>& ids);
}

/// A path with ids or handles in it: apiPath("/groups/{}/files/{}", group, file). Whatever the ids hold, they stay
/// within their place. With one that can't, such as "..", the path is empty, and the API client refuses the call.
template <class... Ids>
QString apiPath(const char* pattern, const Ids&... ids) {
    return detail::fillApiPath(pattern, {QString(ids)...});
}

/// A text as it stands in a query.
QString apiQueryText(const QString& text);

}  // namespace quillo
