/*
 * Tests the PNG decoder on small files built by hand, on a picture encoded by Qt, and on broken
 * input, then the way of depth pictures into the store. The helper struct builds a file around
 * given filtered rows, so a test can choose the filter, colour type and faulty fields itself.
 * Random numbers come from fixed seeds, so a failure repeats on the next run.
 */
#include "app/files/depth/depth_png.h"

#include <random>

#include <QBuffer>
#include <QCoroTask>
#include <QImage>
#include <QtEndian>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/files/depth/depth_maps.h"

using namespace quillo;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// "crc?" fills the four bytes of the checksum, which the decoder steps over without comparing.
QByteArray chunk(const char* type, const QByteArray& data) {
    const quint32 length = qToBigEndian(quint32(data.size()));
    return QByteArray(reinterpret_cast<const char*>(&length), 4) + type + data + "crc?";
}

struct Png {
    int depth = 8;
    int colorType = 0;
    int interlace = 0;
    QByteArray rows{};  // each with its filter first
    int width = 1;
    int height = 1;

    QByteArray bytes(int pieces = 1) const {
        const quint32 sides[] = {qToBigEndian(quint32(width)), qToBigEndian(quint32(height))};
        const char rest[] = {char(depth), char(colorType), 0, 0, char(interlace)};
        // qCompress() puts four bytes with the length before the zlib stream, and a PNG has no
        // place for them.
        const QByteArray data = qCompress(rows).sliced(4);
        // The tEXt chunk makes sure that the decoder passes over chunks it doesn't use.
        QByteArray png = "\x89PNG\r\n\x1A\n" + chunk("IHDR", QByteArray(reinterpret_cast<const char*>(sides), 8) + QByteArray(rest, 5)) + chunk("tEXt", "hello");
        // Adding 1 keeps the step above zero and the number of chunks at or below `pieces`: 10
        // bytes in 3 pieces are cut into 4, 4 and 2.
        const qsizetype size = data.size() / pieces + 1;
        for (qsizetype at = 0; at < data.size(); at += size) png += chunk("IDAT", data.mid(at, size));
        return png + chunk("IEND", {});
    }
};

// In the last case Sub gives 1 and 2 + 1 = 3, Up gives 1 + 1 = 2 and 2 + 3 = 5. Average gives 1 +
// 2 / 2 = 2 and 2 + (2 + 5) / 2 = 5, with the halves rounded down, and Paeth gives 1 + 2 = 3 and 2
// + 5 = 7.
TEST(DepthPng, DecodesEveryFilterAndColorType) {
    const struct {
        Png png;
        QByteArray rgba;
    } cases[] = {
        {{.rows = QByteArray("\0\xC8", 2)}, "c8c8c8ff"},
        {{.colorType = 4, .rows = QByteArray("\0\1\2", 3)}, "01010102"},
        {{.colorType = 2, .rows = QByteArray("\0\1\2\3", 4)}, "010203ff"},
        {{.colorType = 6, .rows = QByteArray("\0\1\2\3\4", 5)}, "01020304"},
        // Sub, Up, Average, Paeth over two grey pixels a row
        {{.rows = QByteArray("\1\1\2" "\2\1\2" "\3\1\2" "\4\1\2"), .width = 2, .height = 4},
         "010101ff" "030303ff" "020202ff" "050505ff" "020202ff" "050505ff" "030303ff" "070707ff"},
    };
    for (const auto& [png, rgba] : cases) {
        EXPECT_EQ(decodeDepthPng(png.bytes()).rgba.toHex(), rgba);
        EXPECT_EQ(decodeDepthPng(png.bytes(3)).rgba.toHex(), rgba) << "in pieces";
    }
}

TEST(DepthPng, AgreesWithAnotherDecoder) {
    QImage image(61, 47, QImage::Format_RGBA8888);
    std::mt19937 random(1);
    // The factors keep each channel below 256 (at most 240, 230 and 212), and alpha runs from 128
    // to 227, so the picture is never opaque.
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) image.setPixelColor(x, y, QColor(x * 4, y * 5, (x + y) * 2, 128 + int(random() % 100)));
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    image.save(&file, "PNG");
    const DepthPixels pixels = decodeDepthPng(file.data());
    ASSERT_EQ(pixels.rgba.size(), image.sizeInBytes());
    // The image can be compared as one block because rows of four-byte pixels have no padding in a
    // QImage.
    EXPECT_EQ(pixels.rgba, QByteArrayView(image.constBits(), image.sizeInBytes()));
}

// The sides of -1 are read as 4294967295 and fail the size check. The 60000 by 60000 picture
// passes it, but its stream is far too short. The cut at 60 bytes falls inside the IDAT data,
// which begins at 58: 8 for the signature, 25 for IHDR, 17 for tEXt and 8 for length and type.
TEST(DepthPng, RefusesOtherFiles) {
    const QByteArray row("\0\1", 2);
    const std::pair<QByteArray, const char*> cases[] = {
        {"GIF89a", "not a PNG"},
        {Png{.depth = 16, .rows = row}.bytes(), "depth PNG must be 8-bit and not interlaced (bit depth 16, interlace 0)"},
        {Png{.interlace = 1, .rows = row}.bytes(), "depth PNG must be 8-bit and not interlaced (bit depth 8, interlace 1)"},
        {Png{.colorType = 3, .rows = row}.bytes(), "unsupported PNG colour type 3"},
        {Png{.rows = "\5\1"}.bytes(), "bad PNG filter 5"},
        {Png{.rows = row, .height = 2}.bytes(), "the depth PNG is damaged"},
        {Png{.rows = row, .width = 60000, .height = 60000}.bytes(), "the depth PNG is damaged"},
        {Png{.rows = row, .width = -1, .height = -1}.bytes(), "no usable size"},
        {Png{.rows = row}.bytes().left(60), "ends early"},
    };
    for (const auto& [png, message] : cases) EXPECT_THAT([&] { decodeDepthPng(png); }, ThrowsMessage<DepthPngError>(HasSubstr(message)));

    const QByteArray whole = Png{.colorType = 6, .rows = QByteArray("\4\1\2\3\4", 5).repeated(4), .height = 4}.bytes(2);
    std::mt19937 random(5);
    // Each round replaces one byte of a fresh copy. Decoding may succeed or throw DepthPngError;
    // another exception or a crash fails the test. The pixels aren't compared, as some changes
    // still leave a readable file.
    for (int round = 0; round < 20000; ++round) {
        QByteArray bytes = whole;
        bytes[qsizetype(random() % quint64(bytes.size()))] = char(random());
        try {
            decodeDepthPng(bytes);
        } catch (const DepthPngError&) {
        }
    }
}

TEST(DepthMaps, GoIntoTheStore) {
    DepthStore store;
    // Layer 4 has a number where an object belongs. It must still get its picture, with an empty
    // hash.
    const Json manifest = parseJson(R"({"encoder":"vits","layers":{"3":{"sourceHash":"abc"},"4":7}})");
    const QByteArray png = Png{.rows = QByteArray("\0\1", 2)}.bytes();
    const std::map<int, QByteArray> pngs = {{3, png}, {4, png}};
    finish(installBundleDepthMaps(store, manifest, pngs));
    ASSERT_EQ(store.layers().size(), 2u);
    EXPECT_EQ(store.layers().at(3).sourceHash, "abc");
    EXPECT_EQ(store.layers().at(4).sourceHash, "");
    EXPECT_EQ(store.layers().at(3).image.pixelColor(0, 0), QColor(1, 1, 1));
    EXPECT_EQ(store.bake()->encoder, "vits");
}

}  // namespace
