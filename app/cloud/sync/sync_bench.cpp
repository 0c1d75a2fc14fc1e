// A project of 1 GB on its way to the cloud: how soon it is known what changed, and what a whole push needs.

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>

#include "app/base/files.h"
#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/document/project/document_file_state.h"
#include "app/files/bundle/project_bench_testing.h"
#include "app/files/zip/zip_archive.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"
#include "platform/process/process_memory.h"

namespace quillo {
namespace {

constexpr int kLayers = 256;  // of 4 MB

/// Each layer differs from all others.
QByteArray layerPixels(int layer, int version) {
    // Only four textures are drawn, once per process and from a fixed seed; the layers take turns
    // with them, so layer 7 uses the last one.
    static const std::vector<QByteArray> drawn = [] {
        std::mt19937 random(1);
        std::vector<QByteArray> textures;
        for (int i = 0; i < 4; ++i)
            textures.push_back(inflateBytes(drawnTexture(random).compressed, 4 * 1024 * 1024, DeflateForm::raw));
        return textures;
    }();
    QByteArray pixels = drawn[std::size_t(layer) % drawn.size()];
    // The number in the first 16 bytes sets equal textures apart: layer 7 gets 7000 as version 0
    // and 7001 as version 1. Versions must stay below 1000, or they would run into the next
    // layer's numbers.
    pixels.replace(0, 16, QByteArray::number(layer * 1000 + version).rightJustified(16));
    return pixels;
}

// With -1 no layer is the changed one, and all are written as version 0.
QString savedProject(int changedLayer) {
    const QString path = benchFile(changedLayer < 0 ? "first.qilproject" : "second.qilproject");
    // A file that exists is used as it is, whichever layer was asked for. After a change to the
    // pixels or to the number of the changed layer, the old files have to be deleted.
    if (QFile::exists(path)) return path;
    ZipArchive archive;
    for (int layer = 0; layer < kLayers; ++layer)
        archive.addLater(QStringLiteral("textures/layer_%1.rgba").arg(layer),
                         [=] { return deflateBytes(layerPixels(layer, layer == changedLayer)); });
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    archive.write(file);
    return path;
}

// Sets the opening of a saved bundle against sha256sum on the same pixels, unpacked in one plain
// file.
void hashProject(benchmark::State& state) {
    const QString project = savedProject(-1);
    const QString raw = benchFile("raw");
    QFile file(raw);
    file.open(QIODevice::WriteOnly);
    for (int layer = 0; layer < kLayers; ++layer) file.write(layerPixels(layer, 0));
    // Closed before sha256sum reads it, as the last bytes might otherwise still be in the buffer.
    file.close();
    const auto sha256sum = [&] {
        QProcess sum;
        sum.setStandardOutputFile(QProcess::nullDevice());
        sum.start("sha256sum", {raw});
        // Without the -1 Qt would stop waiting after 30 seconds.
        sum.waitForFinished(-1);
    };
    compare(state, sha256sum, [&] { benchmark::DoNotOptimize(openSavedBundle(project, {})); });
    file.remove();
}
BENCHMARK(hashProject)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(5);

/// The service runs in a process of its own, so that only the studio's memory counts.
void pushProject(benchmark::State& state) {
    int count = 0;
    char name[] = "bench";
    char* arguments[] = {name, nullptr};
    QCoreApplication app(count, arguments);
    QProcess service;
    service.start(QCoreApplication::applicationDirPath() + "/../tests/test_cloud", {"0", "mira"});
    // The first line that the service prints holds its address after an equals sign, so nothing
    // can go on before that line is there.
    service.waitForReadyRead();
    const QString address = QString::fromUtf8(service.readLine()).trimmed().section('=', 1);

    const QString first = savedProject(-1);
    const QString second = savedProject(7);
    QTemporaryDir folder;
    const SecretFile file(folder.filePath("account"), "salt", platform::DataProtection(folder.filePath("key")));
    QilAccountService account(
        {.file = file,
         .openUrl =
             [&](const QUrl& page) {
                 // Stands in for the browser: curl opens the sign-in page as mira, and its exit
                 // code tells whether that worked.
                 return QProcess::execute("curl", {"-s", "-o", "/dev/null", page.toString() + "&handle=mira"}) == 0;
             },
         .baseUrl = address});
    finish(account.signIn());
    QilCloudService cloud({.account = account, .product = "studio", .version = "1.0.4"});
    AppDatabase database(folder.filePath("app.db"));
    PreferencesStore preferences(database);
    ProjectSyncService sync({cloud, database, preferences});
    DocumentFileState files;
    files.projectId = "local";
    finish(sync.createCloudProject(files, "Face"));

    // Gives the seconds that a push took, and in memory the highest growth over the start. The
    // timer fires only while finish() runs the event loop, and a peak between two samples, 5 ms
    // apart, goes unseen.
    const auto push = [&](const QString& path, qint64& memory) {
        const qint64 before = platform::residentMemory();
        QTimer sampler;
        QObject::connect(&sampler, &QTimer::timeout,
                         [&] { memory = std::max(memory, platform::residentMemory() - before); });
        sampler.start(5);
        QElapsedTimer clock;
        clock.start();
        sync.requestPush(files, path, true);
        finish(sync.waitIdle());
        return double(clock.elapsed()) / 1000;
    };
    for (auto _ : state) {
        qint64 firstMemory = 0, secondMemory = 0;
        state.counters["first_s"] = push(first, firstMemory);
        // -1 tells a push that failed from one that had nothing to upload.
        state.counters["first_uploads"] = sync.lastResult() ? sync.lastResult()->uploadedCount : -1;
        // Only the second push counts as the measured time. It needs the first before it, which
        // brings the unchanged layers to the server.
        state.SetIterationTime(push(second, secondMemory));
        state.counters["again_uploads"] = sync.lastResult() ? sync.lastResult()->uploadedCount : -1;
        state.counters["first_MB"] = double(firstMemory) / 1e6;
        state.counters["again_MB"] = double(secondMemory) / 1e6;
    }
    service.terminate();
    service.waitForFinished();
}
// One iteration, because in a second one the server would already have the parts of both files.
BENCHMARK(pushProject)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);

}  // namespace
}  // namespace quillo
