/*
 * Returns the manifest inside a signed envelope, but only once one of its signatures holds under a
 * known key. verifySignedEnvelope decodes the payload and tries the signatures in turn, while
 * isSignedBy finds the key by its id and chooses the algorithm. The signature covers the decoded
 * payload bytes, so those same bytes are verified first and parsed as JSON afterwards. An envelope
 * that doesn't verify gives nullopt; broken base64 in a field that is needed throws.
 */
#include "app/updates/release_signature.h"

#include <stdexcept>

#include <QRegularExpression>

#include "platform/secrets/signature.h"

namespace quillo {

namespace {

/// Padding may be missing.
std::optional<QByteArray> decodeBase64(QByteArray text) {
    // A base64 character carries 6 bits, so one character beyond the groups of four can't fill a
    // byte. Remainders of 2 and 3 are padded below.
    if (text.size() % 4 == 1) return std::nullopt;
    while (text.size() % 4 != 0) text += '=';
    const auto decoded = QByteArray::fromBase64Encoding(text, QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded) return std::nullopt;
    return *decoded;
}

QByteArray neededBase64(const Json& object, const char* key) {
    const auto found = object.find(key);
    if (found == object.end()) throw std::runtime_error(std::string("the envelope has no ") + key);
    const std::string text = found->is_string() ? found->get<std::string>() : found->dump();
    const std::optional<QByteArray> bytes = decodeBase64(QByteArray::fromStdString(text));
    if (!bytes) throw std::runtime_error(std::string("the envelope's ") + key + " is no base64");
    return *bytes;
}

QString textOr(const Json& object, const char* key, const char* otherwise) {
    const auto found = object.find(key);
    if (found == object.end() || found->is_null()) return QString::fromLatin1(otherwise);
    return QString::fromStdString(found->is_string() ? found->get<std::string>() : found->dump());
}

bool isSignedBy(const Json& signature, const SigningKeys& keys, const QByteArray& message) {
    // A key id that isn't known ends here, before the signature is decoded, so an envelope may
    // also carry signatures for keys that this build lacks.
    const auto key = keys.find(textOr(signature, "kid", ""));
    if (key == keys.end()) return false;
    const QByteArray bytes = neededBase64(signature, "sig");
    const QString algorithm = textOr(signature, "alg", "ed25519");
    if (algorithm == QLatin1String("es256")) return verifyEs256(key->second, bytes, message);
    if (algorithm != QLatin1String("ed25519")) return false;
    const std::optional<QByteArray> publicKey = parsePublicKeyText(key->second);
    // Either the bare key, or behind the 12 bytes that say what it is.
    if (!publicKey || (publicKey->size() != 32 && publicKey->size() != 44)) return false;
    return platform::verifyEd25519(publicKey->last(32), bytes, message);
}

}  // namespace

std::optional<QByteArray> parsePublicKeyText(const QByteArray& text) {
    static const QRegularExpression marks(QStringLiteral("-----[A-Z ]+-----|\\s"));
    return decodeBase64(QString::fromLatin1(text).remove(marks).toLatin1());
}

bool verifyEs256(const QByteArray& keyText, const QByteArray& signature, const QByteArray& message) {
    const std::optional<QByteArray> key = parsePublicKeyText(keyText);
    // An uncompressed P-256 point has 65 bytes: the marker 4, then x and y with 32 each. The DER
    // form ends with it, so counting from the end suits both forms.
    if (!key || key->size() < 65 || key->at(key->size() - 65) != 4) return false;
    return platform::verifyEs256(key->last(65), signature, message);
}

std::optional<Json> verifySignedEnvelope(const Json& envelope, const SigningKeys& keys) {
    const auto schema = envelope.find("schema");
    if (schema == envelope.end() || !schema->is_number() || *schema != 1) return std::nullopt;
    const QByteArray message = neededBase64(envelope, "payload");
    const auto signatures = envelope.find("signatures");
    if (signatures == envelope.end() || !signatures->is_array()) return std::nullopt;
    for (const Json& signature : *signatures) {
        // One signature that holds is enough; the others aren't looked at.
        if (!signature.is_object() || !isSignedBy(signature, keys, message)) continue;
        Json manifest = parseJson(message);
        if (!manifest.is_object()) throw std::runtime_error("the manifest is no object");
        return manifest;
    }
    return std::nullopt;
}

}  // namespace quillo
