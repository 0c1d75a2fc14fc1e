#pragma once

// What moves the rig: head and gaze poses, expressions, parameters, clips and the trained kernel.
// Deltas are offsets of a layer's cage nodes; maps are keyed by layer id.

#include <map>
#include <optional>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/rig_enums.h"
#include "app/base/layer_enums.h"

namespace quillo {

class RuntimeBlobWriter;

struct PoseChunk {
    struct Keyframe {
        QPointF direction;  // of the head
        double roll = 0;
        std::vector<QPointF> deltas;
        std::map<int, std::vector<QPointF>> overrides;  // deltas of other layers
        std::map<int, double> opacity;
        std::map<int, bool> visible;
        std::map<int, LayerBlendMode> blend;
    };
    int layer = 0;
    std::vector<Keyframe> keyframes;
};

struct EyePoseChunk {
    struct Keyframe {
        QPointF head;
        QPointF gaze;
        std::vector<QPointF> deltas;
    };
    int layer = 0;
    std::vector<Keyframe> keyframes;
};

struct ExpressionChunk {
    QString id;
    QString name;
    std::map<int, std::vector<QPointF>> deltas;  // at full weight
    std::map<int, double> opacity;
    std::map<int, bool> visible;
    std::map<int, LayerBlendMode> blend;
    std::map<int, std::vector<int>> clips;  // the layers that each one clips
    std::vector<QPointF> weightCurve;
    std::vector<QPointF> opacityCurve;
    double visibilityThreshold = 0.5;
    double blendThreshold = 0.5;
    double clipThreshold = 0.5;
    // Curves that hold while coming from another expression, by its id.
    std::map<QString, std::vector<QPointF>> pairWeight;
    std::map<QString, std::vector<QPointF>> pairOpacity;
};

struct ParameterChunk {
    struct Sample {
        QString expressionId;  // empty for none
        QPointF position;
    };
    QString id;
    QString name;
    int region = -1;
    double easeMs = 0;
    std::vector<Sample> samples;
};

struct ClipChunk {
    /// What a key does to one layer; what is not set stays as it is.
    struct Lane {
        std::vector<QPointF> deltas;
        std::optional<double> opacity;
        std::optional<bool> visible;
        std::optional<LayerBlendMode> blend;
    };
    struct Key {
        double timeMs = 0;
        AnimEasing easing = AnimEasing::linear;  // into the key
        std::map<int, Lane> lanes;
    };
    QString id;
    QString name;
    int layer = 0;
    bool loop = false;
    std::vector<QPointF> timing;
    std::vector<Key> keys;
};

struct KernelChunk {
    struct LayoutEntry {
        int layer = 0;
        int floatCount = 0;  // two for each cage node
    };
    struct Sample {
        QString name;
        QString expressionId;
        std::vector<float> cloud;     // x, y, z of each cloud point
        std::vector<float> features;  // one value for each feature name
        std::vector<float> deltas;    // the layout's layers one after another
    };
    QString source;  // the tracker schema it was trained on
    std::vector<QString> features;
    int cloudPoints = 0;
    std::vector<LayoutEntry> layout;
    std::vector<int> nodeRegion;  // -1 for none
    int regionCount = 0;
    std::map<int, std::vector<int>> overrides;  // points chosen by hand, by region
    std::vector<Sample> samples;
    std::vector<float> fit;
    bool transitions = false;
    std::map<int, QString> regionNames;
};

void writePoseChunk(const PoseChunk& chunk, RuntimeBlobWriter& out);
void writeEyePoseChunk(const EyePoseChunk& chunk, RuntimeBlobWriter& out);
void writeExpressionChunk(const ExpressionChunk& chunk, RuntimeBlobWriter& out);
void writeParameterChunk(const ParameterChunk& chunk, RuntimeBlobWriter& out);
void writeClipChunk(const ClipChunk& chunk, RuntimeBlobWriter& out);
void writeKernelChunk(const KernelChunk& chunk, RuntimeBlobWriter& out);

}  // namespace quillo
