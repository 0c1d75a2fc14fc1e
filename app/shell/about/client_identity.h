#pragma once

#include <QString>

namespace quillo {

/// What the app reports about itself to the services that need it.
struct ClientIdentity {
    QString version;
    QString operatingSystem;    // as people read it
    QString systemForServices;  // the cloud knows the studio under one platform, whatever it runs on
    QString product;
    QString architecture;
};

ClientIdentity clientIdentity();

}  // namespace quillo
