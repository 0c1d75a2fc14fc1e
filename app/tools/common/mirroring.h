#pragma once

#include <optional>

#include <QPointF>

namespace quillo {

class DocumentState;

/// Where the mirror axis lies: where the artist has put it, else in the middle of the document.
QPointF mirrorCentre(DocumentState& document);

/// The partner of a document point on the other side; none while nothing is mirrored.
std::optional<QPointF> mirrorPartner(DocumentState& document, QPointF point);

}  // namespace quillo
