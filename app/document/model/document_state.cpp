/*
 * Releases a document's parts last made first, an order that a vector's own destructor doesn't
 * promise.
 */
#include "app/document/model/document_state.h"

namespace quillo {

DocumentState::~DocumentState() {
    while (!parts_.empty()) parts_.pop_back();
}

}  // namespace quillo
