/*
 * Gathers licence texts from the asset folder and passes them on one by one. The two register
 * functions only store collectors; the files are read when collect runs them. A false from the
 * receiver travels back through the collector, which stops its own loop, and through collect,
 * which skips the collectors after it.
 */
#include "app/shell/about/library_notices.h"

#include "app/base/files.h"
#include "app/settings/assets/asset_path.h"
#include "app/stage/depth/depth_models.h"

namespace quillo {

namespace {

// The order here is the order of the entries. A stem such as `zlib` leads to
// `licenses/native/zlib.txt`, so a new row needs a file of that name.
constexpr LibraryNotice kLibraries[] = {
    {"ONNX Runtime", "onnxruntime"},
    {"Eigen", "eigen"},
    {"JSON for Modern C++", "nlohmann-json"},
    {"yaml-cpp", "yaml-cpp"},
    {"zlib", "zlib"},
    {"libdeflate", "libdeflate"},
    {"SQLite", "sqlite"},
    {"OpenSSL", "openssl"},
    {"Qt", "qt"},
    {"FFmpeg", "ffmpeg"},
    {"QCoro", "qcoro"},
    {"cpp-httplib", "cpp-httplib"},
    {"Geist", "geist"},
    {"Lucide", "lucide"},
};

QString assetText(const QString& name) { return QString::fromUtf8(readFile(assetPath(name))); }

}  // namespace

void NoticeRegistry::collect(const Take& take) const {
    bool wanted = true;
    // Notes the receiver's answer on its way to the collector, since a collector itself returns
    // nothing.
    const Take relay = [&](NoticeEntry entry) { return wanted = take(std::move(entry)); };
    for (const Collector& collector : collectors_) {
        if (!wanted) return;
        collector(relay);
    }
}

std::span<const LibraryNotice> libraryNoticeTable() { return kLibraries; }

void registerLibraryNotices(NoticeRegistry& registry) {
    registry.addCollector([](const NoticeRegistry::Take& take) {
        for (const LibraryNotice& library : kLibraries) {
            const QString text = assetText(QStringLiteral("licenses/native/%1.txt").arg(QLatin1String(library.stem)));
            if (!take({{QString::fromUtf8(library.name)}, text})) return;
        }
    });
}

void registerModelNotices(NoticeRegistry& registry) {
    registry.addCollector([](const NoticeRegistry::Take& take) {
        // Read once per collection and appended to the attribution of each model.
        const QString license = assetText(QStringLiteral("licenses/apache-2.0.txt"));
        for (const DepthEncoder encoder : kOfferedDepthEncoders) {
            const DepthModelInfo& model = depthModelOf(encoder);
            const QString attribution =
                QStringLiteral("The depth model %1 (%2) is published by its authors under the Apache License, Version 2.0.")
                    .arg(model.displayName, model.fileName);
            if (!take({{model.displayName}, attribution + QStringLiteral("\n\n") + license})) return;
        }
    });
}

}  // namespace quillo
