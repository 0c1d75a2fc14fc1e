#pragma once

#include <QDateTime>
#include <QString>

namespace quillo {

struct PublicUserOut;

/// "3 B", "12 KB", "1.5 MB", "2.00 GB" in the user's language; 1 KB are 1024 bytes.
QString formatByteSize(qint64 bytes);

/// "2025-03-01 09:30" in local time.
QString formatDateTime(const QDateTime& time);

/// "Noor Azul · @noor", or "@noor" for somebody without a name.
QString personText(const PublicUserOut& person);

/// What a delivery or a group's file is, by its kind's name.
QString kindText(const QString& kind);

}  // namespace quillo
