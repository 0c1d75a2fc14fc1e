/*
 * Runs the folder import on real files in a temporary folder and checks the layer tree, the pixels
 * and the texts of its failures. Sorting and resampling are also tested directly, with small
 * inputs whose results can be worked out by hand.
 */
#include "app/document/import/picture_folder.h"

#include <QDir>
#include <QFile>
#include <QImageReader>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "app/base/background.h"
#include "app/base/json.h"
#include "app/base/task_testing.h"
#include "app/document/import/decode_picture.h"
#include "app/document/import/natural_sort.h"
#include "app/document/import/resample.h"

namespace quillo {
namespace {

class PictureFolder : public testing::Test {
protected:
    /// A transparent picture with a coloured rectangle.
    void paint(const QString& path, QSize size, const QRect& rectangle, QColor color = Qt::red) {
        QImage image(size, QImage::Format_ARGB32);
        image.fill(Qt::transparent);
        // An empty rectangle `{}` has its bottom at -1, above its top at 0, so nothing is painted
        // and the picture stays fully transparent.
        for (int y = rectangle.top(); y <= rectangle.bottom(); ++y)
            for (int x = rectangle.left(); x <= rectangle.right(); ++x) image.setPixelColor(x, y, color);
        // For "eyes/left.png" the folder must be there before the picture can be saved.
        QDir(folder()).mkpath(QFileInfo(path).path());
        ASSERT_TRUE(image.save(folder() + "/" + path)) << path.toStdString();
    }
    QString folder() const { return folder_.path(); }
    // The text of the exception, or an empty one when the import succeeds.
    std::string failure() const {
        try {
            readPictureFolder(folder(), fallbackEnglishMessages());
        } catch (const std::exception& error) {
            return error.what();
        }
        return "";
    }

private:
    QTemporaryDir folder_;
};

TEST_F(PictureFolder, BecomesALayerTree) {
    paint("face.png", {40, 30}, {5, 7, 1, 1}, QColor(255, 0, 0, 128));
    // The ending in capitals must count as well.
    paint("eyes/right.PNG", {20, 20}, {10, 2, 4, 4});
    paint("eyes/left.v2.png", {20, 20}, {1, 1, 2, 3});
    // Gives no layer and no group, yet its height of 90 becomes the document's.
    paint("empty/nothing.png", {10, 90}, {});
    // Must be passed over, or the document would be 500 pixels wide.
    paint("notes.jpg", {500, 500}, {});

    const PictureImport import = readPictureFolder(folder(), fallbackEnglishMessages());
    EXPECT_EQ(import.document.width, 40);
    EXPECT_EQ(import.document.height, 90);

    struct Expected {
        int id;
        const char* name;
        QRect place;
    };
    // Sorted, the visible pictures are left, right and face, with the ids 1 to 3; the group gets 4
    // after them, though it is listed before its children. Its place holds both: x from 1 to 13
    // and y from 1 to 5, so 13 x 5.
    const Expected expected[] = {
        {4, "eyes", {1, 1, 13, 5}}, {1, "left.v2", {1, 1, 2, 3}}, {2, "right", {10, 2, 4, 4}}, {3, "face", {5, 7, 1, 1}}};
    std::vector<const LayerNode*> layers;
    forEachLayer(import.document.rootLayers, [&](LayerNode& layer) { layers.push_back(&layer); });
    ASSERT_EQ(layers.size(), std::size(expected));
    for (std::size_t i = 0; i < layers.size(); ++i) {
        EXPECT_EQ(layers[i]->id, expected[i].id);
        EXPECT_EQ(layers[i]->name, expected[i].name);
        EXPECT_EQ(QRect(layers[i]->x, layers[i]->y, layers[i]->width, layers[i]->height), expected[i].place);
    }
    EXPECT_EQ(pixelLayers(import.document.rootLayers).size(), 3u);
    EXPECT_EQ(import.pixels.size(), 3u);
    // Red 255 at alpha 128 is stored as 128, which is 0x80. The length is given because the text
    // holds zero bytes.
    EXPECT_EQ(*import.pixels.get(3), QByteArray("\x80\0\0\x80", 4));  // premultiplied
}

TEST_F(PictureFolder, ReadsWebp) {
    // 2 x 1 pixels, lossless: green and transparent
    const QByteArray webp = QByteArray::fromHex(
        "524946461c000000574542505650384c100000002f010000100f30ff11f31f8c8ce87f00");
    QFile file(folder() + "/a.webp");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(webp) == webp.size());
    file.close();
    const PictureImport import = readPictureFolder(folder(), fallbackEnglishMessages());
    EXPECT_EQ(import.document.width, 2);
    // The transparent pixel is cropped away, while the document keeps both in its width.
    EXPECT_EQ(*import.pixels.get(1), QByteArray("\0\xff\0\xff", 4));
}

TEST_F(PictureFolder, ReadsPicturesAboveQtsLimitInTheBackground) {
    // The check before decoding counts eight bytes a pixel, so this one counts as about 275 MB.
    QImage image(6000, 6000, QImage::Format_RGBA8888);  // 137 MB
    image.fill(Qt::blue);
    // Quality 100 means hardly any compression for a PNG, which makes saving quicker.
    ASSERT_TRUE(image.save(folder() + "/large.png", nullptr, 100));
    const int limit = QImageReader::allocationLimit();
    // The folder is taken by value, so the coroutine holds its own copy while it waits.
    const auto read = [](QString folder) -> Task<int> {
        const PictureImport import = co_await runInBackground(readPictureFolder, folder, fallbackEnglishMessages());
        co_return import.document.rootLayers.front()->width;
    };
    EXPECT_EQ(valueOf(read(folder())), 6000);
    // The limit holds for the whole program, so it must be back once the picture is read.
    EXPECT_EQ(QImageReader::allocationLimit(), limit);
}

// The steps build on each other: each adds a file to the same folder, and the failure it causes
// takes the place of the one before.
TEST_F(PictureFolder, SaysWhyItCantBeUsed) {
    const std::string path = folder().toStdString();
    paint("photo.jpg", {4, 4}, {});
    EXPECT_EQ(failure(), "No PNG files in " + path);
    paint("sub/a.png", {4, 4}, {});
    EXPECT_EQ(failure(), "Every PNG in " + path + " is empty");
    // One pixel wider than allowed; a single row at one bit a pixel keeps the file small.
    QImage wide(16385, 1, QImage::Format_Mono);
    wide.fill(1);
    ASSERT_TRUE(wide.save(folder() + "/sub/b.png"));
    EXPECT_EQ(failure(),
              "Layer \"b\" is a 16385×1 picture; a graphics card draws at most 16384 pixels per side. Choose a lower "
              "working resolution in Settings.");
    // Now two pictures fail. ".png" sorts before "sub/b.png", so its failure is the one reported.
    QFile broken(folder() + "/.png");
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly) && broken.write("no picture") > 0);
    broken.close();
    EXPECT_EQ(failure(), "Could not decode " + path + "/.png");
}

TEST(NaturalSort, CountsAsPeopleDo) {
    // "b002" and "b2" have the same value, so the spelling decides and "0" comes before "2". The
    // last number has more digits than a 64-bit integer can hold.
    EXPECT_EQ(naturalSort({"b10.png", "b2.png", "B1.png", "a/x", "b002.png", "b", "b99999999999999999999999.png"}),
              (QStringList{"a/x", "b", "B1.png", "b002.png", "b2.png", "b10.png", "b99999999999999999999999.png"}));
}

TEST(ResampleBilinear, SamplesPixelCentresAndRepeatsTheEdge) {
    const QByteArray pixels("\x00\x00\x00\x00\x64\x64\x64\x64", 8);  // 0 and 100, side by side
    const auto reds = [&](QSize wanted, QRectF part) {
        std::vector<int> values;
        const QByteArray result = resampleBilinear(pixels, {2, 1}, wanted, part);
        for (qsizetype i = 0; i < result.size(); i += 4) values.push_back(uchar(result[i]));
        return values;
    };
    EXPECT_EQ(reds({2, 1}, {0, 0, 1, 1}), (std::vector{0, 100}));
    // The samples lie at -0.25, 0.25, 0.75 and 1.25 pixels; the outer two are held at the edges, 0
    // and 1.
    EXPECT_EQ(reds({4, 1}, {0, 0, 1, 1}), (std::vector{0, 25, 75, 100}));
    // The middle half of the width is sampled at 0.5, between both pixels. Both rows lie above the
    // picture and repeat its only one.
    EXPECT_EQ(reds({1, 2}, {0.25, -3, 0.5, 1}), (std::vector{50, 50}));
    EXPECT_EQ(reds({2, 1}, {5, 0, 1, 1}), (std::vector{100, 100}));
    EXPECT_EQ(reds({1, 1}, {std::nan(""), 0, 1, 1}), (std::vector{100}));
    // Three pixels need 12 bytes, and there are 8.
    EXPECT_THROW(resampleBilinear(pixels, {3, 1}, {1, 1}, {0, 0, 1, 1}), std::invalid_argument);
}

}  // namespace
}  // namespace quillo
