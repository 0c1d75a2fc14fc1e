#pragma once

#include "app/canvas/document_canvas_painter.h"

namespace quillo {

class CanvasDevice;
class StepwisePicture;

/// Paints all layers of a document, from the lowest to the highest, between the device's beginPaint() and endPaint().
/// With `steps`, only as far as the present step goes.
void paintDocument(CanvasDevice& device, LayerViewSource& source, const LayerDocument& document,
                   const CanvasPaint& paint, StepwisePicture* steps = nullptr);

/// Has the pictures reduced and sent that such a paint will need.
void sendDocumentPictures(CanvasDevice& device, LayerViewSource& source, const LayerDocument& document,
                          const CanvasPaint& paint);

}  // namespace quillo
