/*
 * Turns the service's token answer into a TokenSet, with the lifetime in seconds made a point in
 * time by this machine's clock.
 */
#include "app/cloud/client/token_store.h"

#include "app/base/json_record.h"

namespace quillo {

TokenSet readTokenAnswer(const Json& answer) {
    const JsonRecord record(answer);
    const Json* device = record.value("device_id");
    const qint64 seconds = qint64(record.get<double>("expires_in"));
    return {.accessToken = record.get<QString>("access_token"),
            .refreshToken = record.get<QString>("refresh_token"),
            .expiresAt = QDateTime::currentDateTime().addSecs(seconds),
            .deviceId = !device               ? QString()
                        : device->is_string() ? device->get<QString>()
                                              : QString::fromUtf8(jsonText(*device))};
}

}  // namespace quillo
