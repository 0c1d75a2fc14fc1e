#pragma once

class QUrl;

namespace quillo::platform {

/// Opens an address, a file or a folder (QUrl::fromLocalFile) in the user's program for it. False
/// when the system has none to hand it to.
bool openUrl(const QUrl& url);

}  // namespace quillo::platform
