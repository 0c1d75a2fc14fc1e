/*
 * Fills one record with the version, the product and the names of system and processor, asking
 * QSysInfo again at each call.
 */
#include "app/shell/about/client_identity.h"

#include <QSysInfo>

namespace quillo {

ClientIdentity clientIdentity() {
    const QString system = QSysInfo::kernelType();
    // On a Mac with arm64 the kernel type is `darwin`, so the architecture reads `darwin-arm64`.
    const bool arm = QSysInfo::currentCpuArchitecture() == QLatin1String("arm64");
    return {
        .version = QStringLiteral("1.0.4"),
        .operatingSystem = system + QLatin1Char(' ') + QSysInfo::prettyProductName(),
        .systemForServices = QStringLiteral("windows ") + QSysInfo::prettyProductName(),
        .product = QStringLiteral("studio"),
        .architecture = system + (arm ? QLatin1String("-arm64") : QLatin1String("-x64")),
    };
}

}  // namespace quillo
