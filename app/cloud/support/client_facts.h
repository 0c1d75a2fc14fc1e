#pragma once

#include <QString>

namespace quillo {

/// What the cloud service is told about this studio.
struct ClientFacts {
    QString product{};
    QString version{};
    QString operatingSystem{};
};

}  // namespace quillo
