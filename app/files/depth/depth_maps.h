#pragma once

#include "app/base/task.h"
#include "app/stage/model/depth/depth_store.h"

namespace quillo {

/// Depth pictures by layer id from their PNGs. Throws DepthPngError when one doesn't decode. For background work.
std::map<int, LayerDepth> decodeDepthMaps(const std::map<int, QByteArray>& pngs, const std::map<int, QString>& sourceHashes);

/// Puts the depth pictures of a project into the store, unless that is cleared or gone by then. Nothing happens
/// when there are none. Throws DepthPngError or JsonError.
Task<> installBundleDepthMaps(DepthStore& store, Json manifest, std::map<int, QByteArray> pngs);

}  // namespace quillo
