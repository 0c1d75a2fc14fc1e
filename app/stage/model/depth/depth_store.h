#pragma once

#include <map>
#include <optional>

#include <QByteArray>
#include <QImage>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/stage/model/depth/depth_bake_info.h"

namespace quillo {

/// The depth picture of one layer.
struct LayerDepth {
    QImage image{};
    QByteArray png{};       // the same picture as projects keep it
    QString sourceHash{};   // of the layer pixels that it was made from; empty when unknown
};

/// The depth pictures of a document, by layer id, and earlier bakes that can be taken up again.
class DepthStore : public ChangeNotifier {
public:
    struct CachedBake {
        DepthBakeInfo info;
        std::map<int, QByteArray> pngs;
        std::map<int, QString> sourceHashes;
    };

    const std::map<int, LayerDepth>& layers() const { return layers_; }
    const std::optional<DepthBakeInfo>& bake() const { return bake_; }
    /// Why the last bake failed.
    const std::optional<QString>& errorText() const { return errorText_; }
    /// Null when there is no earlier bake of that encoder.
    const CachedBake* cached(const QString& encoder) const;

    /// Takes the place of the present bake, which goes to the cache.
    void applyLoaded(std::map<int, LayerDepth> layers, DepthBakeInfo bake);
    void stashCurrentBake();
    /// Leaves the document without depth; the present bake goes to the cache.
    void detach();
    void fail(QString errorText);
    void clear();

    /// The artist gave the document another relief, or none. Whoever applies one that wasn't loaded with it notifies.
    Signal<> edited;

    /// For work whose pictures are to come here: reads as dead once the store is gone or was cleared.
    WeakGuard watch() const { return guard_.watch(); }

private:
    LifetimeGuard guard_;
    std::map<int, LayerDepth> layers_;
    std::optional<DepthBakeInfo> bake_;
    std::optional<QString> errorText_;
    std::map<QString, CachedBake> cache_;
};

/// What a project tells of its depth pictures; none when there is no bake or no picture.
std::optional<Json> depthManifestToJson(const DepthStore& store);
std::map<int, QByteArray> depthPngsOf(const DepthStore& store);

}  // namespace quillo
