/*
 * Passes a URL to the desktop's handler, refusing empty or malformed ones beforehand.
 */
#include "platform/urls/open_url.h"

#include <QDesktopServices>
#include <QUrl>

namespace quillo::platform {

bool openUrl(const QUrl& url) {
    return url.isValid() && !url.isEmpty() && QDesktopServices::openUrl(url);
}

}  // namespace quillo::platform
