// play_rig FILE: plays all that an exported runtime model holds, head turns, expressions, keys and clips, one after the
// other, and prints what each moves, shows and hides.
// play_rig FILE LAYER: plays the first clip and prints how far that layer moves; then turns the head aside and back, and
// prints how the point of the layer that swings most comes to rest.
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "native/rigbridge.h"

enum { kSettled = 60 };  // frames until nothing moves any more

// Advances by sixtieths of a second and stops at the first failed frame. The callers pass that 0
// up to main, which prints the model's last error. A count of 0 succeeds without a frame.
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
    // Compares single coordinates, not distances: a vertex moved by (3, 4) counts as 4. Missing
    // vertex lists give 0.
    for (int32_t i = 0; rest && now && i < 2 * count; ++i) most = fmaxf(most, fabsf(now[i] - rest[i]));
    return most;
}

static int isVisible(CoreModel* model, int32_t layer) {
    CoreLayerAppearance look;
    memset(&look, 0, sizeof look);
    // A layer whose look cannot be read counts as hidden.
    return Core_LayerAppearance(model, layer, &look) == kCoreOk && look.visible;
}

enum { kMostLayers = 4096 };
// Indexed by position in the file, not by layer id. playAll fills it before anything is driven;
// layers past the limit are neither recorded nor printed.
static char visibleAtRest[kMostLayers];

static void printChanges(CoreModel* model, const char* kind, const char* name) {
    printf("%s %s\n", kind, name);
    for (int32_t i = 0; i < Core_LayerCount(model) && i < kMostLayers; ++i) {
        const int32_t layer = Core_LayerId(model, i);
        const float moved = furthestMove(model, layer);
        const int visible = isVisible(model, layer);
        // Smaller moves would print as 0.0.
        if (moved >= 0.05f) printf("  %s: %.1f\n", Core_LayerName(model, layer), moved);
        // Compared with the rest state, not with the previous printout, so a layer that stays
        // hidden through two turns is listed for both.
        if (visible != visibleAtRest[i])
            printf("  %s: %s\n", Core_LayerName(model, layer), visible ? "shown" : "hidden");
    }
}

static int turnHead(CoreModel* model) {
    static const struct {
        const char* name;
        float yaw, pitch;
    } kTurns[] = {{"left", -0.5f, 0}, {"right", 0.5f, 0}, {"up", 0, -0.5f}, {"down", 0, 0.5f}};
    // Without head poses there is nothing to turn, which counts as success.
    if (Core_PoseLayerCount(model) == 0) return 1;
    for (int i = 0; i < 4; ++i) {
        if (Core_SetHeadDirection(model, kTurns[i].yaw, kTurns[i].pitch, 0) != kCoreOk) return 0;
        // Each turn starts from the one before it; settling first keeps the swing out of the
        // printed numbers.
        if (!playFrames(model, kSettled)) return 0;
        printChanges(model, "head", kTurns[i].name);
    }
    // Faces ahead again, so that what follows is measured without a turned head.
    return Core_SetHeadDirection(model, 0, 0, 0) == kCoreOk && playFrames(model, kSettled);
}

static int setExpressions(CoreModel* model) {
    for (int32_t i = 0; i < Core_ExpressionCount(model); ++i) {
        const char* id = Core_ExpressionId(model, i);
        if (Core_SetExpressionWhole(model, id, 1) != kCoreOk || !playFrames(model, kSettled)) return 0;
        printChanges(model, "expression", Core_ExpressionName(model, id));
        // Taken back and settled before the next one, or their moves would add up.
        if (Core_SetExpressionWhole(model, id, 0) != kCoreOk || !playFrames(model, kSettled)) return 0;
    }
    return 1;
}

static int pressKeys(CoreModel* model) {
    for (int32_t i = 0; i < Core_ParameterCount(model); ++i) {
        const char* id = Core_ParameterId(model, i);
        // With ease 0 the value is there at once, so the settling time serves only what reacts to
        // it.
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
        // A clip of 1000 ms gets 30 + 1 = 31 frames. The extra frame makes up for the cut fraction
        // and gives even an empty clip one update.
        if (!playFrames(model, (int)(Core_ClipDurationMs(model, id) * 0.5f * 60 / 1000) + 1)) return 0;
        printChanges(model, "clip", Core_ClipName(model, id));
        if (Core_StopClip(model, id) != kCoreOk || !playFrames(model, kSettled)) return 0;
    }
    return 1;
}

// The first layer of that name in file order wins. With -1 no vertices are found, so printTurn
// fails and the program ends with 2.
static int32_t layerNamed(CoreModel* model, const char* name) {
    for (int32_t i = 0; i < Core_LayerCount(model); ++i)
        if (!strcmp(Core_LayerName(model, Core_LayerId(model, i)), name)) return Core_LayerId(model, i);
    return -1;
}

// Six frames are a tenth of a second.
enum { kStep = 6 };  // frames from one printed number to the next

static int printClip(CoreModel* model, int32_t layer, const char* clip) {
    // Runs a fifth of a second past the end, to show what follows the clip: 1000 ms give 72
    // frames, hence 12 numbers.
    const int frames = (int)(60 * (Core_ClipDurationMs(model, clip) / 1000 + 0.2f));
    if (Core_PlayClip(model, clip, 1, 0, 0, 0, NULL, 0) != kCoreOk) return 0;
    printf("%s:", Core_ClipName(model, clip));
    for (int frame = 0; frame < frames; frame += kStep) {
        if (!playFrames(model, kStep)) return 0;
        printf(" %.1f", furthestMove(model, layer));
    }
    printf("\n");
    return 1;
}

// In a fifth of a second: what hangs on the head swings when it turns, and is only set down where it jumps.
static int moveHead(CoreModel* model, float from, float to) {
    enum { kFrames = 12 };
    for (int i = 1; i <= kFrames; ++i) {
        // Starts at i = 1, so the first frame already turns the head, and ends exactly on the
        // target: from 0 to 1 the steps are 1/12, 2/12 and so on up to 1.
        const float yaw = from + (to - from) * (float)i / kFrames;
        if (Core_SetHeadDirection(model, yaw, 0, 0) != kCoreOk || !playFrames(model, 1)) return 0;
    }
    return 1;
}

// The vertex that is now furthest from where it settles; -1 when there is none.
static int32_t findSwingingVertex(CoreModel* model, int32_t layer) {
    int32_t count = 0, found = -1;
    const float* place = Core_LayerVertices(model, layer, &count);
    const size_t size = 2 * sizeof(float) * (size_t)count;
    float* const before = place && count > 0 ? malloc(size) : NULL;
    if (!before) return -1;
    // A copy is needed because the library's list holds only until the next frame.
    memcpy(before, place, size);
    // After four seconds the layer is taken to be at rest, and its place then is the one to
    // compare with.
    if (playFrames(model, 4 * kSettled)) {
        // Below any distance, so that a layer that does not move at all still yields vertex 0.
        float most = -1;
        place = Core_LayerVertices(model, layer, &count);
        for (int32_t i = 0; i < count; ++i) {
            // Only x counts, as the head turns sideways and printTurn prints x as well. Of equal
            // distances the first is kept.
            if (fabsf(place[2 * i] - before[2 * i]) <= most) continue;
            most = fabsf(place[2 * i] - before[2 * i]);
            found = i;
        }
    }
    free(before);
    return found;
}

static int printTurn(CoreModel* model, int32_t layer) {
    if (!moveHead(model, 0, 1)) return 0;
    // This also lets the turned head settle, so the way back starts from rest.
    const int32_t vertex = findSwingingVertex(model, layer);
    if (vertex < 0 || !moveHead(model, 1, 0)) return 0;
    printf("head:");
    for (int frame = 0; frame < 4 * kSettled; frame += kStep) {
        int32_t count = 0;
        // Keeps its sign, so a swing past the rest position shows as a change of sign. The first
        // number is taken just as the head arrives; 40 follow each other over four seconds.
        printf(" %.1f", Core_LayerVertices(model, layer, &count)[2 * vertex] -
                            Core_LayerRestVertices(model, layer, &count)[2 * vertex]);
        if (!playFrames(model, kStep)) return 0;
    }
    printf("\n");
    return 1;
}

static int playLayer(CoreModel* model, int32_t layer) {
    if (Core_ClipCount(model) && !printClip(model, layer, Core_ClipId(model, 0))) return 0;
    return printTurn(model, layer);
}

static int playAll(CoreModel* model) {
    // What the model does by itself at the start must be over before visibility is recorded as the
    // rest state.
    if (!playFrames(model, kSettled)) return 0;
    for (int32_t i = 0; i < Core_LayerCount(model) && i < kMostLayers; ++i)
        visibleAtRest[i] = (char)isVisible(model, Core_LayerId(model, i));
    // Stops at the first part that fails. Each part puts back what it set, so the next one starts
    // near rest.
    return turnHead(model) && setExpressions(model) && pressKeys(model) && playClips(model);
}

int main(int count, char** arguments) {
    CoreModel* model = count > 1 ? Core_LoadFromFile(arguments[1], NULL) : NULL;
    if (!model) {
        fprintf(stderr, "%s\n", count > 1 ? Core_LastError(NULL) : "usage: play_rig FILE [LAYER]");
        return 1;
    }
    const int played = count > 2 ? playLayer(model, layerNamed(model, arguments[2])) : playAll(model);
    // Read before the unload, since the text belongs to the model. The program returns 1 when
    // nothing was loaded and 2 when playing failed.
    if (!played) fprintf(stderr, "%s\n", Core_LastError(model));
    Core_Unload(model);
    return played ? 0 : 2;
}
