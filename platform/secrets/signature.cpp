/*
 * Checks public-key signatures with OpenSSL. Both entry points test the lengths first, build a key
 * object from the raw bytes and hand it to one shared helper, which answers no when the key is
 * null. ES256 needs one step more, as OpenSSL reads such a signature as DER rather than as two
 * plain numbers.
 */
#include "platform/secrets/signature.h"

#include <memory>

#include <QByteArray>
#include <openssl/ecdsa.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

namespace quillo::platform {

namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

const unsigned char* bytesOf(QByteArrayView view) { return reinterpret_cast<const unsigned char*>(view.data()); }

bool verify(const Key& key, const EVP_MD* hash, QByteArrayView signature, QByteArrayView message) {
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // A null key or context ends the chain before OpenSSL sees it. Both calls must give exactly 1,
    // as an error may be negative, which would count as true.
    const bool holds = key && context && EVP_DigestVerifyInit(context.get(), nullptr, hash, nullptr, key.get()) == 1 &&
                       EVP_DigestVerify(context.get(), bytesOf(signature), std::size_t(signature.size()),
                                        bytesOf(message), std::size_t(message.size())) == 1;
    // Failures leave entries in this thread's error queue, where a later OpenSSL caller would find
    // them.
    ERR_clear_error();
    return holds;
}

}  // namespace

bool verifyEd25519(QByteArrayView key, QByteArrayView signature, QByteArrayView message) {
    if (key.size() != 32 || signature.size() != 64) return false;
    // Ed25519 does its own hashing, so no digest may be named.
    return verify(Key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytesOf(key), 32), EVP_PKEY_free), nullptr,
                  signature, message);
}

bool verifyEs256(QByteArrayView point, QByteArrayView signature, QByteArrayView message) {
    if (point.size() != 65 || signature.size() != 64) return false;
    // What stands before a point of this curve in a SubjectPublicKeyInfo.
    const QByteArray info = QByteArray::fromHex("3059301306072a8648ce3d020106082a8648ce3d030107034200") + point.toByteArray();
    const unsigned char* read = bytesOf(info);
    const Key key(d2i_PUBKEY(nullptr, &read, long(info.size())), EVP_PKEY_free);

    const std::unique_ptr<ECDSA_SIG, decltype(&ECDSA_SIG_free)> pair(ECDSA_SIG_new(), ECDSA_SIG_free);
    BIGNUM* const r = BN_bin2bn(bytesOf(signature), 32, nullptr);
    BIGNUM* const s = BN_bin2bn(bytesOf(signature) + 32, 32, nullptr);
    // Once set0 succeeds the pair owns r and s; until then they must be freed here.
    if (!pair || !r || !s || ECDSA_SIG_set0(pair.get(), r, s) != 1) {
        BN_free(r);
        BN_free(s);
        return false;
    }
    // Starting from null makes OpenSSL allocate the buffer, hence the copy and OPENSSL_free.
    unsigned char* der = nullptr;
    const int length = i2d_ECDSA_SIG(pair.get(), &der);
    if (length <= 0) return false;
    const QByteArray encoded(reinterpret_cast<const char*>(der), length);
    OPENSSL_free(der);
    return verify(key, EVP_sha256(), encoded, message);
}

}  // namespace quillo::platform
