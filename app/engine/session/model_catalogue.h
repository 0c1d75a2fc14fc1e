#pragma once

#include <optional>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/engine/bindings/engine_bindings.h"
#include "app/rig/model/kernel/kernel_schema.h"

namespace quillo {

/// What a runtime model can be driven by.
struct ModelCatalogue {
    struct Parameter {
        QString id;
        QString name;
        int region = -1;
        std::vector<QPointF> samplePositions;
    };
    struct Clip {
        QString id;
        QString name;
        double durationMs = 0;
        bool loops = false;
    };
    struct Expression {
        QString id;
        QString name;
    };
    std::vector<Parameter> parameters{};
    std::vector<Clip> clips{};
    std::vector<Expression> expressions{};
};

ModelCatalogue buildCatalogue(const CoreBindings& core, CoreModel* model);

/// The tracker input that the model's kernel was trained on; none without a kernel.
std::optional<KernelSchema> readKernelSchema(const CoreBindings& core, CoreModel* model);

/// How a sample differs from what a kernel was trained on, for the user; none when it fits.
std::optional<QString> kernelMismatchText(const KernelSchema& fit, const KernelSchema& sample);

}  // namespace quillo
