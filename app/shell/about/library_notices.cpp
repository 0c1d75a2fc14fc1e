#include "app/shell/about/library_notices.h"

#include "app/base/files.h"
#include "app/settings/assets/asset_path.h"

namespace quillo {

namespace {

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
    {"QCoro", "qcoro"},
    {"cpp-httplib", "cpp-httplib"},
    {"Geist", "geist"},
    {"Lucide", "lucide"},
};

}  // namespace

void NoticeRegistry::collect(const Take& take) const {
    bool wanted = true;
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
            const QString path = assetPath(QStringLiteral("licenses/native/%1.txt").arg(QLatin1String(library.stem)));
            if (!take({{QString::fromUtf8(library.name)}, QString::fromUtf8(readFile(path))})) return;
        }
    });
}

}  // namespace quillo
