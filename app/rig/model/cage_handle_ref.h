#pragma once

#include <QString>

#include "app/base/json_record.h"

namespace quillo {

/// One point of a cage, named so that it is found again after the cage was edited.
/// MeshStore::resolve gives the point.
struct CageHandleRef {
    QString cage;     // null when the file named none
    int handle = -1;  // stable handle id
    int point = -1;   // point index, in place of the handle id, as older files have it

    friend bool operator==(const CageHandleRef&, const CageHandleRef&) = default;
};

Json cageHandleRefToJson(const CageHandleRef& ref);

template <>
struct JsonReader<CageHandleRef> {
    static CageHandleRef read(const Json& json);
};

}  // namespace quillo
