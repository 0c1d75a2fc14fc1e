#pragma once

#include <QUrl>

namespace quillo {

/// Opens an http or https address in the user's browser; others are refused. False when nothing opened.
bool openUrlInBrowser(const QUrl& url);

/// The environment's VANTOR_APP_URL, else the address of the account's site.
QString webAppBaseUrl();
bool openWebApp();

}  // namespace quillo
