/*
 * Checks the JSON forms of the tracker's records, mostly by a round trip: text is read into a
 * record, written again and compared with the original as text. That pins the order of the keys
 * and the format of the numbers as well as the values. The other tests fix which gaps are forgiven
 * and which values throw JsonError.
 */
#include <gmock/gmock.h>

#include "app/tracker/model/tracked_keyframe.h"

using namespace quillo;

namespace {

// Works for records with a toJson() member. TrackerFrame is written by a free function, so its
// test makes the trip by hand.
template <class Record>
std::string rewritten(const char* text) {
    return jsonText(readJson<Record>(parseJson(text)).toJson()).toStdString();
}

TEST(TrackerFrame, CompactFormComesBack) {
    // "jawOpen" stands before "a" on purpose: output with sorted keys would fail the comparison.
    const char* text =
        R"({"t":40,"bs":{"jawOpen":0.5,"a":1.0},"tx":[1.0,2.0,3.0,4.0,5.0,6.0,7.0,8.0,9.0,10.0,11.0,12.0,13.0,14.0,15.0,16.0],)"
        R"("pc":[[1.0,2.0,3.0]],"label":"smile"})";
    const TrackerFrame frame = trackerFrameFromCompactJson(parseJson(text));
    EXPECT_EQ(jsonText(trackerFrameToCompactJson(frame)).toStdString(), text);
}

TEST(TrackerFrame, ForgivesWhatOlderTrackersSent) {
    const auto read = [](const char* text) { return trackerFrameFromCompactJson(parseJson(text)); };
    EXPECT_EQ(read(R"({"bs":{"a":1}})"), TrackerFrame{}) << "no time: the empty frame";
    // Null is treated like a missing value. As "t" is there, this takes the full path through the
    // reader and must still end up equal to the empty frame.
    EXPECT_EQ(read(R"({"t":null,"bs":null,"tx":null,"pc":null,"label":null})"), TrackerFrame{});
    EXPECT_EQ(read(R"({"t":0,"pc":[[1,2],[1,2,3],"x"]})").points, (std::vector<TrackerFrame::Point>{{1, 2, 3}}));
    // In turn: no object, a fraction for a whole number of milliseconds, text for a shape's value,
    // and 2 of the 16 numbers.
    for (const char* wrong : {"[]", R"({"t":1.5})", R"({"t":1,"bs":{"a":"b"}})", R"({"t":1,"tx":[1,2]})"})
        EXPECT_THROW(read(wrong), JsonError) << wrong;
}

// The first text has every optional part, and a layer with an empty list of deltas. The second has
// neither "rigState" nor "cagePose", which must stay absent and not come back as null.
TEST(TrackedKeyframe, ComesBackWithAllThatWasCaptured) {
    for (
        const char* text : {
            R"({"id":"k1","tracking":{"id":"m","name":"M","source":"phone","blendshapes":{},"pointCloud":[],)"
            R"("headTransform":[1.0,0.0,0.0,0.0,0.0,1.0,0.0,0.0,0.0,0.0,1.0,0.0,0.0,0.0,0.0,1.0],"timestamp":7},)"
            R"("rigState":{"capturedAt":9,"layers":{"3":{"layerId":3,"translation":[1.0,2.0],"scale":1.5,"opacity":0.5}}},)"
            R"("cagePose":{"name":"P","layerCageDeltas":{"3":[[1.0,2.0]],"4":[]},"layerOpacity":{"3":0.5},)"
            R"("layerVisibility":{"3":false},"layerBlendMode":{"3":"multiply"}}})",
            R"({"id":"k2","tracking":{"id":"m","name":"M","source":"","blendshapes":{},"pointCloud":[],)"
            R"("headTransform":[1.0,0.0,0.0,0.0,0.0,1.0,0.0,0.0,0.0,0.0,1.0,0.0,0.0,0.0,0.0,1.0],"timestamp":0}})",
        })
        EXPECT_EQ(rewritten<TrackedKeyframe>(text), text);
}

TEST(CalibrationPair, ReadsWithoutDeltasButNotWithWrongOnes) {
    const CalibrationPair pair = readJson<CalibrationPair>(parseJson(R"({"name":"A","input":{"t":1}})"));
    EXPECT_TRUE(pair.layerCageDeltas.empty());
    EXPECT_EQ(pair.input.time, 1);
    for (const char* wrong : {R"({"name":"A"})", R"({"input":[]})", R"({"input":{},"layerCageDeltas":{"x":[]}})",
                              R"({"input":{},"layerCageDeltas":{"1":[["a",2]]}})"})
        EXPECT_THROW(readJson<CalibrationPair>(parseJson(wrong)), JsonError) << wrong;
}

}  // namespace
