#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QStringList>
#include <QUrl>

#include "app/base/stage_enums.h"
#include "app/base/task.h"

namespace quillo {

class EngineBindings;

/// A neural model that sees depth in pictures.
struct DepthModelInfo {
    QString fileName;
    QString key;          // under which bakes are kept
    QString displayName;  // for the log and the notices
    int sizeMb;
    QByteArray sha256;  // in hexadecimal digits; empty when it isn't checked
};
const DepthModelInfo& depthModelOf(DepthEncoder encoder);

/// Those that artists can choose.
inline constexpr DepthEncoder kOfferedDepthEncoders[] = {DepthEncoder::vits, DepthEncoder::da3MonoLarge};
bool isOffered(DepthEncoder encoder);

/// "Low", "Medium" or "High".
QString qualityLabelOf(DepthEncoder encoder);

/// Where model files are looked for. New ones go to the first.
QStringList depthModelSearchDirs();
/// Empty when there is none. A file that didn't load counts as none.
QString findDepthModelFile(DepthEncoder encoder);
std::vector<DepthEncoder> downloadedDepthEncoders();
/// Has a model file fetched again.
void distrustDepthModelFile(const QString& path);
void trustDepthModelFile(const QString& path);
bool isDistrustedDepthModelFile(const QString& path);

/// Empty when no address is built in.
QUrl depthModelUrl(DepthEncoder encoder);
/// Where a model's file goes that can't be fetched.
QString placeOfDepthModel(DepthEncoder encoder);
/// How the artist gets to a drawing that light can fall on.
QString wayToDepth(DepthEncoder encoder);

/// A loaded model.
class DepthModelHandle {
public:
    DepthModelHandle(const EngineBindings& engine, quint64 id) : engine_(engine), id_(id) {}
    ~DepthModelHandle();
    DepthModelHandle(const DepthModelHandle&) = delete;
    DepthModelHandle& operator=(const DepthModelHandle&) = delete;

    quint64 id() const { return id_; }
    /// What it runs on.
    QString providerName() const;
    bool runsOnGpu() const { return providerName().contains(QLatin1String("Dml")); }

private:
    const EngineBindings& engine_;
    const quint64 id_;
};

/// Loads a model in the background, which takes seconds. Throws with the engine's reason when that can't be done.
Task<std::unique_ptr<DepthModelHandle>> openDepthModel(const EngineBindings& engine, QString path);

}  // namespace quillo
