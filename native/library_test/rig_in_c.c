// The engine from C: loads a rig, turns its head, plays a clip and lets a tracked face move it.
#include <stdio.h>

#include "native/rigbridge.h"

enum { kHeadLayer = 1, kFaceLayer = 2, kCloudFloats = 6, kFeatures = 2, kNodes = 4 };

// Two tracked faces (cloud points and features), and what the second one does to a cage.
static const float kCalmCloud[kCloudFloats] = {0, 0, 0, 1, 0, 0}, kCalmFeatures[kFeatures] = {0, 0};
static const float kSmileCloud[kCloudFloats] = {0, 0, 0, 1, 1, 0}, kSmileFeatures[kFeatures] = {0, 1};
static const float kRest[2 * kNodes], kSmile[2 * kNodes] = {0, -2, 0, -2, 0, -2, 0, -2};

// Learns both faces; returns how far the smile moves the first node then, where -2 would be perfect.
static float trainSmile(void) {
    static const int32_t nodeRegion[kNodes] = {0, 0, 1, 1};
    float deltas[2 * kNodes] = {0};
    LiveEngine* engine = Engine_Create();
    KernelExprAddKeyframe(engine, kCalmCloud, kCloudFloats, kCalmFeatures, kFeatures, kRest, 2 * kNodes);
    KernelExprAddKeyframe(engine, kSmileCloud, kCloudFloats, kSmileFeatures, kFeatures, kSmile, 2 * kNodes);
    KernelExprSetRegions(engine, nodeRegion, kNodes, 2, 2);
    printf("training error: %g px\n", KernelExprFitMetric(engine, 100));
    KernelExprPredict(engine, kSmileCloud, kCloudFloats, kSmileFeatures, kFeatures, deltas, 2 * kNodes);
    Engine_Destroy(engine);
    return deltas[1];
}

// Returns whether the layer has moved.
static int printVertices(CoreModel* model, int32_t layer) {
    int32_t count = 0, moved = 0;
    const float* rest = Core_LayerRestVertices(model, layer, &count);
    const float* now = Core_LayerVertices(model, layer, &count);
    printf("%s:", Core_LayerName(model, layer));
    for (int32_t i = 0; i < count; ++i) {
        printf(" (%g, %g)", now[2 * i], now[2 * i + 1]);
        moved |= now[2 * i] != rest[2 * i] || now[2 * i + 1] != rest[2 * i + 1];
    }
    printf("\n");
    return moved;
}

int main(int count, char** arguments) {
    CoreModel* model = count > 1 ? Core_LoadFromFile(arguments[1], NULL) : NULL;
    if (!model) {
        fprintf(stderr, "%s\n", count > 1 ? Core_LastError(NULL) : "usage: rig_in_c FILE");
        return 1;
    }
    int good = trainSmile() < -1;
    good &= Core_SetHeadDirection(model, 1, 0, 0) == kCoreOk;
    good &= Core_PlayClip(model, Core_ClipId(model, 0), 0.5f, 0, 0, 1, NULL, 0) == kCoreOk;
    good &= Core_PushKernelSample(model, Core_KernelSchemaId(model), kSmileFeatures, kFeatures, kSmileCloud,
                                  kCloudFloats) == kCoreOk;
    good &= Core_UpdateBegin(model, 0.25f) == kCoreOk;
    good &= Core_UpdateEnd(model, NULL) == kCoreOk;
    good &= printVertices(model, kHeadLayer);
    good &= printVertices(model, kFaceLayer);
    Core_Unload(model);
    return good ? 0 : 1;
}
