#pragma once

#include <QString>

namespace quillo {

/// What the app reports about itself to the services that need it.
struct ClientIdentity {
    QString version;
    QString operatingSystem;
    QString product;
    QString architecture;
};

ClientIdentity clientIdentity();

}  // namespace quillo
