/*
 * Reads tracker clips from JSON text that arrives in pieces, and hands on each frame as soon as it
 * closes, so a long clip is never held whole. PieceIterator feeds the parser and fetches the next
 * piece when one is used up. ClipReader gets the parser's events and keeps a stack of places that
 * decides what each value means. The two share the counter kept: fetching raises it, and the
 * reader sets it to 0 when nothing unfinished is held, which limits the length of a frame. Wrong
 * input ends in an exception, after earlier frames may already have been taken.
 */
#include "app/files/tracker/clip_json.h"

#include <iterator>

#include "app/base/json_record.h"

namespace quillo {

namespace {

constexpr qsizetype kLongestFrame = 4 << 20;  // bytes; one of 1,220 points has some 70,000

/// The characters of a text that comes in pieces.
class PieceIterator {
public:
    // Lies outside the iterator, so that copies of an iterator share one position. The bytes of
    // rest belong to the caller and have to last until more is called again.
    struct Source {
        const std::function<QByteArrayView()>& more;
        QByteArrayView rest{};
        qsizetype kept = 0;  // bytes that came since the reader could let go of all that it holds

        bool isAtEnd() {
            if (!rest.isEmpty()) return false;
            // Checked before the next piece is fetched, so a frame can pass the limit by up to one
            // piece before it fails.
            if (kept > kLongestFrame) throw JsonError("a frame is too long");
            rest = more();
            kept += rest.size();
            // An empty piece means the end of the text, so more must not return one in between.
            return rest.isEmpty();
        }
    };
    using iterator_category = std::input_iterator_tag;
    using value_type = char;
    using difference_type = std::ptrdiff_t;
    using pointer = const char*;
    using reference = const char&;

    explicit PieceIterator(Source* source) : source_(source) {}  // null stands for the end

    // Fetches nothing: the comparison with the end has to come first, since it is what brings in
    // the next piece.
    reference operator*() const { return *source_->rest.data(); }
    PieceIterator& operator++() {
        source_->rest = source_->rest.sliced(1);
        return *this;
    }
    friend bool operator==(const PieceIterator& a, const PieceIterator& b) {
        return (!a.source_ || a.source_->isAtEnd()) == (!b.source_ || b.source_->isAtEnd());
    }

private:
    Source* source_;
};

/// What trackerFrameFromCompactJson() reads, beside the points.
bool isKnown(std::string_view key) { return key == "t" || key == "bs" || key == "tx" || key == "pc" || key == "label"; }

/// Follows the text from value to value. Of a frame it keeps what is known but the points as JSON, which
/// trackerFrameFromCompactJson() reads; the points are nearly the whole text, and would take far longer that way.
class ClipReader final : public nlohmann::json_sax<Json> {
public:
    ClipReader(ClipForm form, qsizetype& kept, const std::function<void(TrackerFrame)>& take)
        : form_(form), kept_(kept), take_(take) {}

    std::optional<QString> name;

    bool null() override { return value(nullptr); }
    bool boolean(bool truth) override { return value(truth); }
    bool number_integer(number_integer_t number) override { return this->number(number); }
    bool number_unsigned(number_unsigned_t number) override { return this->number(number); }
    bool number_float(number_float_t number, const string_t&) override { return this->number(number); }
    bool string(string_t& text) override { return value(std::move(text)); }
    bool binary(binary_t&) override { return false; }
    bool key(string_t& text) override {
        key_ = std::move(text);
        return true;
    }
    bool start_object(std::size_t) override { return begin(Json::object()); }
    bool start_array(std::size_t) override { return begin(Json::array()); }
    bool end_object() override { return end(); }
    bool end_array() override { return end(); }
    bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception& error) override {
        throw damagedJson(error);
    }

private:
    enum class Place { record, frames, frame, value, points, point, elsewhere };

    template <class Number>
    bool number(Number number) {
        // Numbers in a point skip the Json value that others are made into; there are far more of
        // them than of anything else.
        if (places_.empty() || places_.back() != Place::point) return value(number);
        if (coordinateCount_ < 3) point_[coordinateCount_] = double(number);
        // Counts on past three, though further numbers aren't stored.
        ++coordinateCount_;
        return true;
    }

    bool value(Json value) {
        // Nothing is open, so the whole text is a single value such as 5.
        if (places_.empty()) throwJsonType("frames", value);
        switch (places_.back()) {
            case Place::record:
                kept_ = 0;
                if (key_ == "name" && !value.is_null()) name = readJson<QString>(value);
                if (key_ == "frames" && !value.is_null()) throwJsonType("a list", value);
                break;
            case Place::frames: throwJsonType("a frame", value);
            case Place::frame:
                if (isKnown(key_)) add(std::move(value));
                break;
            case Place::value: add(std::move(value)); break;
            case Place::point: addStrange(value); break;
            case Place::points: break;
            case Place::elsewhere:
                // The place at 1 tells the two cases apart: elsewhere means a skipped member of
                // the record, while a skipped value in a frame has frames there and still counts
                // towards the frame's length.
                if (places_[1] == Place::elsewhere) kept_ = 0;  // in no frame
                break;
        }
        return true;
    }

    bool begin(Json empty) {
        places_.push_back(enter(std::move(empty)));
        return true;
    }
    Place enter(Json empty) {
        if (places_.empty()) {
            // A record has to be an object and a list an array; the other way round is refused.
            if (empty.is_object() != (form_ == ClipForm::record)) throwJsonType("frames", empty);
            return form_ == ClipForm::record ? Place::record : Place::frames;
        }
        switch (places_.back()) {
            case Place::record:
                if (key_ != "frames") return Place::elsewhere;
                if (!empty.is_array()) throwJsonType("a list", empty);
                return Place::frames;
            case Place::frames:
                if (!empty.is_object()) throwJsonType("a frame", empty);
                frame_ = std::move(empty);
                open_ = {&frame_};
                points_.clear();
                return Place::frame;
            case Place::frame:
                if (!isKnown(key_)) return Place::elsewhere;
                // A "pc" that is no array goes on as an ordinary value, for
                // trackerFrameFromCompactJson() to judge.
                if (key_ == "pc" && empty.is_array()) return Place::points;
                [[fallthrough]];
            // The pointer stays good while this value is open, because nothing is added to its
            // parent until it closes.
            case Place::value: open_.push_back(&add(std::move(empty))); return Place::value;
            case Place::points:
                coordinateCount_ = 0;
                strange_ = nullptr;
                return empty.is_array() ? Place::point : Place::elsewhere;
            // A list or object inside a point counts as one coordinate, and its contents are
            // skipped.
            case Place::point: addStrange(empty); return Place::elsewhere;
            case Place::elsewhere: break;
        }
        return Place::elsewhere;
    }

    bool end() {
        const Place place = places_.back();
        places_.pop_back();
        if (place == Place::value) {
            open_.pop_back();
        } else if (place == Place::point && coordinateCount_ > 2) {
            // [1, "x", 3] fails here. [1, "x"] is too short for a point and is dropped, and in [1,
            // 2, 3, "x"] the fourth isn't looked at.
            if (!strange_.is_null()) throwJsonType("a number", strange_);
            points_.push_back(point_);
        } else if (place == Place::frame) {
            TrackerFrame frame = trackerFrameFromCompactJson(frame_);
            // The exchange also empties points_. Without "t" the frame keeps the points that
            // trackerFrameFromCompactJson() gave it.
            if (frame_.contains("t")) frame.points = std::exchange(points_, {});
            take_(std::move(frame));
            kept_ = 0;
        }
        return true;
    }

    Json& add(Json value) {
        Json& parent = *open_.back();
        if (parent.is_array()) {
            parent.push_back(std::move(value));
            return parent.back();
        }
        // The few known keys of a frame are looked up, so a repeated one replaces the value before
        // it.
        if (&parent == &frame_) return parent[key_] = std::move(value);
        // Not looked up, which would take minutes among hundreds of thousands: of two with one name the last counts anyway.
        return parent.get_ref<Json::object_t&>().emplace_back(std::move(key_), std::move(value)).second;
    }
    /// No number: a failure if the point turns out to be one.
    void addStrange(const Json& value) {
        // A null in strange_ means that nothing strange was seen, so a null in the text is kept as
        // the word "null".
        if (coordinateCount_++ < 3) strange_ = value.is_null() ? Json("null") : value;
    }

    const ClipForm form_;
    qsizetype& kept_;
    const std::function<void(TrackerFrame)>& take_;
    std::vector<Place> places_;  // what is open, from the outside in
    std::string key_;
    Json frame_;
    // The innermost is last, and add() puts values into it. The first is frame_, a member whose
    // address doesn't change.
    std::vector<Json*> open_;  // in the frame
    std::vector<TrackerFrame::Point> points_;
    TrackerFrame::Point point_{};
    std::size_t coordinateCount_ = 0;
    Json strange_;
};

}  // namespace

std::optional<QString> readClipJson(ClipForm form, const std::function<QByteArrayView()>& more,
                                    const std::function<void(TrackerFrame)>& take) {
    PieceIterator::Source source{more};
    ClipReader reader(form, source.kept, take);
    // The result isn't needed, since parse_error throws instead of returning false.
    Json::sax_parse(PieceIterator(&source), PieceIterator(nullptr), &reader);
    return reader.name;
}

std::vector<TrackerFrame> readFrameList(QByteArrayView text) {
    std::vector<TrackerFrame> frames;
    // Gives the whole text the first time and an empty piece, the end, the second. A list longer
    // than kLongestFrame still passes, because the limit is checked when more is asked for and the
    // last frame has set the counter to 0 by then.
    readClipJson(
        ClipForm::list, [&] { return std::exchange(text, {}); },
        [&](TrackerFrame frame) { frames.push_back(std::move(frame)); });
    return frames;
}

}  // namespace quillo
