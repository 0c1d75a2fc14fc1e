/*
 * Computes a SHA-256 hash with an OpenSSL context that the constructor starts, add feeds and hex
 * finishes. After hex the context is used up, so further data needs a new object.
 */
#include "platform/secrets/digest.h"

#include <new>

#include <openssl/evp.h>

namespace quillo::platform {

void Sha256::Free::operator()(evp_md_ctx_st* context) const { EVP_MD_CTX_free(context); }

Sha256::Sha256() : context_(EVP_MD_CTX_new()) {
    if (!context_ || EVP_DigestInit_ex(context_.get(), EVP_sha256(), nullptr) != 1) throw std::bad_alloc();
}
Sha256::~Sha256() = default;

void Sha256::add(QByteArrayView bytes) { EVP_DigestUpdate(context_.get(), bytes.data(), std::size_t(bytes.size())); }

QByteArray Sha256::hex() {
    // The digest has 32 bytes, and toHex writes two digits for each.
    QByteArray digest(32, Qt::Uninitialized);
    EVP_DigestFinal_ex(context_.get(), reinterpret_cast<unsigned char*>(digest.data()), nullptr);
    return digest.toHex();
}

}  // namespace quillo::platform
