/*
 * Sorts the exception being handled by rethrowing it, so a call made while none is being handled
 * would end the program.
 */
#include "app/rig/mesh/mesh_notices.h"

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/rig/mesh/adaptive_mesh.h"

namespace quillo {

void tellMeshFailure(DocumentState* document, const QByteArray& what) {
    try {
        throw;
    } catch (const MeshTooFineError& error) {
        if (document) document->part<MeshNotices>().warning.notify(QString::fromUtf8(error.what()));
    } catch (...) {
        logCurrentError(what);
    }
}

}  // namespace quillo
