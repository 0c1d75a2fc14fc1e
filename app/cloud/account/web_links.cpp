/*
 * Hands only http and https addresses that name a host to the platform, and finds the web app's
 * address.
 */
#include "app/cloud/account/web_links.h"

#include "platform/urls/open_url.h"

namespace quillo {

bool openUrlInBrowser(const QUrl& url) {
    const bool isWebAddress = url.scheme() == QLatin1String("https") || url.scheme() == QLatin1String("http");
    return isWebAddress && !url.host().isEmpty() && platform::openUrl(url);
}

// A variable that is set but empty counts as unset.
QString webAppBaseUrl() {
    const QString chosen = qEnvironmentVariable("VANTOR_APP_URL");
    return chosen.isEmpty() ? QStringLiteral("https://quillo.example") : chosen;
}

bool openWebApp() { return openUrlInBrowser(QUrl(webAppBaseUrl())); }

}  // namespace quillo
