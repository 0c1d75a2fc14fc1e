/*
 * Checks the PNG writer, the size and turning of baked depth layers, and the model downloader
 * against a small HTTP server on this machine. The Download fixture points the model folder and
 * the download address at its own temporary folder and server through environment variables. A
 * download test sets the server's answer, waits for the download to end, and then looks at the
 * returned path, the error text, the folder or the count of requests.
 */
#include <numbers>

#include <QCoreApplication>
#include <QCoroTask>
#include <QDir>
#include <QFile>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/files/depth/depth_png.h"
#include "app/stage/depth/bake_layers.h"
#include "app/stage/depth/depth_model_downloader.h"
#include "app/stage/depth/png_writer.h"

namespace quillo {
namespace {

TEST(DepthPictures, keepTheColorsOfClearPixels) {
    // The first pixel has alpha 0 but colours of its own. The ninth byte is one more than 1 by 2
    // pixels need and must be left out.
    const uchar rgba[] = {1, 2, 3, 0, 4, 5, 6, 255, 99};
    const QByteArray png = writePngChunks(rgba, 1, 2);
    EXPECT_EQ(decodeDepthPng(png).rgba, QByteArray(reinterpret_cast<const char*>(rgba), 8));
    QImage read;
    EXPECT_TRUE(read.loadFromData(png, "PNG"));
    // 2 by 2 pixels need 16 bytes, and there are 9.
    EXPECT_THROW(writePngChunks(rgba, 2, 2), std::invalid_argument);
}

TEST(Bakes, haveAtMost1024Pixels) {
    EXPECT_EQ(bakeSizeFor({2048, 1000}), QSize(1024, 500));
    EXPECT_EQ(bakeSizeFor({800, 600}), QSize(800, 600));
    // In proportion the height would be 0.11; it is kept at 1 so that the picture isn't empty.
    EXPECT_EQ(bakeSizeFor({9000, 1}), QSize(1024, 1));
}

/// A layer that is turned by a quarter, so that its own right end is at the bottom of the document.
TEST(Bakes, areKeptInTheLayersOwnAxes) {
    QImage baked(9, 9, QImage::Format_RGBA8888);
    baked.fill(QColor(128, 255, 128, 10));  // everything leans down
    baked.setPixel(4, 7, qRgba(128, 255, 128, 200));  // and is near here
    const LayerDepth kept = finishBakedLayer(baked, std::numbers::pi / 2, {4.5, 4.5});
    // Pixel (4, 7) lies 3 below the centre. Below is the layer's own right, so it must land 3 to
    // the right of the centre, at (7, 4).
    const uchar* const pixel = kept.image.constScanLine(4) + 4 * 7;
    EXPECT_EQ(pixel[3], 200);
    EXPECT_EQ(pixel[0], 255);  // leans to the right
    EXPECT_NEAR(pixel[1], 127, 1);
    EXPECT_EQ(QByteArrayView(decodeDepthPng(kept.png).rgba),
              QByteArrayView(reinterpret_cast<const char*>(kept.image.constBits()), kept.image.sizeInBytes()));
}

/// Answers every request alike.
class ModelServer : public QTcpServer {
public:
    QByteArray answer;
    bool fallsSilent = false;  // after it
    int requests = 0;

    ModelServer() {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* const socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                if (!socket->readAll().contains("\r\n\r\n")) return;
                ++requests;
                socket->write(answer);
                // What was written still goes out before the connection closes. Without a
                // Content-Length, this close is what ends the body.
                if (!fallsSilent) socket->disconnectFromHost();
            });
        });
    }
};

struct Download : testing::Test {
    // The members exist before this body runs, so the server already listens when its port is
    // read.
    Download() {
        qputenv("APPDATA", folder.path().toUtf8());
        qputenv("VANTOR_MODEL_BASE_URL", "http://127.0.0.1:" + QByteArray::number(server.serverPort()));
    }
    QString get() { return valueOf(downloader.download(DepthEncoder::vits)); }
    // `announced` may differ from the real `size` of the body; without it the Content-Length is
    // left out.
    static QByteArray reply(const QByteArray& status, qint64 size, std::optional<qint64> announced) {
        QByteArray text = "HTTP/1.1 " + status + "\r\nConnection: close\r\n";
        if (announced) text += "Content-Length: " + QByteArray::number(*announced) + "\r\n";
        return text + "\r\n" + QByteArray(size, 'm');
    }

    QTemporaryDir folder;
    ModelServer server;
    DepthModelDownloader downloader;
    // In bytes, at a million per MB: a model of 100 MB gives 50,000,000. The tests take this as
    // the least size that passes for a model.
    const qint64 half = depthModelOf(DepthEncoder::vits).sizeMb * 500'000LL;
};

TEST_F(Download, refusesWhatIsNotAWholeModel) {
    // Two wrong statuses with a long enough body, a body one byte shorter than announced, and one
    // that is a byte below the least size.
    const QByteArray bad[] = {reply("404 Not Found", half, half), reply("206 Partial Content", half, half),
                              reply("200 OK", half, half + 1), reply("200 OK", half - 1, std::nullopt)};
    for (const QByteArray& answer : bad) {
        server.answer = answer;
        EXPECT_EQ(get(), QString()) << answer.left(40).toStdString();
        EXPECT_FALSE(downloader.lastError().isEmpty());
        EXPECT_TRUE(QDir(depthModelSearchDirs().front()).isEmpty());
    }
}

TEST_F(Download, givesUpOnASilentServerAndCanBeginAnother) {
    server.fallsSilent = true;
    DepthModelDownloader patient(std::chrono::milliseconds(50));
    // The server stalls before any header, in the midst of an announced body, and after a body
    // that only a close could end.
    for (const QByteArray& answer : {QByteArray(), reply("200 OK", 1000, half), reply("200 OK", half, std::nullopt)}) {
        server.answer = answer;
        EXPECT_EQ(valueOf(patient.download(DepthEncoder::vits)), QString());
        EXPECT_FALSE(patient.lastError().isEmpty());
        EXPECT_FALSE(patient.current());
    }
    EXPECT_EQ(server.requests, 3);
    EXPECT_TRUE(QDir(depthModelSearchDirs().front()).isEmpty());
}

TEST_F(Download, keepsAModelAndFetchesADamagedOneAgain) {
    server.answer = reply("200 OK", half, std::nullopt);
    const QString file = get();
    EXPECT_EQ(QFile(file).size(), half);
    EXPECT_EQ(findDepthModelFile(DepthEncoder::vits), file);
    EXPECT_EQ(downloader.progress(), 1);
    EXPECT_EQ(get(), file);
    EXPECT_EQ(server.requests, 1);

    // The distrusted file is hidden from the search until a new fetch puts one at the same path,
    // which counts again.
    distrustDepthModelFile(file);
    EXPECT_EQ(findDepthModelFile(DepthEncoder::vits), QString());
    EXPECT_EQ(get(), file);
    EXPECT_EQ(server.requests, 2);
    EXPECT_EQ(findDepthModelFile(DepthEncoder::vits), file);
}

}  // namespace
}  // namespace quillo
