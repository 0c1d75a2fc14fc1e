// The C interface of the engine library `rigbridge`.
//
// Handles. Opaque pointers (`CoreModel`, `LiveEngine`, `LiveBases`, `FfdBasisBuildResult`) and 64-bit ids
// (meshes, appearance models, pose models, clips, physics bodies, depth models, depth bakes) live from the call
// that made them to the call that frees them; nothing else frees them. An id is never used twice, and 0 is no id.
// A null handle or an unknown id is answered with the call's failure value and changes nothing.
//
// Results. `Core_` calls that act return a `CoreStatus`; `Core_LastError` then tells the reason. All other
// families report failure by their result alone: unless told otherwise 1 is success and 0 refusal, and a refused
// call changes nothing.
//
// Arrays and texts. Points are (x, y) pairs of floats, and a count of points counts pairs; other counts count
// elements. Texts are UTF-8 and end in NUL. The library keeps no pointer of its caller's. What it returns by
// pointer stays its own: copy it before the next call on the same object. An empty list is returned as null with
// count 0. "Affine" is six floats a, b, tx, c, d, ty: x' = a*x + b*y + tx, y' = c*x + d*y + ty.
//
// Threads. Calls on one handle come one after another; different handles may be used at the same time. A `Core_`
// or `Live_` call made while `Core_UpdateBegin`'s frame still runs waits for it. No call throws.
//
// Times are in seconds where a frame is advanced (`dt`), and in milliseconds where the name or comment says so.

#ifndef RIGBRIDGE_H
#define RIGBRIDGE_H

#include <stddef.h>
#include <stdint.h>

#if defined(__GNUC__)
#define RIGBRIDGE_API __attribute__((visibility("default")))
#else
#define RIGBRIDGE_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

typedef struct CoreModel CoreModel;                      // one loaded runtime model
typedef struct LiveEngine LiveEngine;                    // the solvers of one editing session
typedef struct LiveBases LiveBases;                      // dense bases copied out of a `LiveEngine`
typedef struct FfdBasisBuildResult FfdBasisBuildResult;  // a dense basis built from cage loops

enum CoreStatus {
    kCoreOk = 0,
    kCoreNullModel = 1,
    kCoreBadArgument = 2,     // missing text or array, NaN, negative count; for loads also an unreadable file
    kCoreNoModelFile = 3,     // the bytes are no runtime model file
    kCoreFailed = 4,          // a model file refused after its header, or a frame that failed
    kCoreUnknownName = 5,     // no layer, expression, parameter or clip of that id
    kCoreSchemaMismatch = 6,  // kernel data that does not fit the model's kernel fit
    kCoreKernelRefused = 7    // for example a model without a kernel fit
};

// Wherever a blend mode crosses the interface, it is one of these.
enum {
    kBlendNormal = 0,
    kBlendMultiply = 1,
    kBlendScreen = 2,
    kBlendAdd = 3,
    kBlendOverlay = 4,
    kBlendSoftLight = 5,
    kBlendHardLight = 6,
    kBlendColorDodge = 7,
    kBlendColorBurn = 8
};

// Wherever an easing crosses the interface or stands in a model file, it is one of these; any other is linear.
enum CoreEasing {
    kEaseLinear = 0,
    kEaseIn = 1,
    kEaseOut = 2,
    kEaseInOut = 3,
    kEaseHold = 4,
    kEaseExpIn = 5,
    kEaseExpOut = 6,
    kEaseOvershoot = 7,
    kEaseDoubleHit = 8  // there, back, and there again
};

// The version of runtime model files that are written now, and the newest that is read.
enum { kModelFileVersion = 5 };

// How a layer looks in the published frame.
typedef struct CoreLayerAppearance {
    float opacity;
    int32_t visible;         // 1 or 0
    int32_t blend;           // blend mode
    float x;                 // placement of the layer in document pixels
    float y;
    int32_t poseContextSet;  // 1 when a head pose reaches the layer; the five values below are 0 otherwise
    float poseDx;            // 60 times the pose direction
    float poseDy;
    float poseRoll;          // degrees
    float poseCentreX;       // centre of the pose layer as a fraction of the document's size
    float poseCentreY;
} CoreLayerAppearance;

enum { kCostOwn = 0, kCostChildComposition = 1, kCostMemberBindings = 2 };

// What one layer cost in the last frame.
typedef struct LayerCost {
    int32_t layer;
    int32_t stage;  // kCostOwn, ...
    float ms;
} LayerCost;

// How well a cage reproduces the vertices it was fitted to, in pixels.
typedef struct FfdFitStats {
    float rmsError;              // over the vertices that some control point moves
    float maxError;
    int32_t uninfluencedCount;   // vertices that no control point moves
    float maxUninfluenced;       // the farthest that one of those was asked to move
} FfdFitStats;

// ---- Core: loading, frames -----------------------------------------------------------------------------------
// Load a runtime model, set what drives it, advance it by a frame, read the moved layers.

// Version of this interface; never fails.
RIGBRIDGE_API int32_t Core_ApiVersion(void);
// Why the last call on this model failed; with null, why the last load or call without a model failed on this
// thread. Never null; a successful call leaves it as it is.
RIGBRIDGE_API const char* Core_LastError(const CoreModel* model);
// The loads return null on failure; `status` (may be null) receives the `CoreStatus`. The bytes may be freed after.
RIGBRIDGE_API CoreModel* Core_LoadFromMemory(const uint8_t* bytes, uint64_t size, int32_t* status);
RIGBRIDGE_API CoreModel* Core_LoadFromFile(const char* path, int32_t* status);
// Layers without a basis of their own take it from `bases` (may be null; stays the caller's).
RIGBRIDGE_API CoreModel* Core_LoadLiveModel(const uint8_t* bytes, uint64_t size, const LiveBases* bases,
                                            int32_t* status);
// Waits for a running frame, then frees the model; null is ignored.
RIGBRIDGE_API void Core_Unload(CoreModel* model);
// Advances the model by `dt` seconds (not negative) and publishes the frame.
RIGBRIDGE_API int32_t Core_Update(CoreModel* model, float dt);
// The same on the model's own thread: returns at once. `kCoreFailed` tells that the frame before it had failed.
RIGBRIDGE_API int32_t Core_UpdateBegin(CoreModel* model, float dt);
// Waits for that frame and publishes it. `lastFrameMs` (may be null) receives what the last frame took, in ms.
RIGBRIDGE_API int32_t Core_UpdateEnd(CoreModel* model, float* lastFrameMs);

// ---- Core: what the file holds -------------------------------------------------------------------------------
// Texts and lists stay valid until `Core_Unload`, or until a `Live_` call changes the layer. Outs are cleared
// first: counts and sizes to 0, ids to -1. Failure values: null for texts and lists, 0 for counts and flags, -1
// for ids.

RIGBRIDGE_API void Core_DocumentSize(CoreModel* model, int32_t* width, int32_t* height);

// Layers, by position in the file and then by layer id.
RIGBRIDGE_API int32_t Core_LayerCount(CoreModel* model);
RIGBRIDGE_API int32_t Core_LayerId(CoreModel* model, int32_t index);
RIGBRIDGE_API const char* Core_LayerName(CoreModel* model, int32_t layer);
// The layer's rectangle in document pixels.
RIGBRIDGE_API void Core_LayerDocumentSize(CoreModel* model, int32_t layer, int32_t* width, int32_t* height);
RIGBRIDGE_API const float* Core_LayerRestVertices(CoreModel* model, int32_t layer, int32_t* pointCount);
RIGBRIDGE_API const float* Core_LayerUvs(CoreModel* model, int32_t layer, int32_t* pointCount);
RIGBRIDGE_API const int32_t* Core_LayerIndices(CoreModel* model, int32_t layer, int32_t* indexCount);
RIGBRIDGE_API const float* Core_LayerCageRest(CoreModel* model, int32_t layer, int32_t* pointCount);
// nodeCount x vertexCount weights, one column of vertexCount per cage node.
RIGBRIDGE_API const float* Core_LayerBasis(CoreModel* model, int32_t layer, int32_t* nodeCount, int32_t* vertexCount);
// Pictures are RGBA8, rows top first; the count is in bytes.
RIGBRIDGE_API const uint8_t* Core_LayerTexturePixels(CoreModel* model, int32_t layer, int32_t* byteCount);
RIGBRIDGE_API void Core_LayerTextureSize(CoreModel* model, int32_t layer, int32_t* width, int32_t* height);
RIGBRIDGE_API const uint8_t* Core_LayerDepthPixels(CoreModel* model, int32_t layer, int32_t* byteCount);
// 1 when the layer has depth of its own or in its atlas.
RIGBRIDGE_API int32_t Core_LayerHasDepth(CoreModel* model, int32_t layer);
// -1 for a layer that lies in no atlas.
RIGBRIDGE_API int32_t Core_LayerAtlasIndex(CoreModel* model, int32_t layer);
// Four floats u0, v0, u1, v1: the layer's place in its atlas; 0, 0, 1, 1 for a picture of its own; else zeros.
RIGBRIDGE_API void Core_LayerAtlasRect(CoreModel* model, int32_t layer, float* rect);
RIGBRIDGE_API int32_t Core_AtlasCount(CoreModel* model);
RIGBRIDGE_API void Core_AtlasSize(CoreModel* model, int32_t index, int32_t* width, int32_t* height);
RIGBRIDGE_API const uint8_t* Core_AtlasPixels(CoreModel* model, int32_t index, int32_t* byteCount);
RIGBRIDGE_API const uint8_t* Core_AtlasDepthPixels(CoreModel* model, int32_t index, int32_t* byteCount);
// Layers with head poses.
RIGBRIDGE_API int32_t Core_PoseLayerCount(CoreModel* model);
RIGBRIDGE_API int32_t Core_PoseLayerId(CoreModel* model, int32_t index);

// Expressions, parameters and clips, by position and then by text id.
RIGBRIDGE_API int32_t Core_ExpressionCount(CoreModel* model);
RIGBRIDGE_API const char* Core_ExpressionId(CoreModel* model, int32_t index);
RIGBRIDGE_API const char* Core_ExpressionName(CoreModel* model, const char* id);
RIGBRIDGE_API int32_t Core_ParameterCount(CoreModel* model);
RIGBRIDGE_API const char* Core_ParameterId(CoreModel* model, int32_t index);
RIGBRIDGE_API const char* Core_ParameterName(CoreModel* model, const char* id);
RIGBRIDGE_API int32_t Core_ParameterRegion(CoreModel* model, const char* id);
RIGBRIDGE_API int32_t Core_ParameterSampleCount(CoreModel* model, const char* id);
RIGBRIDGE_API const float* Core_ParameterSamplePositions(CoreModel* model, const char* id, int32_t* pointCount);
RIGBRIDGE_API int32_t Core_ClipCount(CoreModel* model);
RIGBRIDGE_API const char* Core_ClipId(CoreModel* model, int32_t index);
RIGBRIDGE_API const char* Core_ClipName(CoreModel* model, const char* id);
RIGBRIDGE_API int32_t Core_ClipLayer(CoreModel* model, const char* id);
RIGBRIDGE_API int32_t Core_ClipLoops(CoreModel* model, const char* id);
RIGBRIDGE_API float Core_ClipDurationMs(CoreModel* model, const char* id);
RIGBRIDGE_API const int32_t* Core_ClipRegions(CoreModel* model, const char* id, int32_t* regionCount);

// Regions of the kernel fit, and what its samples are made of.
RIGBRIDGE_API int32_t Core_RegionCount(CoreModel* model);
RIGBRIDGE_API int32_t Core_RegionId(CoreModel* model, int32_t index);
// By region id; an empty text for a region without a name.
RIGBRIDGE_API const char* Core_RegionName(CoreModel* model, int32_t region);
// Null for a model without a kernel fit.
RIGBRIDGE_API const char* Core_KernelSchemaId(CoreModel* model);
RIGBRIDGE_API int32_t Core_KernelFeatureCount(CoreModel* model);
RIGBRIDGE_API const char* Core_KernelFeatureName(CoreModel* model, int32_t index);
RIGBRIDGE_API int32_t Core_KernelCloudPointCount(CoreModel* model);

// ---- Core: the published frame -------------------------------------------------------------------------------
// Lists stay valid until the next frame is published.

// Layer ids, bottom first.
RIGBRIDGE_API const int32_t* Core_DrawOrder(CoreModel* model, int32_t* count);
// Ids of the layers that the last published frame changed.
RIGBRIDGE_API const int32_t* Core_LayersChanged(CoreModel* model, int32_t* count);
// The layer's moved vertices, in its own pixels.
RIGBRIDGE_API const float* Core_LayerVertices(CoreModel* model, int32_t layer, int32_t* pointCount);
// How far each cage node stands from its rest position.
RIGBRIDGE_API const float* Core_LayerCageDeltas(CoreModel* model, int32_t layer, int32_t* pointCount);
// The layer's clip targets (layer ids).
RIGBRIDGE_API const int32_t* Core_LayerClipTargets(CoreModel* model, int32_t layer, int32_t* count);
// The affine from the layer's pixels to the document's; the identity on failure.
RIGBRIDGE_API void Core_LayerTransform(CoreModel* model, int32_t layer, float* affine);
RIGBRIDGE_API int32_t Core_LayerAppearance(CoreModel* model, int32_t layer, CoreLayerAppearance* appearance);
RIGBRIDGE_API float Core_GetParameter(CoreModel* model, const char* id);
RIGBRIDGE_API int32_t Core_ClipIsPlaying(CoreModel* model, const char* id);
// -1 while the clip does not play.
RIGBRIDGE_API float Core_ClipPlayheadMs(CoreModel* model, const char* id);
// 1 when a visible layer holds the document point; gives the topmost, and the region of its nearest cage node
// (-1 without one).
RIGBRIDGE_API int32_t Core_HitTest(CoreModel* model, float x, float y, int32_t* layer, int32_t* region);
// sampleCount x regionCount weights of the last kernel prediction.
RIGBRIDGE_API const float* Core_KernelLastWeights(CoreModel* model, int32_t* sampleCount, int32_t* regionCount);

// ---- Core: driving -------------------------------------------------------------------------------------------
// All return a `CoreStatus`; the effect shows in the next frame. A region list limits the effect to those regions
// of the kernel fit; an empty one means all.

// `ease` non-zero: the next frames move the parameter towards the value; 0: it is set at once.
RIGBRIDGE_API int32_t Core_SetParameter(CoreModel* model, const char* id, float value, int32_t ease);
RIGBRIDGE_API int32_t Core_SetParameterDirection(CoreModel* model, const char* id, float x, float y);
RIGBRIDGE_API int32_t Core_SetExpression(CoreModel* model, const char* id, float value, const int32_t* regions,
                                         int32_t regionCount);
// The expression as a whole, whatever regions it was limited to.
RIGBRIDGE_API int32_t Core_SetExpressionWhole(CoreModel* model, const char* id, float value);
// `weight` 0 to 1. A looping clip that already plays fades out instead.
RIGBRIDGE_API int32_t Core_PlayClip(CoreModel* model, const char* id, float weight, float fadeInMs, float fadeOutMs,
                                    int32_t loops, const int32_t* regions, int32_t regionCount);
RIGBRIDGE_API int32_t Core_StopClip(CoreModel* model, const char* id);
// Goes on from there, within the clip's duration; nothing for a clip that does not play.
RIGBRIDGE_API int32_t Core_SeekClip(CoreModel* model, const char* id, float timeMs);
RIGBRIDGE_API int32_t Core_SetGaze(CoreModel* model, float x, float y);
// `roll` in radians, here and wherever a direction is given.
RIGBRIDGE_API int32_t Core_SetHeadDirection(CoreModel* model, float yaw, float pitch, float roll);
// For the head poses of one layer alone.
RIGBRIDGE_API int32_t Core_SetPoseDirection(CoreModel* model, int32_t layer, float yaw, float pitch, float roll);
RIGBRIDGE_API int32_t Core_SetPhysicsEnabled(CoreModel* model, int32_t enabled);
// `layer` -1: every body; `strength` 0 to 1.
RIGBRIDGE_API int32_t Core_SetPhysicsStrength(CoreModel* model, int32_t layer, float strength);
RIGBRIDGE_API int32_t Core_SetPhysicsWind(CoreModel* model, float x, float y);
RIGBRIDGE_API int32_t Core_ResetToRest(CoreModel* model);
// One tracked face: features and cloud (x, y, z per point) as `schemaId` (`Core_KernelSchemaId`) orders them.
RIGBRIDGE_API int32_t Core_PushKernelSample(CoreModel* model, const char* schemaId, const float* features,
                                            int32_t featureCount, const float* cloud, int32_t cloudFloatCount);
// The same with the prediction's weights given: regionCount x sampleCount.
RIGBRIDGE_API int32_t Core_PushKernelWeights(CoreModel* model, const char* schemaId, const float* features,
                                             int32_t featureCount, const float* weights, int32_t regionCount,
                                             int32_t sampleCount);
RIGBRIDGE_API int32_t Core_ClearKernelSample(CoreModel* model);

// Without a model: how much each of `count` samples at the given points counts at (x, y). The weights sum to 1.
// Return `count`, or 0 with nothing written.
RIGBRIDGE_API int32_t Core_KeySampleWeights(const float* points, int32_t count, float x, float y, float* weights);
RIGBRIDGE_API int32_t Core_EyePoseWeights(const float* headPoints, const float* gazePoints, int32_t count,
                                          float headX, float headY, float gazeX, float gazeY, float* weights);

// ---- Live ----------------------------------------------------------------------------------------------------
// Keeps a loaded model in step with a document that is being edited. What is set shows in the next frame. Lists of
// cage points must hold exactly one point per cage node of the layer. 0 for a layer that the model does not know.

// Takes the running state of `source` over: clips, parameters, physics, gaze.
RIGBRIDGE_API int32_t Live_CarryOver(CoreModel* model, CoreModel* source);
RIGBRIDGE_API int32_t Live_SetAuthoredCage(CoreModel* model, int32_t layer, const float* deltas, int32_t pointCount);
// Holds the layer's cage whatever drives it; null lets go.
RIGBRIDGE_API int32_t Live_SetCageOverride(CoreModel* model, int32_t layer, const float* deltas, int32_t pointCount);
RIGBRIDGE_API int32_t Live_SetAuthoredAppearance(CoreModel* model, int32_t layer, float opacity, int32_t visible,
                                                 int32_t blend, const int32_t* clipTargets, int32_t clipTargetCount);
// Which of its looks head poses leave as they are without them, 1 or 0 each; at first none.
RIGBRIDGE_API int32_t Live_HoldLooks(CoreModel* model, int32_t layer, int32_t opacity, int32_t visible, int32_t blend);
// For a layer that rides on others: how much of its authored cage is mixed back in, 0 to 1.
RIGBRIDGE_API int32_t Live_SetChildBaseBlend(CoreModel* model, int32_t layer, float blend);
// Added to what such a layer takes from those others, and to the poses of a layer that has some; null clears it.
RIGBRIDGE_API int32_t Live_SetChildResidual(CoreModel* model, int32_t layer, const float* deltas, int32_t pointCount);
RIGBRIDGE_API int32_t Live_SetEyeQuery(CoreModel* model, int32_t layer, float headX, float headY, float gazeX,
                                       float gazeY);
// Position and pivot in pixels, rotation in radians.
RIGBRIDGE_API int32_t Live_SetLayerTransform(CoreModel* model, int32_t layer, int32_t x, int32_t y, float scaleX,
                                             float scaleY, float rotation, float pivotX, float pivotY);
// `record`: the payload of one PHYS chunk of file version 5 for this layer; null or size 0 removes its physics.
RIGBRIDGE_API int32_t Live_SetPhysics(CoreModel* model, int32_t layer, const uint8_t* record, int32_t size);
// `record`: the payload of one POSE chunk for this layer, which stays turned; null or size 0 removes its head poses.
RIGBRIDGE_API int32_t Live_SetHeadPoses(CoreModel* model, int32_t layer, const uint8_t* record, int32_t size);
// The direction that other layers see, without posing this one.
RIGBRIDGE_API int32_t Live_SetPoseContext(CoreModel* model, int32_t layer, float yaw, float pitch, float roll);
// Copies the cage deltas that the layer is evaluated with.
RIGBRIDGE_API int32_t Live_RigCage(CoreModel* model, int32_t layer, float* deltas, int32_t pointCount);
// The layer's vertices before physics; null for a layer without physics.
RIGBRIDGE_API const float* Live_RigVertices(CoreModel* model, int32_t layer, int32_t* pointCount);
// Copies up to `capacity` node positions (`points` may be null); returns how many nodes the layer's body has.
RIGBRIDGE_API int32_t Live_PhysicsNodes(CoreModel* model, int32_t layer, float* points, int32_t capacity);
// Three floats: yaw, pitch, roll (radians).
RIGBRIDGE_API int32_t Live_PoseDirection(CoreModel* model, int32_t layer, float* direction);
// What the layer takes from those it rides on or shares members with: `withPoses` 1 with pose overrides, 0 without.
RIGBRIDGE_API int32_t Live_ChildComposition(CoreModel* model, int32_t layer, int32_t withPoses, float* deltas,
                                            int32_t pointCount);
RIGBRIDGE_API const LayerCost* Live_LayerCosts(CoreModel* model, int32_t* count);

// ---- Engine, Frame -------------------------------------------------------------------------------------------
// The solvers of one editing session, and what they last made of each layer.

RIGBRIDGE_API LiveEngine* Engine_Create(void);
RIGBRIDGE_API void Engine_Destroy(LiveEngine* engine);
RIGBRIDGE_API void Engine_SetMesh(LiveEngine* engine, int32_t layer, const float* vertices, int32_t pointCount);
RIGBRIDGE_API const float* Engine_GetDeformedVertices(LiveEngine* engine, int32_t layer, int32_t* pointCount);
// Memory that the deformation bases and setups hold.
RIGBRIDGE_API int64_t Engine_RigMemoryBytes(LiveEngine* engine);
// The dense bases of those layers, as a set of the caller's; layers without one are left out. Never null.
RIGBRIDGE_API LiveBases* Engine_CopyLiveBases(LiveEngine* engine, const int32_t* layers, int32_t layerCount);
RIGBRIDGE_API void LiveBasesFree(LiveBases* bases);
// `Core_LoadLiveModel` with the engine's bases of those layers.
RIGBRIDGE_API CoreModel* Engine_LoadLiveModel(LiveEngine* engine, const uint8_t* bytes, uint64_t size,
                                              const int32_t* layers, int32_t layerCount, int32_t* status);
// Writes up to `capacity` ids of the layers changed since the last call, ascending; returns how many there were.
RIGBRIDGE_API int32_t Frame_ChangedLayers(LiveEngine* engine, int32_t* layers, int32_t capacity);
RIGBRIDGE_API const float* Frame_LayerVertices(LiveEngine* engine, int32_t layer, int32_t* pointCount);
RIGBRIDGE_API const float* Frame_LayerCageDeltas(LiveEngine* engine, int32_t layer, int32_t* pointCount);
// 0 without an appearance. What is not set reads as NaN (opacity) or -1. Every out may be null.
RIGBRIDGE_API int32_t Frame_LayerAppearance(LiveEngine* engine, int32_t layer, float* opacity, int32_t* visible,
                                            int32_t* blend, int32_t* clipTargets, int32_t clipCapacity,
                                            int32_t* clipCount);

// ---- KernelExpr ----------------------------------------------------------------------------------------------
// Learns which cage deltas belong to which tracked face. Order: keyframes, regions, local points, then train
// (`FitMetric`) or import a fit, then predict. Deltas hold (dx, dy) per node; counts of floats count floats.
// -1 on refusal where an index or a length is returned.

RIGBRIDGE_API int32_t KernelExprAddKeyframe(LiveEngine* engine, const float* cloud, int32_t cloudFloatCount,
                                            const float* features, int32_t featureCount, const float* deltas,
                                            int32_t deltaFloatCount);
RIGBRIDGE_API void KernelExprClearKeyframes(LiveEngine* engine);
// `nodeRegion`: the region of each node; `localPointCount`: how many cloud points a region looks at.
RIGBRIDGE_API int32_t KernelExprSetRegions(LiveEngine* engine, const int32_t* nodeRegion, int32_t nodeCount,
                                           int32_t regionCount, int32_t localPointCount);
RIGBRIDGE_API int32_t KernelExprSetRegionLocalPoints(LiveEngine* engine, int32_t region, const int32_t* points,
                                                     int32_t count);
RIGBRIDGE_API int32_t KernelExprGetRegionLocalPoints(LiveEngine* engine, int32_t region, int32_t* points,
                                                     int32_t capacity);
RIGBRIDGE_API int32_t KernelExprGetRegionGlobalWeights(LiveEngine* engine, int32_t region, float* weights,
                                                       int32_t capacity);
// Length of the fit; nothing is written when `values` is null or too small for it.
RIGBRIDGE_API int32_t KernelExprExportFit(LiveEngine* engine, float* values, int32_t capacity);
RIGBRIDGE_API int32_t KernelExprImportFit(LiveEngine* engine, const float* values, int32_t count);
RIGBRIDGE_API int32_t KernelExprIsReady(LiveEngine* engine);
// Returns as `KernelExprIsReady`; every out may be null.
RIGBRIDGE_API int32_t KernelExprGetInfo(LiveEngine* engine, int32_t* keyframeCount, int32_t* regionCount,
                                        int32_t* featureCount);
// How much a keyframe's own sample counts in training; 0 or less leaves it out.
RIGBRIDGE_API void KernelExprSetFitSelfWeight(LiveEngine* engine, float weight);
// Trains; returns the mean error in pixels, or -1 when nothing was trained.
RIGBRIDGE_API float KernelExprFitMetric(LiveEngine* engine, int32_t iterations);
// The same for a caller who waits: `proceed` is told now and then, on the calling thread, which share of the work is
// done. When it returns 0 the training ends with -1, half done.
typedef int32_t (*KernelExprProceed)(void* context, float share);
RIGBRIDGE_API float KernelExprFitWatched(LiveEngine* engine, int32_t iterations, KernelExprProceed proceed,
                                         void* context);
// The predictions return the floats of a full set of deltas.
RIGBRIDGE_API int32_t KernelExprPredict(LiveEngine* engine, const float* cloud, int32_t cloudFloatCount,
                                        const float* features, int32_t featureCount, float* deltas,
                                        int32_t floatCapacity);
// regionCount x keyframeCount weights.
RIGBRIDGE_API int32_t KernelExprPredictFromWeights(LiveEngine* engine, const float* weights, int32_t regionCount,
                                                   int32_t keyframeCount, float* deltas, int32_t floatCapacity);
// One weight per keyframe.
RIGBRIDGE_API int32_t KernelExprGetRegionWeights(LiveEngine* engine, int32_t region, const float* cloud,
                                                 int32_t cloudFloatCount, const float* features,
                                                 int32_t featureCount, float* weights, int32_t capacity);
// Of the last prediction; return how many were written.
RIGBRIDGE_API int32_t KernelExprGetLastRegionWeights(LiveEngine* engine, int32_t region, float* weights,
                                                     int32_t capacity);
RIGBRIDGE_API int32_t KernelExprGetLastSims(LiveEngine* engine, float* similarities, int32_t capacity);
// `minCutoff` in Hz.
RIGBRIDGE_API void KernelExprSetWeightSmoothing(LiveEngine* engine, int32_t enabled, float minCutoff, float beta);
RIGBRIDGE_API void KernelExprSetTransitionEnabled(LiveEngine* engine, int32_t enabled);
// Curves that bend a keyframe's weight, always or on the way from keyframe `source`.
RIGBRIDGE_API int32_t KernelExprSetKeyframeWarp(LiveEngine* engine, int32_t keyframe, const float* points,
                                                int32_t pointCount);
RIGBRIDGE_API int32_t KernelExprSetPairWarp(LiveEngine* engine, int32_t keyframe, int32_t source,
                                            const float* points, int32_t pointCount);
RIGBRIDGE_API void KernelExprClearPairWarps(LiveEngine* engine);

// ---- FfdBasis ------------------------------------------------------------------------------------------------
// How far each vertex of a layer follows each control point of its cage, as one dense matrix: vertexCount weights
// per control point, one column after another.

RIGBRIDGE_API int32_t FfdBasisUpload(LiveEngine* engine, int32_t layer, const float* restPoints, int32_t vertexCount,
                                     const float* weights, int32_t controlCount);
// The layer's vertices for these displacements of its control points; null when the count does not fit.
RIGBRIDGE_API const float* FfdBasisSolve(LiveEngine* engine, int32_t layer, const float* displacements,
                                         int32_t pointCount);
// Many layers at once. Offsets (layerCount + 1) count floats. `status[i]` is 1 for a layer that was solved; a layer
// named twice is solved once. Returns how many were solved.
RIGBRIDGE_API int32_t FfdBasisSolveBatch(LiveEngine* engine, int32_t layerCount, const int32_t* layers,
                                         const float* displacements, const int32_t* displacementOffsets,
                                         float* vertices, const int32_t* vertexOffsets, int32_t* status);
// Needed before `FfdBasisFit`, again after each upload. `regularisation` above 0 holds back control points that
// the targets say little about.
RIGBRIDGE_API int32_t FfdBasisFitPrepare(LiveEngine* engine, int32_t layer, float regularisation);
// The displacements that bring every vertex closest to its target position; `stats` may be null.
RIGBRIDGE_API int32_t FfdBasisFit(LiveEngine* engine, int32_t layer, const float* targets, float* displacements,
                                  int32_t controlCount, FfdFitStats* stats);
// The same for samples inside triangles: three vertices and three weights each, targets as displacements.
RIGBRIDGE_API int32_t FfdBasisFitSamples(LiveEngine* engine, int32_t layer, const int32_t* sampleVertices,
                                         const float* sampleWeights, const float* sampleTargets, int32_t sampleCount,
                                         float regularisation, float* displacements, int32_t controlCount);
RIGBRIDGE_API void FfdBasisRelease(LiveEngine* engine, int32_t layer);
RIGBRIDGE_API void FfdBasisClearAll(LiveEngine* engine);

// Builds a basis away from any engine. `loopSizes` splits the loop points into loops; `closed` may be null (all
// closed); vertices up to `maxDepth` edges from a loop follow it. `probes`: per control point the loop points with
// that point alone moved by (`step`, 0). Null on failure.
RIGBRIDGE_API FfdBasisBuildResult* FfdBasisBuild(const float* vertices, int32_t vertexCount, const int32_t* indices,
                                                 int32_t indexCount, const float* loopPoints, int32_t loopPointCount,
                                                 const int32_t* loopSizes, const int32_t* closed, int32_t loopCount,
                                                 int32_t maxDepth, const float* probes, int32_t controlCount,
                                                 float step);
// The weights; valid until the build is adopted or freed. Outs may be null.
RIGBRIDGE_API const float* FfdBasisBuildFields(const FfdBasisBuildResult* build, int32_t* vertexCount,
                                               int32_t* controlCount);
RIGBRIDGE_API void FfdBasisBuildFree(FfdBasisBuildResult* build);
// Moves the build's basis and loops into the engine. The emptied build must still be freed.
RIGBRIDGE_API int32_t Engine_FfdAdoptBuild(LiveEngine* engine, int32_t layer, FfdBasisBuildResult* build);

// ---- Engine_Ffd ----------------------------------------------------------------------------------------------
// Bends a layer's mesh smoothly between loops drawn over it. Loops as in `FfdBasisBuild`.

enum { kFfdFieldDisplacement = 0, kFfdFieldVertexClass = 3 };

RIGBRIDGE_API void Engine_FfdSetupMultiLoop(LiveEngine* engine, int32_t layer, const float* vertices,
                                            int32_t vertexCount, const int32_t* indices, int32_t indexCount,
                                            const float* loopPoints, int32_t loopPointCount, const int32_t* loopSizes,
                                            const int32_t* closed, int32_t loopCount, int32_t maxDepth);
// Moves the layer's deformed vertices to follow the loops' new points.
RIGBRIDGE_API void Engine_FfdSolveMultiLoop(LiveEngine* engine, int32_t layer, const float* loopPoints,
                                            int32_t loopPointCount, const int32_t* loopSizes, int32_t loopCount);
// One float per vertex: how far it moved, or its class (0 held at rest, 1 follows a loop, 2 free).
RIGBRIDGE_API const float* Engine_FfdGetField(LiveEngine* engine, int32_t layer, int32_t kind, int32_t* count);
RIGBRIDGE_API void Engine_FfdRelease(LiveEngine* engine, int32_t layer);

// ---- Transport -----------------------------------------------------------------------------------------------
// Carries a layer (child) along with the layers it rides on (parents).

// `parentTriangle`: per child vertex its triangle in the parent, or negative; `weights`: three per child vertex.
// `indices` are the child's own triangles.
RIGBRIDGE_API int32_t TransportUploadPair(LiveEngine* engine, int32_t child, int32_t parent, const float* bindPose,
                                          int32_t vertexCount, const int32_t* parentTriangle, const float* weights,
                                          const int32_t* indices, int32_t indexCount);
// The positions are read again only when `revision` differs from the last one given.
RIGBRIDGE_API int32_t TransportSetParentFrame(LiveEngine* engine, int32_t parent, const float* restPoints,
                                              const int32_t* indices, int32_t indexCount, int32_t vertexCount,
                                              const float* currentPoints, int32_t revision);
RIGBRIDGE_API int32_t TransportSetChildExpr(LiveEngine* engine, int32_t child, const float* points,
                                            int32_t pointCount, int32_t revision);
// One stage of children, none of which rides on another. `parentOffsets` (childCount + 1) splits `parents` and
// `parentAffines` by child; cage and vertex offsets (childCount + 1) count floats. A child with cage points gets
// its cage fitted, another its vertices written. A child whose inputs and token are unchanged is left out unless
// forced. `status`: 1 composed, 2 unchanged, 0 not composed. `stats`: one per child.
RIGBRIDGE_API int32_t TransportComposeStage(LiveEngine* engine, int32_t childCount, const int32_t* children,
                                            const int32_t* parentOffsets, const int32_t* parents,
                                            const float* childAffines, const float* parentAffines,
                                            const int32_t* cageOffsets, const int32_t* vertexOffsets,
                                            const int32_t* tokens, const int32_t* force, float* cages,
                                            float* vertices, FfdFitStats* stats, int32_t* status);
RIGBRIDGE_API void TransportReleaseChild(LiveEngine* engine, int32_t child);
RIGBRIDGE_API void TransportClearAll(LiveEngine* engine);

// ---- Members -------------------------------------------------------------------------------------------------
// A unified layer stands for several member layers, whose vertices lie in its triangles.

// Three vertices of the unified layer (-1 for none) and three weights per member vertex.
RIGBRIDGE_API int32_t Members_UploadBinding(LiveEngine* engine, int32_t unified, int32_t member,
                                            const int32_t* vertices, const float* weights, int32_t vertexCount);
// Places the member's vertices on the moved unified mesh, through the affine.
RIGBRIDGE_API int32_t Members_Eval(LiveEngine* engine, int32_t unified, int32_t member, const float* unifiedPoints,
                                   int32_t unifiedCount, const float* affine, float* memberPoints,
                                   int32_t memberCount);
// The other way round: the unified layer's control point displacements that move the member from `before` to
// `after`. `matrix`: 2 x 2, row by row, from the member's space to the unified layer's.
RIGBRIDGE_API int32_t Members_FitSibling(LiveEngine* engine, int32_t unified, int32_t member, const float* before,
                                         const float* after, int32_t memberCount, const float* matrix,
                                         float regularisation, float* displacements, int32_t controlCount);
// Every binding in which the layer takes part.
RIGBRIDGE_API void Members_Release(LiveEngine* engine, int32_t layer);
RIGBRIDGE_API void Members_ClearAll(LiveEngine* engine);

// ---- Mix -----------------------------------------------------------------------------------------------------
// Blends what several contributors want of a layer's cage and appearance over the layer's own baseline. Opacity
// NaN, and visible, blend or clip count below 0, mean "not given", both ways.

RIGBRIDGE_API int32_t Mix_SetBaseline(LiveEngine* engine, int32_t layer, const float* deltas, int32_t pointCount);
RIGBRIDGE_API int32_t Mix_SetBaselineAppearance(LiveEngine* engine, int32_t layer, float opacity, int32_t visible,
                                                int32_t blend, const int32_t* clipTargets, int32_t clipCount);
// The region of each cage node.
RIGBRIDGE_API int32_t Mix_SetLayerRegions(LiveEngine* engine, int32_t layer, const int32_t* regions, int32_t count);
// `weight` 0 to 1; an empty region list means all; `isBase` non-zero: stands in for the baseline.
RIGBRIDGE_API int32_t Mix_SetContributor(LiveEngine* engine, int32_t contributor, int32_t layer, const float* deltas,
                                         int32_t pointCount, float weight, const int32_t* regions,
                                         int32_t regionCount, int32_t isBase);
RIGBRIDGE_API int32_t Mix_SetContributorAppearance(LiveEngine* engine, int32_t contributor, int32_t layer,
                                                   float weight, float opacity, int32_t visible, int32_t blend,
                                                   const int32_t* clipTargets, int32_t clipCount, int32_t isBase);
RIGBRIDGE_API int32_t Mix_RemoveContributor(LiveEngine* engine, int32_t contributor);
RIGBRIDGE_API int32_t Mix_RemoveContributorLayer(LiveEngine* engine, int32_t contributor, int32_t layer);
RIGBRIDGE_API int32_t Mix_RemoveLayer(LiveEngine* engine, int32_t layer);
RIGBRIDGE_API int32_t Mix_Clear(LiveEngine* engine);
// The layer counts as no longer driven by contributors.
RIGBRIDGE_API int32_t Mix_Adopt(LiveEngine* engine, int32_t layer);
RIGBRIDGE_API int32_t Mix_IsDriven(LiveEngine* engine, int32_t layer);
// Return the full count; up to `capacity` entries are written, and the array may be null.
RIGBRIDGE_API int32_t Mix_TouchedLayers(LiveEngine* engine, int32_t* layers, int32_t capacity);
// -1 for an unknown layer.
RIGBRIDGE_API int32_t Mix_Baseline(LiveEngine* engine, int32_t layer, float* deltas, int32_t pointCapacity);
RIGBRIDGE_API int32_t Mix_BaselineAppearance(LiveEngine* engine, int32_t layer, float* opacity, int32_t* visible,
                                             int32_t* blend, int32_t* clipTargets, int32_t clipCapacity,
                                             int32_t* clipCount);
// 0 nothing written, 1 mixed, 2 back to the baseline (the last contributor has gone), 3 no contributor reached a
// node: the baseline.
RIGBRIDGE_API int32_t Mix_Mix(LiveEngine* engine, int32_t layer, float* deltas, int32_t pointCount);
RIGBRIDGE_API int32_t Mix_MixAppearance(LiveEngine* engine, int32_t layer, float* opacity, int32_t* visible,
                                        int32_t* blend, int32_t* clipTargets, int32_t clipCapacity,
                                        int32_t* clipCount);

// ---- Appear --------------------------------------------------------------------------------------------------
// Predicts each layer's opacity, visibility and blend mode from authored samples in a space of features.

RIGBRIDGE_API uint64_t Appear_Create(void);
RIGBRIDGE_API void Appear_Destroy(uint64_t appearance);
// positions: sampleCount x dimensions; transitions: one key per sample, -1 for none. Each kind of entry has its own
// offsets (sampleCount + 1), layers and values. Replaces the samples and forgets the fit.
RIGBRIDGE_API int32_t Appear_SetSamples(uint64_t appearance, int32_t dimensions, int32_t sampleCount,
                                        const float* positions, const int32_t* transitions,
                                        const int32_t* opacityOffsets, const int32_t* opacityLayers,
                                        const float* opacityValues, const int32_t* visibleOffsets,
                                        const int32_t* visibleLayers, const int32_t* visibleValues,
                                        const int32_t* blendOffsets, const int32_t* blendLayers,
                                        const int32_t* blendValues);
// 0 no samples or dimensions, 1 a single sample, 2 fitted, 3 nothing to fit; `error` may be null.
RIGBRIDGE_API int32_t Appear_Fit(uint64_t appearance, int32_t iterations, float learningRate, float* error);
// Returns how many layers were predicted, ascending by id, or -1; up to `capacity` are written. Opacity NaN and
// visible or blend -1: not predicted. `dominantTransition`: the transition of the heaviest sample (-1 without one),
// `settled` 1 when its weight has reached that transition's threshold. Every out may be null.
RIGBRIDGE_API int32_t Appear_Predict(uint64_t appearance, const float* position, int32_t dimensions,
                                     int32_t useTransitions, int32_t* layers, float* opacity, int32_t* visible,
                                     int32_t* blend, int32_t capacity, int32_t* dominantTransition,
                                     float* dominantWeight, int32_t* settled);
// Curves are points over 0 to 1 (null for none); a threshold of NaN means 0.5. Drops the transition's pair curves.
RIGBRIDGE_API int32_t Appear_SetTransition(uint64_t appearance, int32_t transition, const float* weightCurve,
                                           int32_t weightPointCount, const float* opacityCurve,
                                           int32_t opacityPointCount, float visibleThreshold, float blendThreshold,
                                           float settledThreshold);
// Curves for the way from each source transition. `kind` 0: weight, else opacity. Offsets (count + 1) count points.
RIGBRIDGE_API int32_t Appear_SetTransitionPairs(uint64_t appearance, int32_t transition, int32_t kind, int32_t count,
                                                const int32_t* sources, const int32_t* offsets, const float* points);
RIGBRIDGE_API void Appear_ClearTransitions(uint64_t appearance);

// ---- Pose ----------------------------------------------------------------------------------------------------
// Interpolates cages and meshes between keyframes placed by head direction (x yaw, y pitch).

RIGBRIDGE_API uint64_t Pose_Create(void);
RIGBRIDGE_API void Pose_Destroy(uint64_t pose);
// One direction per keyframe; cage deltas keyframe by keyframe, node by node.
RIGBRIDGE_API int32_t Pose_SetKeyframes(uint64_t pose, const float* directions, const float* cageDeltas,
                                        int32_t keyframeCount, int32_t nodeCount);
// `keyframeVertices`: keyframe by keyframe. Needs solved keyframes.
RIGBRIDGE_API int32_t Pose_SetMeshFields(uint64_t pose, const float* restVertices, int32_t vertexCount,
                                         const int32_t* indices, int32_t triangleCount,
                                         const float* keyframeVertices);
RIGBRIDGE_API int32_t Pose_BlendCage(uint64_t pose, float x, float y, float* cageDeltas);
RIGBRIDGE_API int32_t Pose_BlendMesh(uint64_t pose, float x, float y, float* vertices);
// The keyframe at that very direction, or -1.
RIGBRIDGE_API int32_t Pose_ExactHit(uint64_t pose, float x, float y);
RIGBRIDGE_API int32_t Pose_HasBasis(uint64_t pose);
RIGBRIDGE_API int32_t Pose_HasMeshChannels(uint64_t pose);
// Without a pose model. Per keyframe opacity NaN, visible or blend negative: not given; each array may be null.
RIGBRIDGE_API void Pose_InterpolateAppearance(const float* directions, int32_t keyframeCount, const float* opacities,
                                              const int32_t* visibles, const int32_t* blends, float x, float y,
                                              float* opacity, int32_t* visible, int32_t* blend);
// `overrides`: pointCount points per keyframe; `points` receives pointCount.
RIGBRIDGE_API void Pose_InterpolateOverride(const float* directions, const float* overrides, int32_t keyframeCount,
                                            int32_t pointCount, float x, float y, float* points);
// Turns rest plus deltas about the centroid of the rest points, by `angle` radians; `deltas` changes in place.
RIGBRIDGE_API void Pose_RotateCage(const float* restPoints, float* deltas, int32_t pointCount, float angle);

// ---- Clip, Anim ----------------------------------------------------------------------------------------------
// Samples one layer of an animation clip. Times are in milliseconds.

RIGBRIDGE_API uint64_t Clip_Create(void);
RIGBRIDGE_API void Clip_Destroy(uint64_t clip);
// Key i holds nodeCounts[i] points of `deltas`, one key after another. Opacity NaN, visible or blend negative: not
// given. Deltas, opacities, visibles and blends may each be null.
RIGBRIDGE_API int32_t Clip_SetKeys(uint64_t clip, int32_t keyCount, const float* times, const int32_t* easings,
                                   const int32_t* nodeCounts, const float* deltas, const float* opacities,
                                   const int32_t* visibles, const int32_t* blends);
// A curve from the fraction of time passed to the fraction of the clip shown; null for none.
RIGBRIDGE_API void Clip_SetTiming(uint64_t clip, const float* points, int32_t pointCount);
RIGBRIDGE_API float Clip_DurationMs(uint64_t clip);
// Returns how many points were written.
RIGBRIDGE_API int32_t Clip_Sample(uint64_t clip, float time, float* deltas, int32_t pointCapacity);
// 0 without keys; outs as the inputs of `Clip_SetKeys`, each may be null.
RIGBRIDGE_API int32_t Clip_SampleAppearance(uint64_t clip, float time, float* opacity, int32_t* visible,
                                            int32_t* blend);
// The key reached, with the eased fraction of the way to the next: 2.5 halfway from key 2 to 3.
RIGBRIDGE_API float Clip_ProgressAt(uint64_t clip, float time);
// Nodes that some key moves; returns the full count, up to `capacity` are written (`nodes` may be null).
RIGBRIDGE_API int32_t Clip_MovedNodes(uint64_t clip, int32_t* nodes, int32_t capacity);
// How much a playing clip counts, 0 to 1; with `hold` non-zero it does not fade out. All times in one unit.
RIGBRIDGE_API float Clip_Envelope(float position, float elapsed, float duration, float fade, int32_t hold);
// How far along at a fraction of the time, by kEaseLinear, ...
RIGBRIDGE_API float Anim_Easing(int32_t easing, float fraction);

// ---- Xpbd ----------------------------------------------------------------------------------------------------
// Soft bodies for previews of a layer's physics. Coordinates in cage pixels.

// Settings (8, NaN keeps the default): gravity x, gravity y, drag, substeps, sleep speed, sleep frames, largest
// jump, largest speed. Nodes (4 each): x, y, inverse mass (0 pins), drag (negative: the body's). Links and bends:
// two nodes and rest length, compliance, damping. Anchors: a node and target x, target y, frequency, damping, sag.
// 0 on refusal.
RIGBRIDGE_API uint64_t Xpbd_Create(const float* settings, const float* nodes, int32_t nodeCount, const int32_t* links,
                                   const float* linkValues, int32_t linkCount, const int32_t* bends,
                                   const float* bendValues, int32_t bendCount, const int32_t* anchorNodes,
                                   const float* anchorValues, int32_t anchorCount);
// The physics values: mass, frequency, damping, sag, link frequency, link damping, bend frequency, bend damping.
enum { kPhysicsValueCount = 8 };
// Settings: substeps, the physics values, settle. Nodes: x, y, pinned, then the physics values, NaN for the body's.
// `neighbours`: node i's are those from offsets[i] to offsets[i + 1]. `limitSpeeds` 0 lets nodes jump. 0 on refusal.
RIGBRIDGE_API uint64_t Xpbd_CreateFromCage(const float* settings, const float* nodes, int32_t nodeCount,
                                           const int32_t* neighbourOffsets, const int32_t* neighbours,
                                           int32_t limitSpeeds);
RIGBRIDGE_API void Xpbd_Destroy(uint64_t body);
// Four counts: nodes, links, bends, anchors; zeros for an unknown body.
RIGBRIDGE_API void Xpbd_Describe(uint64_t body, int32_t* counts);
// Everything `Xpbd_Create` takes, in its layout; each out may be null (pairs and values only together).
RIGBRIDGE_API void Xpbd_ReadSpec(uint64_t body, float* settings, float* nodes, int32_t* links, float* linkValues,
                                 int32_t* bends, float* bendValues, int32_t* anchorNodes, float* anchorValues);
// One point per node; return the node count.
RIGBRIDGE_API int32_t Xpbd_Positions(uint64_t body, float* points);
RIGBRIDGE_API int32_t Xpbd_Displacements(uint64_t body, float* points);
// Pixels per second, over a step of `dt` seconds.
RIGBRIDGE_API float Xpbd_MaxSpeed(uint64_t body, float dt);
// `still` non-zero: the node starts the next step without speed.
RIGBRIDGE_API void Xpbd_SetNodePosition(uint64_t body, int32_t node, float x, float y, int32_t still);
RIGBRIDGE_API void Xpbd_SetAnchorTarget(uint64_t body, int32_t anchor, float x, float y);
// `dt` in seconds, at most 0.1 is used. 0 when nothing moved, as for a body asleep.
RIGBRIDGE_API int32_t Xpbd_Step(uint64_t body, float dt);
// Pulled towards one target per node.
RIGBRIDGE_API int32_t Xpbd_StepTargets(uint64_t body, float dt, const float* targets);
RIGBRIDGE_API void Xpbd_Reset(uint64_t body);
RIGBRIDGE_API int32_t Xpbd_Asleep(uint64_t body);
RIGBRIDGE_API void Xpbd_Wake(uint64_t body);

// ---- Mesh, triangulation -------------------------------------------------------------------------------------
// Triangle meshes over a layer's picture. Positions and texture coordinates are in the picture's pixels.

RIGBRIDGE_API uint64_t MeshCreate(void);
RIGBRIDGE_API void MeshDestroy(uint64_t mesh);
RIGBRIDGE_API void MeshSet(uint64_t mesh, const float* vertices, int32_t vertexCount, const float* uvs,
                           const int32_t* indices, int32_t indexCount);
// A regular grid that reaches `padding` pixels beyond the picture on every side.
RIGBRIDGE_API void MeshSetupGrid(uint64_t mesh, float width, float height, float padding, int32_t columns,
                                 int32_t rows);
RIGBRIDGE_API void MeshScale(uint64_t mesh, float factor);
// A mesh that follows the picture's outline at `padding` pixels. `rgba`: width x height x 4 bytes; spacings in
// pixels; `followEdge` non-zero: vertices along the outline too.
RIGBRIDGE_API void GenerateAdaptiveMeshFromBufferFFI(uint64_t mesh, const uint8_t* rgba, int32_t width,
                                                     int32_t height, float minSpacing, int32_t padding,
                                                     float maxSpacing, int32_t followEdge);
// The out count is required.
RIGBRIDGE_API const float* MeshGetVertices(uint64_t mesh, int32_t* pointCount);
RIGBRIDGE_API const float* MeshGetUVs(uint64_t mesh, int32_t* pointCount);
RIGBRIDGE_API const int32_t* MeshGetIndices(uint64_t mesh, int32_t* indexCount);
// Loops of vertices, -1 between two loops.
RIGBRIDGE_API const int32_t* MeshGetBoundaryIndices(uint64_t mesh, int32_t* count);
// Triangulates the inside of the loops that `edges` (pairs of points) form. Returns how many ints were written.
// Points made where edges cross go to `addedPoints` (may be null) and follow the given ones in number.
RIGBRIDGE_API int32_t TriangulateCDTFFI(const float* points, int32_t pointCount, const int32_t* edges,
                                        int32_t edgeCount, int32_t* indices, int32_t indexCapacity,
                                        float* addedPoints, int32_t addedCapacity, int32_t* addedCount);
// Per vertex the three points of the first triangle that holds it and three weights; -1 and 0 when none does.
RIGBRIDGE_API void BindMeshVerticesToCDTFFI(const float* points, int32_t pointCount, const int32_t* indices,
                                            int32_t indexCount, const float* vertices, int32_t vertexCount,
                                            int32_t* outPoints, float* outWeights);

// ---- Layered pictures ----------------------------------------------------------------------------------------
// Reads PSD and PSB files. One document at a time; these calls must not overlap.

// Reads the file and keeps its layers' pixels, reduced by `downsampleFactor`. Returns a JSON text that describes
// the document, or one that holds the error; valid until the next call.
RIGBRIDGE_API const char* LoadPsdMetadata(const char* path, int32_t downsampleFactor);
// Premultiplied RGBA8, rows top first; valid until released. Null, with nothing written, for a layer without pixels.
RIGBRIDGE_API const uint8_t* GetLayerPixelsFFI(int32_t layer, int32_t* width, int32_t* height, int32_t* byteCount);
RIGBRIDGE_API void ReleaseLayerPixelsFFI(int32_t layer);
RIGBRIDGE_API void ClearLayerPixelsFFI(void);
// Reads test_resources/test.psd and keeps nothing; always 0.
RIGBRIDGE_API int32_t readPsdFFI(void);

// ---- Depth ---------------------------------------------------------------------------------------------------
// Estimates depth with a neural model, and bakes normals and depth for every layer on a thread of its own.

// Returns 0 on failure; `DepthModel_LastError` then tells why. `preferGpu` falls back to the processor.
RIGBRIDGE_API uint64_t DepthModel_Load(const char* path, int32_t preferGpu);
RIGBRIDGE_API const char* DepthModel_LastError(void);
RIGBRIDGE_API const char* DepthModel_Provider(uint64_t model);
// Side in pixels of the square picture that the model looks at.
RIGBRIDGE_API int32_t DepthModel_InputSide(uint64_t model);
// A bake that runs on the model keeps it until it ends.
RIGBRIDGE_API void DepthModel_Destroy(uint64_t model);
RIGBRIDGE_API void DepthCache_Clear(void);

enum { kBakeUnknown = -1, kBakeRunning = 0, kBakeDone = 1, kBakeFailed = 2 };

// All pictures are width x height RGBA8 and may be freed after the call. `visibility`: per composite one flag per
// layer. Usual tuning: 4, 4, 240, 12, 8, 3.0, 0.12, 0.95. Returns 0 when refused.
RIGBRIDGE_API uint64_t DepthBake_Start(uint64_t model, int32_t width, int32_t height, int32_t layerCount,
                                       const uint8_t* const* layers, int32_t compositeCount,
                                       const uint8_t* const* composites, const int32_t* visibility,
                                       int32_t erodePasses, int32_t fillDownsample, int32_t fillRelaxPasses,
                                       int32_t extendPasses, int32_t gradientStep, float gradientScale, float normalZ,
                                       float fullLayerCoverage);
RIGBRIDGE_API int32_t DepthBake_State(uint64_t bake);
RIGBRIDGE_API void DepthBake_Progress(uint64_t bake, int32_t* done, int32_t* total);
// What the bake is at, or why it failed; valid until the next call for any bake.
RIGBRIDGE_API const char* DepthBake_Stage(uint64_t bake);
// The results, once the state is `kBakeDone`. The copies write width x height x 4 bytes and return 1.
RIGBRIDGE_API void DepthBake_Range(uint64_t bake, float* low, float* high);
RIGBRIDGE_API float DepthBake_MedianLevels(uint64_t bake);
RIGBRIDGE_API void DepthBake_LayerRange(uint64_t bake, int32_t layer, float* low, float* high);
RIGBRIDGE_API int32_t DepthBake_LayerRgba(uint64_t bake, int32_t layer, uint8_t* rgba);
RIGBRIDGE_API int32_t DepthBake_CompositeRgba(uint64_t bake, int32_t composite, uint8_t* rgba);
// Waits for a bake that still runs.
RIGBRIDGE_API void DepthBake_Free(uint64_t bake);

// ---- Spout ---------------------------------------------------------------------------------------------------
// Publishes frames that other programs on the machine can receive. One sender a process; use it from one thread.

// 1 when a sender runs; one that already runs keeps its name.
RIGBRIDGE_API int32_t Spout_Start(const char* name);
// Where to write the next frame: width x height x 4 bytes RGBA8, rows top first. Null while a frame is open.
RIGBRIDGE_API uint8_t* Spout_BeginFrame(int32_t width, int32_t height);
// 0 without an open frame and while the frames before could not be sent; this one is tried all the same.
RIGBRIDGE_API int32_t Spout_EndFrame(void);
RIGBRIDGE_API int32_t Spout_IsRunning(void);
RIGBRIDGE_API void Spout_Stop(void);

// ---- Crash reports, diagnostics ------------------------------------------------------------------------------

// From now on a crash leaves a dump and a text in this folder. The path is UTF-16, unlike every other text.
RIGBRIDGE_API int32_t Crash_InstallHandler(const uint16_t* folder);
// Crashes the process: 1 aborts, anything else writes through a null pointer.
RIGBRIDGE_API void Crash_ForTesting(int32_t kind);
// A runtime model file as text, one line per chunk; or the failure, with `ok` (may be null) 0. Free the text with
// `free_stringFFI`.
RIGBRIDGE_API char* Blob_DumpText(const uint8_t* bytes, int64_t size, int32_t* ok);
RIGBRIDGE_API void free_stringFFI(char* text);

// To try whether the library is loaded and calls get through. The greeting is freed with `free_stringFFI`; the sum
// wraps around; the last two have no effect while no test picture is attached.
RIGBRIDGE_API char* get_greetingFFI(void);
RIGBRIDGE_API int32_t intAddFFI(int32_t a, int32_t b);
RIGBRIDGE_API void render_update_frameFFI(void);
RIGBRIDGE_API int32_t texture_mark_frame_availableFFI(void* a, void* b, void* c, void* d);

#ifdef __cplusplus
}
#endif

#endif
