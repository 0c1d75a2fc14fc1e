#pragma once

#include <functional>

#include <QByteArray>
#include <QByteArrayView>
#include <QString>

namespace quillo {

struct CloudEvent {
    qint64 id = 0;  // 0 when the stream has named none yet
    QString kind{};
    QString ref{};  // what it is about: an id, or empty

    bool operator==(const CloudEvent&) const = default;
};

/// Reads server-sent events out of a stream that comes in pieces.
class EventStreamParser {
public:
    /// Calls `tell` for each event that the piece completes. Throws std::runtime_error when the text is no UTF-8.
    void read(QByteArrayView piece, const std::function<void(const CloudEvent&)>& tell);

private:
    void readLine(const std::function<void(const CloudEvent&)>& tell);

    QByteArray line_;
    bool lineEndedWithReturn_ = false;
    qint64 id_ = 0;
    QString kind_;
    QByteArray data_;
    bool hasData_ = false;
};

}  // namespace quillo
