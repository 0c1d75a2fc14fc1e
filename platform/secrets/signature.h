#pragma once

#include <QByteArrayView>

namespace quillo::platform {

/// Whether a message was signed with the private half of a key. Whatever the bytes are, the answer is no unless it holds.

/// `key`: the 32 bytes of the public key.
bool verifyEd25519(QByteArrayView key, QByteArrayView signature, QByteArrayView message);

/// ECDSA on P-256 with SHA-256. `point`: 65 bytes, uncompressed; `signature`: r and s, 32 bytes each.
bool verifyEs256(QByteArrayView point, QByteArrayView signature, QByteArrayView message);

}  // namespace quillo::platform
