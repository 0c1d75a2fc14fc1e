/*
 * Runs the update service against a local HTTP server that signs its own manifests, and checks
 * version order, signatures and stored zips on their own. ReleaseSite holds the key pair and the
 * published files; the fixture builds a service at version 1.0.4 that knows the public half under
 * the id "now". Tests usually publish a manifest, check for the update and pass the result to
 * preparePackage or install. Contents are compared byte for byte, and failures by the message the
 * user would see.
 */
#include "app/updates/update_service.h"

#include <gmock/gmock.h>
#include <httplib.h>
#include <openssl/ecdsa.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include <QCoroTask>
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QThread>
#include <thread>

#include "app/base/files.h"
#include "app/base/task_testing.h"
#include "app/updates/zip_delta.h"
#include "app/updates/zip_packages_testing.h"

using namespace quillo;

namespace {

/// Signs what it publishes.
struct ReleaseSite {
    // Binds to a free port, so that test runs don't collide, and waits until the server runs
    // before a test can send a request. The handler reads files in the server's threads without a
    // lock, so tests change the map only while no request is under way.
    ReleaseSite() {
        std::size_t size = 32;
        EVP_PKEY_get_raw_public_key(key, reinterpret_cast<unsigned char*>(publicKey.data()), &size);
        port = server.bind_to_any_port("127.0.0.1");
        server.Get("/.*", [this](const httplib::Request& request, httplib::Response& answer) {
            const auto file = files.find(request.path);
            if (file == files.end()) answer.status = 404;
            else answer.set_content(file->second.toStdString(), "application/octet-stream");
        });
        thread = std::thread([this] { server.listen_after_bind(); });
        while (!server.is_running()) std::this_thread::yield();
    }
    ~ReleaseSite() {
        // The server must stop before the join, which otherwise waits forever; destroying a thread
        // that is still joinable would end the program.
        server.stop();
        thread.join();
        EVP_PKEY_free(key);
    }
    QString address(const QString& path = {}) const {
        return QStringLiteral("http://127.0.0.1:%1%2").arg(port).arg(path);
    }
    // The text that is signed is also the text that is encoded as the payload, since another
    // serialisation could differ in bytes. The entry "old" comes first, with a key id the service
    // doesn't know, so each successful check also shows that such entries are passed over.
    Json envelope(const Json& manifest) const {
        const QByteArray text = jsonText(manifest);
        std::size_t size = 64;
        QByteArray signature(64, '\0');
        EVP_MD_CTX* const context = EVP_MD_CTX_new();
        // Ed25519 hashes the message itself, so OpenSSL wants no digest here and signs in a single
        // call.
        EVP_DigestSignInit(context, nullptr, nullptr, nullptr, key);
        EVP_DigestSign(context, reinterpret_cast<unsigned char*>(signature.data()), &size,
                       reinterpret_cast<const unsigned char*>(text.data()), std::size_t(text.size()));
        EVP_MD_CTX_free(context);
        return {{"schema", 1},
                {"payload", text.toBase64().toStdString()},
                {"signatures",
                 {{{"kid", "old"}, {"sig", "AAAA"}}, {{"kid", "now"}, {"sig", signature.toBase64().toStdString()}}}}};
    }
    void publish(const Json& manifest) { files["/updates/stable.json"] = jsonText(envelope(manifest)); }
    Json artifact(const char* kind, const QByteArray& bytes, const std::string& filename) {
        files["/" + filename] = bytes;
        return {{"kind", kind},
                {"platform", "windows-x64"},
                {"url", address("/").toStdString() + filename},
                {"filename", filename},
                {"sha256", hashOf(bytes).toUpper().toStdString()},
                {"size_bytes", bytes.size()}};
    }

    EVP_PKEY* key = EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519");
    QByteArray publicKey = QByteArray(32, '\0');
    httplib::Server server;
    int port = 0;
    std::map<std::string, QByteArray> files;
    std::thread thread;
};

struct UpdateServiceTest : testing::Test {
    // Without an installer, which is the default, the service neither looks for an installed
    // package nor copies the new one, so preparePackage is a plain download.
    UpdateService service(std::optional<platform::Installer> installer = {}) {
        return UpdateService({.host = QUrl(site.address()),
                              .keys = {{"now", site.publicKey.toBase64()}},
                              .version = "1.0.4",
                              .product = "studio",
                              .platform = "windows-x64",
                              .installer = installer,
                              .downloadFolder = folder.filePath("downloads")});
    }
    // Turns an exception into text behind "! ", so a test can compare a path or a failure with one
    // EXPECT_EQ.
    static QString prepare(UpdateService& updates, const UpdateCheckResult& result) {
        try {
            return valueOf(updates.preparePackage(result, [](qint64, qint64) {}));
        } catch (const std::exception& error) {
            return QStringLiteral("! ") + QString::fromUtf8(error.what());
        }
    }
    ReleaseSite site;
    QTemporaryDir folder;
};

TEST(Versions, AreOrdered) {
    for (const auto& [a, b, order] : std::vector<std::tuple<QString, QString, int>>{{"1.0.10", "1.0.9", 1},
                                                                                    {"1.1", "1.1.0", 0},
                                                                                    {"1.0.4", "1.0.4-beta", 1},
                                                                                    {"1.0.4-alpha", "1.0.4-beta", -1},
                                                                                    {"1.0.4.9", "1.0.4", 0}}) {
        const int found = compareVersions(a, b);
        // Tags are compared as strings, where only the sign of the result is defined, so it is
        // reduced to -1, 0 or 1.
        EXPECT_EQ((found > 0) - (found < 0), order) << a.toStdString() << " and " << b.toStdString();
    }
}

TEST_F(UpdateServiceTest, RebuildsThePackageFromTheInstalledOne) {
    // Only app.so differs between the two packages.
    const Package base({{"app.so", "old code"}, {"assets", "pictures"}, {"licence", "text"}});
    const Package target({{"app.so", "new code, longer"}, {"assets", "pictures"}, {"licence", "text"}});
    const QString packages = folder.filePath("packages");
    QDir().mkpath(packages);
    // The name has to be the one installedPackageFile builds from the product and the version.
    writeFileReplacing(packages + "/Quillo.Studio-1.0.4-full.nupkg", base.bytes);
    Json delta = site.artifact("delta", deltaOf(base, target, 0).bytes, "delta.zip");
    delta["base_version"] = "1.0.4";
    site.publish({{"version", "1.1.0"}, {"artifacts", {site.artifact("package", target.bytes, "new.nupkg"), delta}}});
    // With the whole package gone from the site, a fallback to the full download would end in a
    // 404, so success proves that the delta was used.
    site.files.erase("/new.nupkg");  // not needed

    UpdateService updates = service(platform::Installer{folder.filePath("Update.exe"), packages});
    const UpdateCheckResult result = valueOf(updates.checkForUpdate());
    ASSERT_TRUE(result.canInstallInPlace()) << result.error.value_or("").toStdString();
    EXPECT_EQ(readFile(prepare(updates, result)), target.bytes);
    // The new package is also copied beside the installed one, as the base for the next delta.
    EXPECT_EQ(readFile(packages + "/new.nupkg"), target.bytes);

    // A damaged installed package: the whole one is fetched.
    writeFileReplacing(packages + "/Quillo.Studio-1.0.4-full.nupkg",
                       QByteArray(base.bytes).replace("pictures", "PICTURES"));
    // The damage above keeps the length and changes only content. The rebuild is given up and the
    // full download is tried, which the 404 shows; once the file is back on the site, the same
    // call succeeds.
    EXPECT_EQ(prepare(updates, result), "! The release site answered 404.");
    site.files["/new.nupkg"] = target.bytes;
    EXPECT_EQ(readFile(prepare(updates, result)), target.bytes);
}

TEST_F(UpdateServiceTest, ASecondInstallationJoinsTheFirst) {
    const QByteArray package(3'000'000, 'p');
    site.publish({{"version", "1.1.0"}, {"artifacts", {site.artifact("package", package, "new.nupkg")}}});
    const QString handedOver = folder.filePath("handed over");
    const QString program = folder.filePath("Update");
    // The script stands in for the installer. Its loop leaves the last argument in "last", and it
    // appends that file's content, so a second handover would double the output instead of going
    // unseen.
    writeFileReplacing(program, "#!/bin/sh\nfor last; do :; done\ncat \"$last\" >> '" + handedOver.toUtf8() + "'\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // The packages folder is never made, so the step that copies the package there is skipped.
    UpdateService updates = service(platform::Installer{program, folder.filePath("packages")});
    const UpdateCheckResult result = valueOf(updates.checkForUpdate());

    qint64 seen[2] = {};
    const auto watch = [&](int i) { return [&seen, i](qint64 received, qint64) { seen[i] = received; }; };
    // Both are requested before either is awaited, so the second call meets the installation of
    // the first.
    Task<bool> first = updates.install(result, watch(0));
    Task<bool> second = updates.install(result, watch(1));
    EXPECT_TRUE(valueOf(std::move(first)) && valueOf(std::move(second)));
    EXPECT_EQ(seen[0], package.size());
    EXPECT_EQ(seen[1], package.size());
    // The script is a process of its own and may still be writing when install returns, so the
    // test waits for the full size, for 5 seconds at most.
    QDeadlineTimer patience(5000);
    while (QFileInfo(handedOver).size() < package.size() && !patience.hasExpired()) QThread::msleep(10);
    EXPECT_EQ(readFile(handedOver), package) << "once, and whole";
}

TEST_F(UpdateServiceTest, TrustsNothingUnsignedMisnamedOrTooLong) {
    UpdateService updates = service();
    Json forged = site.envelope({{"version", "1.1.0"}});
    // The signature stays as it was, made with the right key but over the earlier payload.
    forged["payload"] = QByteArray(R"({"version":"9.9.9"})").toBase64().toStdString();
    site.files["/updates/stable.json"] = jsonText(forged);
    EXPECT_EQ(valueOf(updates.checkForUpdate()).error, "The update could not be verified.");

    Json package = site.artifact("package", "package", "p.nupkg");
    // Climbing out of the folder, the parent itself, a backslash and an empty name are all refused
    // by downloadPath, with the same message as a failed check.
    for (const char* name : {"../p.nupkg", "..", "a\\b", ""}) {
        package["filename"] = name;
        site.publish({{"version", "1.1.0"}, {"artifacts", {package}}});
        EXPECT_EQ(prepare(updates, valueOf(updates.checkForUpdate())),
                  "! The update failed verification and was discarded.")
            << name;
    }
    package["filename"] = "p.nupkg";
    site.publish({{"version", "1.1.0"}, {"artifacts", {package}}});
    // The manifest announces the 7 bytes of "package". The first text is longer and fails by size;
    // the second also has 7 bytes and fails only by its hash.
    for (const char* other : {"package and more", "PACKAGE"}) {
        site.files["/p.nupkg"] = other;
        EXPECT_EQ(prepare(updates, valueOf(updates.checkForUpdate())),
                  "! The update failed verification and was discarded.")
            << other;
    }
    // Refused downloads were never committed, so nothing may stand under the final name.
    EXPECT_FALSE(QFile::exists(folder.filePath("downloads/p.nupkg")));
}

// OpenSSL writes an ECDSA signature as a DER structure, while verifyEs256 takes r and s as 32
// bytes each, one after the other. The test converts the one into the other and expects only the
// bare form to pass.
TEST(ReleaseSignature, EllipticCurveSignaturesAreTwoBareNumbers) {
    EVP_PKEY* const key = EVP_PKEY_Q_keygen(nullptr, nullptr, "EC", "P-256");
    unsigned char* der = nullptr;
    // Given a null pointer, i2d_PUBKEY allocates the buffer itself, which is why it is freed with
    // OPENSSL_free.
    const int length = i2d_PUBKEY(key, &der);
    const QByteArray info(reinterpret_cast<const char*>(der), length);
    OPENSSL_free(der);
    const QByteArray message = "a release";
    // Room for more than a P-256 signature needs; the call sets size to the real length, to which
    // the buffer is then cut.
    QByteArray encoded(128, '\0');
    std::size_t size = 128;
    EVP_MD_CTX* const context = EVP_MD_CTX_new();
    EVP_DigestSignInit(context, nullptr, EVP_sha256(), nullptr, key);
    EVP_DigestSign(context, reinterpret_cast<unsigned char*>(encoded.data()), &size,
                   reinterpret_cast<const unsigned char*>(message.data()), std::size_t(message.size()));
    EVP_MD_CTX_free(context);
    EVP_PKEY_free(key);
    encoded.truncate(qsizetype(size));
    // d2i_ECDSA_SIG moves the pointer it is given, so it gets one of its own.
    const auto* read = reinterpret_cast<const unsigned char*>(encoded.constData());
    ECDSA_SIG* const pair = d2i_ECDSA_SIG(nullptr, &read, long(size));
    QByteArray bare(64, '\0');
    // Pads with zeros on the left. A number that happens to need only 31 bytes would otherwise be
    // written one byte out of place.
    BN_bn2binpad(ECDSA_SIG_get0_r(pair), reinterpret_cast<unsigned char*>(bare.data()), 32);
    BN_bn2binpad(ECDSA_SIG_get0_s(pair), reinterpret_cast<unsigned char*>(bare.data()) + 32, 32);
    ECDSA_SIG_free(pair);

    const QByteArray pem = "-----BEGIN PUBLIC KEY-----\n" + info.toBase64() + "\n-----END PUBLIC KEY-----\n";
    EXPECT_TRUE(verifyEs256(pem, bare, message));
    // The last 65 bytes of the DER form are the bare point, which has to work as a key too.
    EXPECT_TRUE(verifyEs256(info.last(65).toBase64(), bare, message));
    EXPECT_FALSE(verifyEs256(pem, bare, "another"));
    EXPECT_FALSE(verifyEs256(pem, encoded, message));
    EXPECT_FALSE(verifyEs256(pem, bare.first(63), message));
    // This key has the right length and the marker 4 in front, so it passes the checks in
    // verifyEs256 and must be refused by the platform's verification.
    EXPECT_FALSE(verifyEs256(QByteArray(65, '\4').toBase64(), bare, message)) << "no point of the curve";
}

TEST(StoredZip, DamageIsRefusedEverywhere) {
    const QByteArray bytes = Package({{"a", "one"}, {"b", "two"}}).bytes;
    ASSERT_TRUE(indexStoredZip(bytes));
    // A file cut short at any length, even by a single byte, must not be indexed.
    for (qsizetype length = 0; length < bytes.size(); ++length) EXPECT_FALSE(indexStoredZip(bytes.left(length)));
    for (qsizetype at = 0; at < bytes.size(); ++at) {
        QByteArray damaged = bytes;
        damaged[at] = char(0xFF);
        // A changed byte may fall where the index doesn't notice it, so success is allowed here.
        // What must hold is that no entry's data is larger than the file.
        if (const auto index = indexStoredZip(damaged))
            for (const StoredZipEntry& entry : index->entries) EXPECT_LE(index->storedData(entry).size(), bytes.size());
    }
}

}  // namespace
