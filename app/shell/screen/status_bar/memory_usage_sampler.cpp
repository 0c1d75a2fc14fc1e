#include "app/shell/screen/status_bar/memory_usage_sampler.h"

#include <cmath>

#include <QImage>

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/common_messages.h"

namespace quillo {

namespace {

template <class T>
qint64 bytesOf(const std::vector<T>& list) {
    return qint64(list.size() * sizeof(T));
}

}  // namespace

MemoryUsage& MemoryUsage::operator+=(const MemoryUsage& other) {
    pixels += other.pixels;
    meshes += other.meshes;
    engine += other.engine;
    textures += other.textures;
    return *this;
}

MemoryUsage memoryUsageOf(const EditorContext& session) {
    MemoryUsage usage;
    for (const auto& [layer, record] : session.pixels.records()) {
        usage.pixels += record->pixels().raw.size() + record->pixels().compressed.size();
        if (const QImage* image = session.images.image(layer))
            usage.textures += 4 * qint64(image->width()) * image->height();
    }
    for (const auto& [layer, mesh] : session.document.meshes.all()) {
        usage.meshes +=
            bytesOf(mesh->vertices()) + bytesOf(mesh->uvs()) + bytesOf(mesh->indices()) + bytesOf(mesh->restVertices());
    }
    if (LiveEngine* engine = session.engine.engine())
        usage.engine = session.engine.bindings().Engine_RigMemoryBytes(engine);
    return usage;
}

qint64 MemorySnapshot::other() const {
    return std::max<qint64>(0, resident - sessions.pixels - sessions.meshes - sessions.engine);
}

void MemoryUsageSampler::start() {
    if (timer_.running()) return;
    timer_.start(std::chrono::seconds(1));
    runGuarded("MemoryUsageSampler", [this] { sample(); });
}

void MemoryUsageSampler::sample() {
    const std::vector<MemoryUsage> sessions = sources_.sessions();
    MemorySnapshot now{.resident = sources_.resident(), .peak = sources_.peak(), .sessionCount = int(sessions.size())};
    for (const MemoryUsage& session : sessions) now.sessions += session;
    if (latest_ == now) return;
    latest_ = now;
    notifyListeners();
}

QString formatBytes(qint64 bytes) {
    constexpr double kMega = 1 << 20;
    constexpr double kGiga = 1 << 30;
    if (double(bytes) < kGiga) return commonMessages().sizeMb(QString::number(std::lround(double(bytes) / kMega)));
    return commonMessages().sizeGb(QString::number(double(bytes) / kGiga, 'f', 1));
}

}  // namespace quillo
