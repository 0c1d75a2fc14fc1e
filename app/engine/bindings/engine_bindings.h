/*
 * Turns the engine's C declarations into two sets of callable members, each of which finds its
 * address in the library by name. One QUILLO_BIND line takes both the signature and the looked-up
 * name from a single token, so the two can't drift apart. Building a set looks up no function; a
 * call goes through EngineFunction, which asks the library the first time and keeps the pointer.
 * That pointer is stored without a lock, which is why a set stays with one thread. A name that the
 * header doesn't declare stops the build, while one that only the library lacks shows as a
 * LibraryError when it is called.
 */
#pragma once

#include "app/engine/bindings/engine_function.h"
#include "native/rigbridge.h"

namespace quillo {

/// The engine's functions under their own names, as `native/rigbridge.h` declares them:
///   engine.Core_SetGaze(model, 0.5f, 0)
/// A bindings object belongs to one thread; background work makes its own (EngineWorkerService).
#define QUILLO_BIND(name) const EngineFunction<decltype(::name)> name{library_, #name};

/// What drives and reads a loaded runtime model.
class CoreBindings {
public:
    // The functions below refer to the member library_, not to this argument, so the caller's
    // object may go away before the bindings do. Success here says nothing about which functions
    // the library has, because none is looked up yet.
    explicit CoreBindings(const platform::DynamicLibrary& library) : library_(library) {}

private:
    // Stands above the functions because members are initialized in the order of their declaration
    // and destroyed in reverse: the library object is there before the first function takes a
    // reference to it and goes after the last. EngineFunction can't be copied, so neither can the
    // whole set; a copied function would still refer to the library_ of the old object.
    const platform::DynamicLibrary library_;

public:
    // This line declares a member Core_LoadFromMemory whose type comes from the C function of the
    // same name and whose lookup text is "Core_LoadFromMemory". The leading :: in the macro names
    // the C function although the member is called the same, and decltype only reads its type, so
    // the program needn't link against it. The text is a string literal, which lives as long as
    // the program, so EngineFunction can keep a bare pointer to it. Another function needs its
    // declaration in the C header and one more line here.
    QUILLO_BIND(Core_LoadFromMemory)
    QUILLO_BIND(Core_Unload)
    QUILLO_BIND(Core_LastError)
    QUILLO_BIND(Core_Update)
    QUILLO_BIND(Core_UpdateBegin)
    QUILLO_BIND(Core_UpdateEnd)

    QUILLO_BIND(Core_DocumentSize)
    QUILLO_BIND(Core_DrawOrder)
    QUILLO_BIND(Core_LayersChanged)
    QUILLO_BIND(Core_LayerName)
    QUILLO_BIND(Core_LayerDocumentSize)
    QUILLO_BIND(Core_LayerTransform)
    QUILLO_BIND(Core_LayerRestVertices)
    QUILLO_BIND(Core_LayerUvs)
    QUILLO_BIND(Core_LayerIndices)
    QUILLO_BIND(Core_LayerVertices)
    QUILLO_BIND(Core_LayerCageDeltas)
    QUILLO_BIND(Core_LayerAppearance)
    QUILLO_BIND(Core_LayerClipTargets)

    QUILLO_BIND(Core_LayerTextureSize)
    QUILLO_BIND(Core_LayerTexturePixels)
    QUILLO_BIND(Core_LayerDepthPixels)
    QUILLO_BIND(Core_LayerHasDepth)
    QUILLO_BIND(Core_LayerAtlasIndex)
    QUILLO_BIND(Core_LayerAtlasRect)
    QUILLO_BIND(Core_AtlasCount)
    QUILLO_BIND(Core_AtlasSize)
    QUILLO_BIND(Core_AtlasPixels)
    QUILLO_BIND(Core_AtlasDepthPixels)

    QUILLO_BIND(Core_ParameterCount)
    QUILLO_BIND(Core_ParameterId)
    QUILLO_BIND(Core_ParameterName)
    QUILLO_BIND(Core_ParameterRegion)
    QUILLO_BIND(Core_ParameterSamplePositions)
    QUILLO_BIND(Core_ClipCount)
    QUILLO_BIND(Core_ClipId)
    QUILLO_BIND(Core_ClipName)
    QUILLO_BIND(Core_ClipDurationMs)
    QUILLO_BIND(Core_ClipLoops)
    QUILLO_BIND(Core_ClipIsPlaying)
    QUILLO_BIND(Core_ExpressionCount)
    QUILLO_BIND(Core_ExpressionId)
    QUILLO_BIND(Core_ExpressionName)
    QUILLO_BIND(Core_KernelSchemaId)
    QUILLO_BIND(Core_KernelFeatureCount)
    QUILLO_BIND(Core_KernelFeatureName)
    QUILLO_BIND(Core_KernelCloudPointCount)

    QUILLO_BIND(Core_SetHeadDirection)
    QUILLO_BIND(Core_SetPoseDirection)
    QUILLO_BIND(Core_SetGaze)
    QUILLO_BIND(Core_SetExpression)
    QUILLO_BIND(Core_SetExpressionWhole)
    QUILLO_BIND(Core_SetParameter)
    QUILLO_BIND(Core_SetParameterDirection)
    QUILLO_BIND(Core_PlayClip)
    QUILLO_BIND(Core_StopClip)
    QUILLO_BIND(Core_SeekClip)
    QUILLO_BIND(Core_PushKernelSample)
    QUILLO_BIND(Core_PushKernelWeights)
    QUILLO_BIND(Core_ClearKernelSample)
};

/// The editor's side of the engine: live models, solvers, meshes, imports, bakes.
class EngineBindings {
public:
    // Works like the constructor of CoreBindings: it stores a library object of its own and
    // resolves nothing, so a set that is made for one piece of background work costs no lookups
    // beyond the functions which that work calls.
    explicit EngineBindings(const platform::DynamicLibrary& library) : library_(library) {}

private:
    // Has to stay above the functions here as well, since each of them holds a reference to it.
    const platform::DynamicLibrary library_;

public:
    // Core_Unload and Core_LastError are bound in both classes, so code that loads a live model
    // through this set can read the error and unload without a CoreBindings. Each set keeps its
    // own pointers: a lookup made through one doesn't fill the other.
    QUILLO_BIND(Core_LoadLiveModel)
    QUILLO_BIND(Core_Unload)
    QUILLO_BIND(Core_LastError)

    QUILLO_BIND(Live_CarryOver)
    QUILLO_BIND(Live_LayerCosts)
    QUILLO_BIND(Live_RigVertices)
    QUILLO_BIND(Live_RigCage)
    QUILLO_BIND(Live_PhysicsNodes)
    QUILLO_BIND(Live_PoseDirection)
    QUILLO_BIND(Live_ChildComposition)
    QUILLO_BIND(Live_SetAuthoredCage)
    QUILLO_BIND(Live_SetCageOverride)
    QUILLO_BIND(Live_SetAuthoredAppearance)
    QUILLO_BIND(Live_HoldLooks)
    QUILLO_BIND(Live_SetLayerTransform)
    QUILLO_BIND(Live_SetChildBaseBlend)
    QUILLO_BIND(Live_SetChildResidual)
    QUILLO_BIND(Live_SetPoseContext)
    QUILLO_BIND(Live_SetHeadPoses)
    QUILLO_BIND(Live_SetEyeQuery)
    QUILLO_BIND(Live_SetPhysics)
    QUILLO_BIND(Core_EyePoseWeights)
    QUILLO_BIND(Pose_RotateCage)
    QUILLO_BIND(Pose_InterpolateAppearance)
    QUILLO_BIND(Pose_InterpolateOverride)

    QUILLO_BIND(Engine_Create)
    QUILLO_BIND(Engine_Destroy)
    QUILLO_BIND(Engine_SetMesh)
    QUILLO_BIND(Engine_RigMemoryBytes)
    QUILLO_BIND(Engine_CopyLiveBases)
    QUILLO_BIND(LiveBasesFree)
    QUILLO_BIND(Frame_LayerVertices)

    QUILLO_BIND(Engine_FfdSetupMultiLoop)
    QUILLO_BIND(Engine_FfdGetField)
    QUILLO_BIND(Engine_FfdAdoptBuild)
    QUILLO_BIND(Engine_FfdRelease)
    QUILLO_BIND(FfdBasisBuild)
    QUILLO_BIND(FfdBasisBuildFields)
    QUILLO_BIND(FfdBasisBuildFree)
    QUILLO_BIND(FfdBasisFitPrepare)
    QUILLO_BIND(FfdBasisFit)
    QUILLO_BIND(FfdBasisFitSamples)
    QUILLO_BIND(FfdBasisRelease)
    QUILLO_BIND(FfdBasisClearAll)

    QUILLO_BIND(Members_UploadBinding)
    QUILLO_BIND(Members_Release)
    QUILLO_BIND(Members_ClearAll)

    QUILLO_BIND(KernelExprAddKeyframe)
    QUILLO_BIND(KernelExprClearKeyframes)
    QUILLO_BIND(KernelExprSetRegions)
    QUILLO_BIND(KernelExprSetRegionLocalPoints)
    QUILLO_BIND(KernelExprGetRegionLocalPoints)
    QUILLO_BIND(KernelExprSetFitSelfWeight)
    QUILLO_BIND(KernelExprFitMetric)
    QUILLO_BIND(KernelExprFitWatched)
    QUILLO_BIND(KernelExprExportFit)
    QUILLO_BIND(KernelExprImportFit)
    QUILLO_BIND(KernelExprIsReady)
    QUILLO_BIND(KernelExprPredict)
    QUILLO_BIND(KernelExprGetRegionWeights)
    QUILLO_BIND(KernelExprGetLastRegionWeights)
    QUILLO_BIND(KernelExprGetLastSims)
    QUILLO_BIND(KernelExprSetWeightSmoothing)
    QUILLO_BIND(KernelExprSetTransitionEnabled)
    QUILLO_BIND(KernelExprSetKeyframeWarp)
    QUILLO_BIND(KernelExprSetPairWarp)
    QUILLO_BIND(KernelExprClearPairWarps)

    QUILLO_BIND(Appear_Create)
    QUILLO_BIND(Appear_Destroy)
    QUILLO_BIND(Appear_SetSamples)
    QUILLO_BIND(Appear_Fit)
    QUILLO_BIND(Appear_SetTransition)
    QUILLO_BIND(Appear_SetTransitionPairs)
    QUILLO_BIND(Appear_ClearTransitions)

    QUILLO_BIND(Clip_Create)
    QUILLO_BIND(Clip_Destroy)
    QUILLO_BIND(Clip_SetKeys)
    QUILLO_BIND(Clip_SetTiming)
    QUILLO_BIND(Clip_Sample)
    QUILLO_BIND(Clip_SampleAppearance)
    QUILLO_BIND(Anim_Easing)

    QUILLO_BIND(Xpbd_CreateFromCage)
    QUILLO_BIND(Xpbd_Destroy)
    QUILLO_BIND(Xpbd_Describe)
    QUILLO_BIND(Xpbd_ReadSpec)
    QUILLO_BIND(Xpbd_Positions)
    QUILLO_BIND(Xpbd_SetNodePosition)
    QUILLO_BIND(Xpbd_SetAnchorTarget)
    QUILLO_BIND(Xpbd_Step)
    QUILLO_BIND(Xpbd_Wake)

    QUILLO_BIND(MeshCreate)
    QUILLO_BIND(MeshDestroy)
    QUILLO_BIND(MeshSet)
    QUILLO_BIND(MeshSetupGrid)
    QUILLO_BIND(MeshScale)
    QUILLO_BIND(MeshGetVertices)
    QUILLO_BIND(MeshGetUVs)
    QUILLO_BIND(MeshGetIndices)
    QUILLO_BIND(MeshGetBoundaryIndices)
    QUILLO_BIND(GenerateAdaptiveMeshFromBufferFFI)
    QUILLO_BIND(BindMeshVerticesToCDTFFI)

    QUILLO_BIND(LoadPsdMetadata)
    QUILLO_BIND(GetLayerPixelsFFI)
    QUILLO_BIND(ReleaseLayerPixelsFFI)
    QUILLO_BIND(ClearLayerPixelsFFI)

    QUILLO_BIND(DepthModel_Load)
    QUILLO_BIND(DepthModel_LastError)
    QUILLO_BIND(DepthModel_Provider)
    QUILLO_BIND(DepthModel_Destroy)
    QUILLO_BIND(DepthCache_Clear)
    QUILLO_BIND(DepthBake_Start)
    QUILLO_BIND(DepthBake_State)
    QUILLO_BIND(DepthBake_Progress)
    QUILLO_BIND(DepthBake_Stage)
    QUILLO_BIND(DepthBake_Range)
    QUILLO_BIND(DepthBake_MedianLevels)
    QUILLO_BIND(DepthBake_LayerRgba)
    QUILLO_BIND(DepthBake_Free)

    QUILLO_BIND(Spout_Start)
    QUILLO_BIND(Spout_BeginFrame)
    QUILLO_BIND(Spout_EndFrame)
    QUILLO_BIND(Spout_Stop)
    QUILLO_BIND(Crash_InstallHandler)
};

#undef QUILLO_BIND

}  // namespace quillo
