// Plays an exported runtime model: play_rig FILE. Turns its first parameter up and prints how far each layer moves.
#include <math.h>
#include <stdio.h>

#include "native/rigbridge.h"

static float furthestMove(CoreModel* model, int32_t layer) {
    int32_t count = 0;
    float most = 0;
    const float* rest = Core_LayerRestVertices(model, layer, &count);
    const float* now = Core_LayerVertices(model, layer, &count);
    for (int32_t i = 0; rest && now && i < 2 * count; ++i) most = fmaxf(most, fabsf(now[i] - rest[i]));
    return most;
}

int main(int count, char** arguments) {
    CoreModel* model = count > 1 ? Core_LoadFromFile(arguments[1], NULL) : NULL;
    if (!model) {
        fprintf(stderr, "%s\n", count > 1 ? Core_LastError(NULL) : "usage: play_rig FILE");
        return 1;
    }
    if (Core_SetParameter(model, Core_ParameterId(model, 0), 1, 0) != kCoreOk) return 2;
    for (int frame = 0; frame < 60; ++frame) {
        if (Core_Update(model, 1 / 60.0f) != kCoreOk) return 3;
    }
    for (int32_t i = 0; i < Core_LayerCount(model); ++i) {
        const int32_t layer = Core_LayerId(model, i);
        printf("%s: %.1f\n", Core_LayerName(model, layer), furthestMove(model, layer));
    }
    Core_Unload(model);
    return 0;
}
