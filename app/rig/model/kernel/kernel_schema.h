#pragma once

#include <vector>

#include <QString>

#include "app/base/json_record.h"

namespace quillo {

/// What the tracker tells the expression kernel about a face: a kernel fits only the input that it was
/// trained on.
struct KernelSchema {
    QString source{};
    std::vector<QString> features{};  // blend-shape names, in the order of the values
    int cloudPoints = 0;

    QString idText() const;  // "arkit-52/1220"

    friend bool operator==(const KernelSchema&, const KernelSchema&) = default;
};

/// What face trackers send: 52 blend shapes and 1,220 points.
const KernelSchema& defaultKernelSchema();

Json kernelSchemaToJson(const KernelSchema& schema);
template <>
struct JsonReader<KernelSchema> {
    static KernelSchema read(const Json& json);
};

}  // namespace quillo
