/*
 * Turns method calls from the app into calls on the layer manager and the sample texture, and
 * their results into replies. Each handler first reads the loosely typed argument, a map for the
 * layers and a list for the sample, and answers bad-args before a texture is touched. Both owners
 * of textures register with the one registrar_ held here, from which the pictures are then
 * fetched. Pixels arrive in the call itself or come from the engine library through enginePixels.
 */
#include "runner/layer_texture_channels.h"

#include <cstdio>
#include <functional>

#include "native/rigbridge.h"
#include "platform/library/dynamic_library.h"
#include "runner/call_arguments.h"

namespace quillo {

using platform::MethodCall;
using platform::MethodReply;

namespace {

MethodReply badArguments(const char* message) {
    return MethodReply::error(QStringLiteral("bad-args"), QString::fromLatin1(message));
}

// A 32-bit integer; none for everything else.
std::optional<std::int32_t> read32(const QVariant& value) {
    // The round trip through 32 bits shows whether the value fits: 4294967301 would come back as
    // 5, so it is refused instead of naming layer 5.
    const auto integer = integerOf(value);
    if (!integer || *integer != qint64(std::int32_t(*integer))) return std::nullopt;
    return std::int32_t(*integer);
}

// The engine library is opened with the first picture that is asked of it.
const std::uint8_t* enginePixels(std::int32_t layer, std::int32_t* width, std::int32_t* height, std::int32_t* bytes) {
    // Both statics are set up once, on the first call, and in this order, since the function is
    // looked up in the library.
    static const platform::DynamicLibrary library(platform::programFolder() + QStringLiteral("/librigbridge.so"));
    static const auto getLayerPixels = library.function<decltype(GetLayerPixelsFFI)>("GetLayerPixelsFFI");
    return getLayerPixels(layer, width, height, bytes);
}

}  // namespace

// registrar_ is declared ahead of layers_ and sample_, so it outlives them; the layer manager
// still unregisters its textures there when it is destroyed. The channels are declared last and so
// go first.
LayerTextureChannels::LayerTextureChannels(platform::Messenger& messenger)
    : layers_(registrar_, enginePixels),
      sample_(registrar_),
      layerChannel_(messenger, QStringLiteral("vantor.texture/layers")),
      sampleChannel_(messenger, QStringLiteral("vantor.texture/sample")) {
    layerChannel_.setHandler([this](const MethodCall& call) { return handleLayerTextureCall(call); });
    sampleChannel_.setHandler([this](const MethodCall& call) { return handleSampleTextureCall(call); });
}

// Looks the method up by name in a table and runs its entry with the layer id. An argument that
// cannot be read as a map counts as an empty one, so methods that need a layer then answer
// bad-args.
MethodReply LayerTextureChannels::handleLayerTextureCall(const MethodCall& call) {
    const QVariantMap arguments = call.argument.toMap();
    const auto integer = [&](const char* key) { return read32(arguments.value(QString::fromLatin1(key))); };

    struct Method {
        const char* name;
        const char* expected;  // null: takes no argument
        std::function<MethodReply(std::int32_t layer)> run;
    };
    // Built anew for each call, because the entries capture this call's arguments by reference.
    const Method methods[] = {
        {"createLayerTexture", "Expected map with layerId, width, height",
         [&](std::int32_t layer) {
             const auto width = integer("width"), height = integer("height");
             if (!width || !height) return badArguments("Expected map with layerId, width, height");
             // A negative side becomes 0 instead of a huge unsigned number. For a new layer
             // CreateLayerTexture refuses that, and the reply is a success that carries -1.
             return MethodReply::success(
                 qint64(layers_.CreateLayerTexture(layer, std::uint32_t(std::max(0, *width)), std::uint32_t(std::max(0, *height)))));
         }},
        {"uploadLayerFromPsd", "Expected map with layerId",
         [&](std::int32_t layer) {
             layers_.UploadLayerFromPsd(layer);
             return MethodReply::success();
         }},
        {"uploadLayerFromBytes", "Expected map with layerId and bytes",
         [&](std::int32_t layer) {
             const QVariant value = arguments.value(QStringLiteral("bytes"));
             // toByteArray would also convert a text, so the type is checked first.
             if (value.typeId() != QMetaType::QByteArray) return badArguments("Expected map with layerId and bytes");
             const QByteArray bytes = value.toByteArray();
             // The span only borrows from bytes; the manager copies the pixels before it returns.
             layers_.UpdateLayerPixels(layer, {reinterpret_cast<const std::uint8_t*>(bytes.constData()), std::size_t(bytes.size())});
             layers_.PresentFrame(layer);
             return MethodReply::success();
         }},
        {"presentFrame", "Expected map with layerId",
         [&](std::int32_t layer) {
             layers_.PresentFrame(layer);
             return MethodReply::success();
         }},
        {"presentAllLayers", nullptr,
         [&](std::int32_t) {
             layers_.PresentAllLayers();
             return MethodReply::success();
         }},
        {"disposeLayerTexture", "Expected map with layerId",
         [&](std::int32_t layer) {
             layers_.DisposeLayerTexture(layer);
             return MethodReply::success();
         }},
        {"disposeAll", nullptr,
         [&](std::int32_t) {
             layers_.DisposeAll();
             return MethodReply::success();
         }},
        {"getTextureId", "Expected map with layerId",
         [&](std::int32_t layer) { return MethodReply::success(qint64(layers_.GetTextureId(layer))); }},
    };
    for (const Method& method : methods) {
        if (call.method != QLatin1String(method.name)) continue;
        // These methods ignore the layer, so the 0 has no meaning.
        if (!method.expected) return method.run(0);
        const auto layer = integer("layerId");
        return layer ? method.run(*layer) : badArguments(method.expected);
    }
    return MethodReply::notImplemented();
}

MethodReply LayerTextureChannels::handleSampleTextureCall(const MethodCall& call) {
    const QVariantList items = call.argument.toList();
    // Past the end of the list value() gives an invalid variant, so a list that is too short ends
    // in bad-args.
    const auto integer = [&](int index) { return read32(items.value(index)); };
    if (call.method == QLatin1String("create")) {
        const auto width = integer(0), height = integer(1);
        // Sides below 1 must stop here, as the casts below would turn -1 into 4294967295.
        if (!width || !height || *width < 1 || *height < 1) return badArguments("Expected [width, height]");
        return MethodReply::success(qint64(sample_.Create(std::uint32_t(*width), std::uint32_t(*height), 4, 43, 89)));
    }
    if (call.method == QLatin1String("setColor")) {
        const auto r = integer(0), g = integer(1), b = integer(2);
        if (!r || !g || !b) return badArguments("Expected [r, g, b]");
        sample_.SetColor(std::uint8_t(*r), std::uint8_t(*g), std::uint8_t(*b));
        return MethodReply::success();
    }
    return MethodReply::notImplemented();
}

}  // namespace quillo
