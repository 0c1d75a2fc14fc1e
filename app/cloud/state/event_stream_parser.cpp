/*
 * Collects bytes into lines and lines into events, keeping the unfinished rest between calls, so a
 * piece may break off anywhere. Field lines fill in id, kind and data, and an empty line hands
 * them to the callback as one event. The id outlives its event, while kind and data start afresh.
 */
#include "app/cloud/state/event_stream_parser.h"

#include <stdexcept>

#include <QUtf8StringView>

#include "app/base/json.h"

namespace quillo {

namespace {

// A ref that isn't a string is given as its JSON text, so 42 becomes "42". Broken data gives an
// empty ref, and the event is still told.
QString refOf(const QByteArray& data) {
    try {
        const Json json = data.isEmpty() ? Json() : parseJson(data);
        if (!json.is_object() || !json.contains("ref") || json["ref"].is_null()) return {};
        const Json& ref = json["ref"];
        return ref.is_string() ? ref.get<QString>() : QString::fromUtf8(jsonText(ref));
    } catch (const JsonError&) {
        return {};
    }
}

}  // namespace

void EventStreamParser::read(QByteArrayView piece, const std::function<void(const CloudEvent&)>& tell) {
    for (const char letter : piece) {
        // The two halves of "\r\n" may come in different pieces. Taken as a line end of its own,
        // the "\n" would make an empty line and finish the event too early.
        const bool isSecondHalfOfLineEnd = letter == '\n' && lineEndedWithReturn_;
        lineEndedWithReturn_ = letter == '\r';
        if (isSecondHalfOfLineEnd) continue;
        if (letter != '\n' && letter != '\r') line_ += letter;
        else readLine(tell);
    }
}

void EventStreamParser::readLine(const std::function<void(const CloudEvent&)>& tell) {
    const QByteArray line = std::exchange(line_, {});
    // Checked on the whole line, since a piece may end in the middle of a character.
    if (!QUtf8StringView(line).isValidUtf8()) throw std::runtime_error("the event stream is no UTF-8 text");
    if (line.isEmpty()) {
        const CloudEvent event{id_, std::exchange(kind_, {}), refOf(std::exchange(data_, {}))};
        hasData_ = false;
        if (!event.kind.isEmpty()) tell(event);
        return;
    }
    const qsizetype colon = line.indexOf(':');
    if (colon <= 0) return;  // a comment, or a field without a value
    const QByteArray field = line.first(colon);
    const QByteArray value = line.sliced(colon + (line.mid(colon + 1, 1) == " " ? 2 : 1));
    if (field == "id") {
        bool isNumber = false;
        const qint64 id = value.toLongLong(&isNumber);
        if (isNumber) id_ = id;
    } else if (field == "event") {
        kind_ = QString::fromUtf8(value);
    } else if (field == "data") {
        // The flag makes an empty first line count: "data:" and then "data: x" join to "\nx".
        data_ += hasData_ ? '\n' + value : value;
        hasData_ = true;
    }
}

}  // namespace quillo
