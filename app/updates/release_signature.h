#pragma once

#include <map>
#include <optional>

#include <QByteArray>
#include <QString>

#include "app/base/json.h"

namespace quillo {

/// The texts of public keys by their ids: PEM, or base64 of the DER form or of the bare key.
using SigningKeys = std::map<QString, QByteArray>;

/// What a signed envelope holds, when one of its signatures is by one of the keys. Throws for texts that are no base64,
/// and for a signed text that is no JSON object.
std::optional<Json> verifySignedEnvelope(const Json& envelope, const SigningKeys& keys);

/// The bytes of a key's text.
std::optional<QByteArray> parsePublicKeyText(const QByteArray& text);

bool verifyEs256(const QByteArray& keyText, const QByteArray& signature, const QByteArray& message);

}  // namespace quillo
