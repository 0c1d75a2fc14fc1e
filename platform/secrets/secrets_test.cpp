/*
 * Checks sealing and hashing through their public methods, with the key files in a temporary
 * folder.
 */
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "platform/secrets/data_protection.h"
#include "platform/secrets/digest.h"

using namespace quillo::platform;

TEST(DataProtection, OpensOnlyForTheSameUserWithTheSameEntropy) {
    const QTemporaryDir folder;
    const QString key = folder.filePath("keys/key");
    const QByteArray sealed = DataProtection(key).protect("token", "studio");
    EXPECT_FALSE(sealed.contains("token"));
    EXPECT_EQ(QFileInfo(key).permissions() & (QFile::ReadGroup | QFile::ReadOther), 0);

    // A new object each time, so the key has to come from the file.
    EXPECT_EQ(DataProtection(key).unprotect(sealed, "studio"), "token");
    EXPECT_EQ(DataProtection(key).unprotect(DataProtection(key).protect("", ""), ""), "");

    QByteArray changed = sealed;
    // Index 14 lies behind the 12 bytes of the nonce: one bit of the third encrypted byte flips.
    changed[14] = char(changed[14] ^ 1);
    EXPECT_THROW(DataProtection(key).unprotect(changed, "studio"), DataProtectionError);
    EXPECT_THROW(DataProtection(key).unprotect(sealed, "other"), DataProtectionError);
    EXPECT_THROW(DataProtection(key).unprotect("short", "studio"), DataProtectionError);
    // Another path gets a new key of its own.
    EXPECT_THROW(DataProtection(folder.filePath("another")).unprotect(sealed, "studio"), DataProtectionError);
}

TEST(Sha256, TakesPieces) {
    Sha256 hash;
    hash.add("ab");
    hash.add("c");
    // The well-known digest of "abc": the pieces have to hash like the whole.
    EXPECT_EQ(hash.hex(), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}
