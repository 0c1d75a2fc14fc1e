/*
 * Knows the depth models: their files and sizes, where they are looked for, where they can be
 * fetched from and how the engine loads them. A set of distrusted paths, shared by the whole
 * process, links the users of these functions: a file that failed to load is entered there and is
 * no longer found, until a fresh download takes it out again. The set isn't kept on disk, so a
 * restart gives each file another chance.
 */
#include "app/stage/depth/depth_models.h"

#include <algorithm>
#include <set>

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include "app/base/app_data.h"
#include "app/base/background.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/stage_messages.h"

namespace quillo {

namespace {

// Created on first use. No lock protects the set, so the functions that use it have to be called
// from one thread.
std::set<QString>& distrusted() {
    static std::set<QString> paths;
    return paths;
}

}  // namespace

const DepthModelInfo& depthModelOf(DepthEncoder encoder) {
    // Indexed by the enum's value, so the rows must stand in the order of DepthEncoder. The
    // assertion below only catches a wrong number of rows, not a wrong order. A row with an empty
    // hash is downloaded without the hash check.
    static const DepthModelInfo models[] = {
        {QStringLiteral("depth_anything_v2_vits_518.onnx"), QStringLiteral("vits"), QStringLiteral("ViT-S"),
         QUILLO_DEPTH_LOW_MB, QUILLO_DEPTH_LOW_SHA256},
        {QStringLiteral("depth_anything_v2_vitb_518.onnx"), QStringLiteral("vitb"), QStringLiteral("ViT-B"), 390, {}},
        {QStringLiteral("depth_anything_v2_vitl_518.onnx"), QStringLiteral("vitl"), QStringLiteral("ViT-L"), 1340, {}},
        {QStringLiteral("depth_anything_3_mono_large_504.onnx"), QStringLiteral("da3_mono_large"),
         QStringLiteral("DA3-Mono-L"), QUILLO_DEPTH_HIGH_MB, QUILLO_DEPTH_HIGH_SHA256},
    };
    static_assert(std::size(models) == kEnumCount<DepthEncoder>);
    return models[std::size_t(encoder)];
}

bool isOffered(DepthEncoder encoder) { return std::ranges::find(kOfferedDepthEncoders, encoder) != std::end(kOfferedDepthEncoders); }

QString qualityLabelOf(DepthEncoder encoder) {
    // There is no default case, so that compilers can warn when an encoder is added without a
    // label. Two encoders share the highest label, so it can't serve to tell them apart.
    switch (encoder) {
        case DepthEncoder::vits: return commonMessages().low();
        case DepthEncoder::vitb: return stageMessages().medium();
        case DepthEncoder::vitl:
        case DepthEncoder::da3MonoLarge: return commonMessages().high();
    }
    return {};
}

// The order is the order of preference. The first folder is also where downloads are put and where
// users are told to place a file.
QStringList depthModelSearchDirs() {
    return {appDataFilePath(QStringLiteral("models")), QCoreApplication::applicationDirPath() + QStringLiteral("/models"),
            QDir::currentPath() + QStringLiteral("/../depth_model/onnx")};
}

QString findDepthModelFile(DepthEncoder encoder) {
    for (const QString& folder : depthModelSearchDirs()) {
        const QString path = folder + u'/' + depthModelOf(encoder).fileName;
        // Distrust goes by the exact text of the path, so callers must build it as here, from
        // folder, slash and file name. A distrusted copy in one folder doesn't hide a good one in
        // the next.
        if (QFileInfo(path).isFile() && !isDistrustedDepthModelFile(path)) return path;
    }
    return {};
}

std::vector<DepthEncoder> downloadedDepthEncoders() {
    std::vector<DepthEncoder> found;
    for (const DepthEncoder encoder : kOfferedDepthEncoders)
        if (!findDepthModelFile(encoder).isEmpty()) found.push_back(encoder);
    return found;
}

void distrustDepthModelFile(const QString& path) { distrusted().insert(path); }
void trustDepthModelFile(const QString& path) { distrusted().erase(path); }
bool isDistrustedDepthModelFile(const QString& path) { return distrusted().contains(path); }

QUrl depthModelUrl(DepthEncoder encoder) {
    // A variable that is set but empty counts too: it yields an empty address and so switches
    // downloads off, whatever was built in.
    const QString base = qEnvironmentVariableIsSet("VANTOR_MODEL_BASE_URL") ? qEnvironmentVariable("VANTOR_MODEL_BASE_URL")
                                                                            : QStringLiteral(QUILLO_DEPTH_MODEL_URL);
    return base.isEmpty() ? QUrl() : QUrl(base + u'/' + depthModelOf(encoder).fileName);
}

QString placeOfDepthModel(DepthEncoder encoder) {
    return stageMessages().lightNeedsDepthFile(depthModelOf(encoder).fileName,
                                               QDir::toNativeSeparators(depthModelSearchDirs().front()));
}

QString wayToDepth(DepthEncoder encoder) {
    const StageMessages say = stageMessages();
    // Any offered model that is installed will do here, not just the given one. Only when there is
    // none does it matter whether `encoder` can be fetched or has to be placed by hand.
    if (!downloadedDepthEncoders().empty()) return say.lightNeedsDepthPrecompute();
    if (!depthModelUrl(encoder).isEmpty()) return say.lightNeedsDepthFetch();
    return placeOfDepthModel(encoder);
}

Task<std::unique_ptr<DepthModelHandle>> openDepthModel(const EngineBindings& engine, QString path) {
    // Captures nothing and gets all it needs as arguments, as it runs on another thread. The
    // reason is asked for right after the failed call, before another call into the engine can
    // replace it.
    const auto load = [](decltype(&DepthModel_Load) load, decltype(&DepthModel_LastError) reason, const QByteArray& path) {
        const quint64 model = load(path.constData(), 1);
        if (!model) throw std::runtime_error(reason());
        return model;
    };
    const QByteArray bytes = path.toUtf8();
    const quint64 id =
        co_await runInBackground(load, engine.DepthModel_Load.pointer(), engine.DepthModel_LastError.pointer(), bytes);
    co_return std::make_unique<DepthModelHandle>(engine, id);
}

// Runs on the thread that drops the handle, so letting go of a model waits for the engine.
DepthModelHandle::~DepthModelHandle() { engine_.DepthModel_Destroy(id_); }

QString DepthModelHandle::providerName() const { return QString::fromUtf8(engine_.DepthModel_Provider(id_)); }

}  // namespace quillo
