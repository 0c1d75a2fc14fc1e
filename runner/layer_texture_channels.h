#pragma once

#include "platform/channels/method_channel.h"
#include "platform/textures/texture_registrar.h"
#include "runner/layer_texture_manager.h"
#include "runner/sample_texture.h"

namespace quillo {

/// Serves "vantor.texture/layers", which shows layers of the engine's store as textures, and
/// "vantor.texture/sample", which tries a single one.
class LayerTextureChannels {
public:
    explicit LayerTextureChannels(platform::Messenger& messenger);

    platform::TextureRegistrar& registrar() { return registrar_; }

private:
    platform::MethodReply handleLayerTextureCall(const platform::MethodCall& call);
    platform::MethodReply handleSampleTextureCall(const platform::MethodCall& call);

    platform::TextureRegistrar registrar_;
    LayerTextureManager layers_;
    MyTextureWin sample_;
    platform::MethodChannel layerChannel_;
    platform::MethodChannel sampleChannel_;
};

}  // namespace quillo
