/*
 * Seals data with AES-256-GCM under a key that lies in a file, and opens it again. protect and
 * unprotect both get the key from key(), which lets makeKeyFile create a missing file and then
 * reads it from disk on each call, so programs that start together end up with the same key. The
 * entropy is not stored in the sealed text but only authenticated with it, so the caller has to
 * bring the same bytes again. Without the key file, nothing sealed with it can be opened.
 */
#include "platform/secrets/data_protection.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <memory>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <openssl/evp.h>
#include <openssl/rand.h>

namespace quillo::platform {

namespace {

// A sealed text: a nonce, the AES-256-GCM data, its tag.
constexpr int kKeySize = 32;
// The length that OpenSSL expects for GCM unless told otherwise, so no call sets it.
constexpr int kNonceSize = 12;
constexpr int kTagSize = 16;

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

const unsigned char* in(const QByteArray& bytes) { return reinterpret_cast<const unsigned char*>(bytes.constData()); }
unsigned char* out(QByteArray& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

QByteArray randomBytes(int size) {
    QByteArray bytes(size, Qt::Uninitialized);
    if (RAND_bytes(out(bytes), size) != 1) throw DataProtectionError("no random numbers");
    return bytes;
}

// A short write counts as a failure too. The sync comes before makeKeyFile links the file, so the
// key's bytes are on disk before its name appears.
bool writeSynced(int file, const QByteArray& bytes) {
    return ::write(file, bytes.constData(), std::size_t(bytes.size())) == bytes.size() && ::fsync(file) == 0;
}

/// Puts a new key in place unless another program was quicker; nobody ever sees a half-written one.
void makeKeyFile(const QString& path) {
    const QString folder = QFileInfo(path).path();
    QDir().mkpath(folder);
    ::chmod(QFile::encodeName(folder).constData(), 0700);
    // The draft lies in the key's own folder, because a hard link can't lead to another file
    // system.
    QByteArray draft = QFile::encodeName(path) + ".XXXXXX";
    const int file = ::mkstemp(draft.data());  // only the user may read it
    if (file < 0) throw DataProtectionError("the key file could not be made");
    const bool isWritten = writeSynced(file, randomBytes(kKeySize));
    ::close(file);
    // link fails when the name is taken, where a rename would replace the file: a key that another
    // program has put there stays, and what was sealed with it still opens. The result can be
    // ignored because key() then reads whichever file is there, or throws if there is none.
    if (isWritten) (void)!::link(draft.constData(), QFile::encodeName(path).constData());
    ::unlink(draft.constData());
}

}  // namespace

DataProtection::DataProtection()
    : keyFile_(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
               QStringLiteral("/data-protection/key")) {}

QByteArray DataProtection::key() const {
    if (!QFile::exists(keyFile_)) makeKeyFile(keyFile_);
    QFile file(keyFile_);
    if (!file.open(QIODevice::ReadOnly)) throw DataProtectionError("the key file could not be read");
    const QByteArray key = file.readAll();
    // OpenSSL gets only a pointer and reads 32 bytes from it, so a shorter key must not get past
    // here.
    if (key.size() != kKeySize) throw DataProtectionError("the key file is damaged");
    return key;
}

QByteArray DataProtection::protect(const QByteArray& data, const QByteArray& entropy) const {
    // GCM demands that a nonce is not repeated under the same key. Sealing the same data twice
    // therefore gives two different texts.
    const QByteArray nonce = randomBytes(kNonceSize);
    QByteArray sealed(data.size(), Qt::Uninitialized);
    QByteArray tag(kTagSize, Qt::Uninitialized);
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int size = 0;
    // The order is fixed: key and nonce, the entropy, the data, the end, and only then the tag. A
    // null output marks the entropy as authenticated but not encrypted. The first step that fails
    // ends the chain.
    const bool isDone = EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, in(key()), in(nonce)) == 1 &&
                        EVP_EncryptUpdate(cipher.get(), nullptr, &size, in(entropy), int(entropy.size())) == 1 &&
                        EVP_EncryptUpdate(cipher.get(), out(sealed), &size, in(data), int(data.size())) == 1 &&
                        EVP_EncryptFinal_ex(cipher.get(), out(sealed) + size, &size) == 1 &&
                        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kTagSize, tag.data()) == 1;
    if (!isDone) throw DataProtectionError("could not encrypt");
    // unprotect needs the nonce and the tag, so both travel along: 5 bytes of data become 12 + 5 +
    // 16 = 33.
    return nonce + sealed + tag;
}

QByteArray DataProtection::unprotect(const QByteArray& sealed, const QByteArray& entropy) const {
    // A failed tag can't tell a wrong key from other entropy or changed data, hence one text for
    // all. Trouble with the key file comes from key() with a text of its own.
    const DataProtectionError refusal("could not decrypt (wrong user, machine or data)");
    // Below 28 bytes the length of body would be negative; exactly 28 are a sealed empty text.
    if (sealed.size() < kNonceSize + kTagSize) throw refusal;
    const QByteArray nonce = sealed.first(kNonceSize);
    const QByteArray body = sealed.sliced(kNonceSize, sealed.size() - kNonceSize - kTagSize);
    QByteArray tag = sealed.last(kTagSize);
    QByteArray data(body.size(), Qt::Uninitialized);
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int size = 0;
    // Here the tag is set before the last step, since that step compares it. Until then the
    // decrypted bytes are unverified, so on failure none of them are returned.
    const bool isDone = EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, in(key()), in(nonce)) == 1 &&
                        EVP_DecryptUpdate(cipher.get(), nullptr, &size, in(entropy), int(entropy.size())) == 1 &&
                        EVP_DecryptUpdate(cipher.get(), out(data), &size, in(body), int(body.size())) == 1 &&
                        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kTagSize, tag.data()) == 1 &&
                        EVP_DecryptFinal_ex(cipher.get(), out(data) + size, &size) == 1;
    if (!isDone) throw refusal;
    return data;
}

}  // namespace quillo::platform
