// play_rig FILE: plays all that an exported runtime model holds, head turns, expressions, keys and clips, one after the
// other, and prints what each moves, shows and hides.
// play_rig FILE LAYER: plays the first clip, then turns the head, and prints how far that layer is away from rest.
#include <math.h>
#include <stdio.h>
#include <string.h>

#include "native/rigbridge.h"

enum { kSettled = 60 };  // frames until nothing moves any more

static int playFrames(CoreModel* model, int count) {
    while (count-- > 0)
        if (Core_Update(model, 1 / 60.0f) != kCoreOk) return 0;
    return 1;
}

// In pixels of the layer.
static float furthestMove(CoreModel* model, int32_t layer) {
    int32_t count = 0;
    float most = 0;
    const float* rest = Core_LayerRestVertices(model, layer, &count);
    const float* now = Core_LayerVertices(model, layer, &count);
    for (int32_t i = 0; rest && now && i < 2 * count; ++i) most = fmaxf(most, fabsf(now[i] - rest[i]));
    return most;
}

static int isVisible(CoreModel* model, int32_t layer) {
    CoreLayerAppearance look;
    memset(&look, 0, sizeof look);
    return Core_LayerAppearance(model, layer, &look) == kCoreOk && look.visible;
}

enum { kMostLayers = 4096 };
static char visibleAtRest[kMostLayers];

static void printChanges(CoreModel* model, const char* kind, const char* name) {
    printf("%s %s\n", kind, name);
    for (int32_t i = 0; i < Core_LayerCount(model) && i < kMostLayers; ++i) {
        const int32_t layer = Core_LayerId(model, i);
        const float moved = furthestMove(model, layer);
        const int visible = isVisible(model, layer);
        if (moved >= 0.05f) printf("  %s: %.1f\n", Core_LayerName(model, layer), moved);
        if (visible != visibleAtRest[i])
            printf("  %s: %s\n", Core_LayerName(model, layer), visible ? "shown" : "hidden");
    }
}

static int turnHead(CoreModel* model) {
    static const struct {
        const char* name;
        float yaw, pitch;
    } kTurns[] = {{"left", -0.5f, 0}, {"right", 0.5f, 0}, {"up", 0, -0.5f}, {"down", 0, 0.5f}};
    if (Core_PoseLayerCount(model) == 0) return 1;
    for (int i = 0; i < 4; ++i) {
        if (Core_SetHeadDirection(model, kTurns[i].yaw, kTurns[i].pitch, 0) != kCoreOk) return 0;
        if (!playFrames(model, kSettled)) return 0;
        printChanges(model, "head", kTurns[i].name);
    }
    return Core_SetHeadDirection(model, 0, 0, 0) == kCoreOk && playFrames(model, kSettled);
}

static int setExpressions(CoreModel* model) {
    for (int32_t i = 0; i < Core_ExpressionCount(model); ++i) {
        const char* id = Core_ExpressionId(model, i);
        if (Core_SetExpressionWhole(model, id, 1) != kCoreOk || !playFrames(model, kSettled)) return 0;
        printChanges(model, "expression", Core_ExpressionName(model, id));
        if (Core_SetExpressionWhole(model, id, 0) != kCoreOk || !playFrames(model, kSettled)) return 0;
    }
    return 1;
}

static int pressKeys(CoreModel* model) {
    for (int32_t i = 0; i < Core_ParameterCount(model); ++i) {
        const char* id = Core_ParameterId(model, i);
        if (Core_SetParameter(model, id, 1, 0) != kCoreOk || !playFrames(model, kSettled)) return 0;
        printChanges(model, "key", Core_ParameterName(model, id));
        if (Core_SetParameter(model, id, 0, 0) != kCoreOk || !playFrames(model, kSettled)) return 0;
    }
    return 1;
}

// Each clip up to its middle.
static int playClips(CoreModel* model) {
    for (int32_t i = 0; i < Core_ClipCount(model); ++i) {
        const char* id = Core_ClipId(model, i);
        if (Core_PlayClip(model, id, 1, 0, 0, 1, NULL, 0) != kCoreOk) return 0;
        if (!playFrames(model, (int)(Core_ClipDurationMs(model, id) * 0.5f * 60 / 1000) + 1)) return 0;
        printChanges(model, "clip", Core_ClipName(model, id));
        if (Core_StopClip(model, id) != kCoreOk || !playFrames(model, kSettled)) return 0;
    }
    return 1;
}

static int32_t layerNamed(CoreModel* model, const char* name) {
    for (int32_t i = 0; i < Core_LayerCount(model); ++i)
        if (!strcmp(Core_LayerName(model, Core_LayerId(model, i)), name)) return Core_LayerId(model, i);
    return -1;
}

// Ten times a second.
static int printMoves(CoreModel* model, int32_t layer, float seconds) {
    const int frames = (int)(60 * seconds);
    for (int frame = 0; frame < frames; frame += 6) {
        if (!playFrames(model, 6)) return 0;
        printf(" %.1f", furthestMove(model, layer));
    }
    printf("\n");
    return 1;
}

static int playLayer(CoreModel* model, int32_t layer) {
    const char* clip = Core_ClipCount(model) ? Core_ClipId(model, 0) : NULL;
    if (clip) {
        printf("%s:", Core_ClipName(model, clip));
        if (Core_PlayClip(model, clip, 1, 0, 0, 0, NULL, 0) != kCoreOk) return 0;
        if (!printMoves(model, layer, Core_ClipDurationMs(model, clip) / 1000 + 0.2f)) return 0;
    }
    printf("head:");
    return Core_SetHeadDirection(model, 0.35f, 0, 0) == kCoreOk && printMoves(model, layer, 4);
}

static int playAll(CoreModel* model) {
    if (!playFrames(model, kSettled)) return 0;
    for (int32_t i = 0; i < Core_LayerCount(model) && i < kMostLayers; ++i)
        visibleAtRest[i] = (char)isVisible(model, Core_LayerId(model, i));
    return turnHead(model) && setExpressions(model) && pressKeys(model) && playClips(model);
}

int main(int count, char** arguments) {
    CoreModel* model = count > 1 ? Core_LoadFromFile(arguments[1], NULL) : NULL;
    if (!model) {
        fprintf(stderr, "%s\n", count > 1 ? Core_LastError(NULL) : "usage: play_rig FILE [LAYER]");
        return 1;
    }
    const int played = count > 2 ? playLayer(model, layerNamed(model, arguments[2])) : playAll(model);
    if (!played) fprintf(stderr, "%s\n", Core_LastError(model));
    Core_Unload(model);
    return played ? 0 : 2;
}
