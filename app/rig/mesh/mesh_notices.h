#pragma once

#include <QByteArray>
#include <QString>

#include "app/base/signal.h"

namespace quillo {

class DocumentState;

/// What the user has to be told about meshes: `document.part<MeshNotices>()`. The newest text takes the place of
/// the one before.
struct MeshNotices {
    Signal<QString> warning;
};

/// Why no mesh was made, of the exception that is being handled: the user hears of a mesh that is too fine, unless the
/// document is null, the log as "<what>: <text>" of all else.
void tellMeshFailure(DocumentState* document, const QByteArray& what);

}  // namespace quillo
