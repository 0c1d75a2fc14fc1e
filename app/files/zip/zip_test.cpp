/*
 * Writes archives, reads them back whole and in streams, and damages them to see that ZipError is
 * what comes of it. Most tests start from sampleArchive(), which uses every way of adding an
 * entry, an empty one and a replaced one among them. Others compare the exact bytes of a small
 * archive, let `unzip` judge the result where it is installed, and check data deflated in blocks.
 * The random generators have fixed seeds, so each run meets the same numbers and the same damage.
 */
#include <random>

#include <QBuffer>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/files/zip/deflate_blocks.h"
#include "app/files/zip/zip_archive.h"
#include "app/files/zip/zip_reader.h"

using namespace quillo;
using testing::ElementsAre;

namespace {

// 20000 bytes that repeat every four, so they deflate to very little.
QByteArray longText() { return QByteArray("rig ").repeated(5000); }

ZipArchive sampleArchive() {
    ZipArchive archive;
    archive.addStored("marker", "hello");
    // The name is stored as "rig/cages.json", so the last add() below meets it and takes over its
    // second place.
    archive.add("rig\\cages.json", "old");
    archive.add("empty", {});
    archive.addDeflated("textures/顔.rgba", deflateBytes(longText()));
    archive.addLater("later", [] { return deflateBytes("made late"); });
    archive.add("rig/cages.json", longText());  // takes the place of the first one
    return archive;
}

std::vector<QString> namesIn(const ZipReader& reader) {
    std::vector<QString> names;
    for (const auto& [name, entry] : reader.entries()) names.push_back(name);
    return names;
}

// The name must be in the archive, as the result of get() is used unchecked.
QByteArray read(ZipReader& reader, const QString& name) { return reader.read(*reader.entries().get(name)); }

TEST(Zip, ReadsBackWhatItWrote) {
    ZipReader reader = ZipReader::openBytes(sampleArchive().toBytes());
    EXPECT_THAT(namesIn(reader), ElementsAre("marker", "rig/cages.json", "empty", "textures/顔.rgba", "later"));
    EXPECT_EQ(read(reader, "marker"), "hello");
    EXPECT_EQ(read(reader, "rig/cages.json"), longText());
    EXPECT_EQ(read(reader, "empty"), "");
    EXPECT_EQ(read(reader, "textures/顔.rgba"), longText());
    EXPECT_EQ(read(reader, "later"), "made late");

    // Deflated data must pass through writing and reading untouched, not be inflated and deflated
    // anew.
    const DeflatedBytes given = deflateBytes(longText());
    const DeflatedBytes kept = reader.readDeflated(*reader.entries().get("textures/顔.rgba"));
    EXPECT_EQ(kept.data, given.data);
    EXPECT_EQ(kept.crc32, given.crc32);
    EXPECT_EQ(kept.size, given.size);
}

QByteArray readInPieces(ZipEntryStream stream, qint64 size) {
    QByteArray whole;
    // An empty piece marks the end, so `size` must be above 0.
    for (QByteArray piece = stream.read(size); !piece.isEmpty(); piece = stream.read(size)) whole += piece;
    return whole;
}

TEST(Zip, StreamsEntriesOfAFileThatWasReplaced) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.zip");
    const QByteArray bytes = sampleArchive().toBytes();
    writeFileReplacing(path, bytes);
    // Held by pointer, so that the reader can be destroyed below while its streams are still
    // unread.
    auto reader = std::make_unique<ZipReader>(ZipReader::openFile(path));
    ZipEntryStream marker = reader->stream(*reader->entries().get("marker"));
    ZipEntryStream texture = reader->stream(*reader->entries().get("textures/顔.rgba"));
    EXPECT_EQ(readInPieces(reader->stream(*reader->entries().get("empty")), 10), "");
    reader.reset();
    // The streams' own descriptors still lead to the old file, though its name now leads to
    // another.
    writeFileReplacing(path, "another");
    // Comes as "he", "ll" and "o", the last piece shorter than asked for.
    EXPECT_EQ(readInPieces(std::move(marker), 2), "hello");
    EXPECT_EQ(readInPieces(std::move(texture), 777), longText());

    // One damaged byte in a stored entry, which the checksum alone can show, and one inside
    // deflated data, which may also break the inflating.
    for (const qsizetype at : {bytes.indexOf("hello"), bytes.indexOf(deflateBytes(longText()).data) + 20}) {
        QByteArray damaged = bytes;
        damaged[at] = char(damaged[at] ^ 0x55);
        writeFileReplacing(path, damaged);
        ZipReader opened = ZipReader::openFile(path);
        const auto readAll = [&] {
            for (const auto& [name, entry] : opened.entries()) readInPieces(opened.stream(entry), 1000);
        };
        EXPECT_THROW(readAll(), ZipError) << at;
    }
}

TEST(Zip, HeadersDependOnTheContentAlone) {
    ZipArchive archive;
    archive.addStored("a", "bc");
    // In the end record, 2f is 47, a directory entry of 46 bytes and a name of 1; 21 is 33, the
    // local header of 30, the name and 2 bytes of data.
    EXPECT_EQ(archive.toBytes().toHex(' ').toStdString(),
              // local header: version 20, UTF-8 names, stored, 1980-01-01, checksum, sizes, lengths; name; data
              "50 4b 03 04 14 00 00 08 00 00 00 00 21 00 38 2b a9 c2 02 00 00 00 02 00 00 00 01 00 00 00 61 62 63 "
              // directory: made by 20, then the same, no comment, attributes 0 and mode 0644, offset; name
              "50 4b 01 02 14 00 14 00 00 08 00 00 00 00 21 00 38 2b a9 c2 02 00 00 00 02 00 00 00 01 00 00 00 "
              "00 00 00 00 00 00 00 00 a4 01 00 00 00 00 61 "
              // end: one entry, size and start of the directory, no comment
              "50 4b 05 06 00 00 00 00 01 00 01 00 2f 00 00 00 21 00 00 00 00 00");
}

TEST(Zip, OtherProgramsReadIt) {
    const QString unzip = QStandardPaths::findExecutable("unzip");
    if (unzip.isEmpty()) GTEST_SKIP() << "unzip is not installed";
    ZipArchive many;  // more entries than the old directory can count
    for (int i = 0; i < 66000; ++i) many.addStored(QString::number(i), "x");

    const QTemporaryDir folder;
    for (const ZipArchive& archive : {sampleArchive(), many}) {
        const QString path = folder.filePath("test.zip");
        writeFileReplacing(path, archive.toBytes());
        QProcess process;
        // Tests each entry against its checksum without unpacking it to disk; the exit code is 0
        // when all are good.
        process.start(unzip, {"-tq", path});
        ASSERT_TRUE(process.waitForFinished());
        EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardOutput().toStdString();
    }
    // Takes the reader through the ZIP64 records: a count cut to 16 bits would come out as 66000 -
    // 65536 = 464.
    EXPECT_EQ(ZipReader::openBytes(many.toBytes()).entries().size(), 66000u);
}

TEST(Zip, LongDataIsOneStreamWhereverItWasCut) {
    std::mt19937 random(2);
    QByteArray numbers;
    while (numbers.size() < 1100000) numbers += QByteArray::number(random() % 50000) + ",";
    // One byte below, at and above 128 KiB, then its double, and a long one that is no multiple of
    // it.
    for (const qsizetype size : {131071, 131072, 131073, 262144, 1100000}) {
        const QByteArray bytes = numbers.left(size);
        const DeflatedBytes cut = deflateInBlocks(bytes), whole = deflateBytes(bytes);
        EXPECT_TRUE(inflateBytes(cut.data, cut.size) == bytes) << size;
        EXPECT_EQ(cut.crc32, whole.crc32) << size;
        EXPECT_LT(cut.data.size(), whole.data.size() * 1.01) << size;  // blocks refer to those before them
        // Deflating the same bytes again must give the same result.
        EXPECT_EQ(cut.data, deflateInBlocks(bytes).data) << size;
    }
}

TEST(Zip, RefusesEntriesThatDontHoldWhatTheySay) {
    const DeflatedBytes good = deflateBytes(longText());
    // Each case starts from a fresh copy of good data, so that it holds a single lie.
    const auto changed = [&](auto change) {
        DeflatedBytes bytes = good;
        change(bytes);
        return bytes;
    };
    const std::pair<const char*, DeflatedBytes> cases[] = {
        {"one byte less", changed([](DeflatedBytes& b) { b.size--; })},
        {"one byte more", changed([](DeflatedBytes& b) { b.size++; })},
        {"more than memory", changed([](DeflatedBytes& b) { b.size = 1ull << 60; })},
        {"another checksum", changed([](DeflatedBytes& b) { b.crc32++; })},
        {"cut data", changed([](DeflatedBytes& b) { b.data.chop(3); })},
        {"no data", changed([](DeflatedBytes& b) { b.data.clear(); })},
    };
    // ZipArchive writes the false values as given; it is the reader that must object. A size of
    // 2^60 is past the limit in ZipReader::read() and is refused before anything is inflated.
    for (const auto& [name, bytes] : cases) {
        ZipArchive archive;
        archive.addDeflated("a", bytes);
        ZipReader reader = ZipReader::openBytes(archive.toBytes());
        EXPECT_THROW(read(reader, "a"), ZipError) << name;
    }
}

// Reads everything that can be reached; what can't must end in a ZipError.
void readAll(const QByteArray& bytes) {
    try {
        ZipReader reader = ZipReader::openBytes(bytes);
        for (const auto& [name, entry] : reader.entries()) {
            // Caught for each entry, so that one damaged entry doesn't keep the rest from being
            // tried.
            try {
                reader.read(entry);
            } catch (const ZipError&) {
            }
        }
    } catch (const ZipError&) {
    }
}

TEST(Zip, DamagedArchivesDoNoHarm) {
    const QByteArray whole = sampleArchive().toBytes();
    // Cuts the archive at every length, from nothing to one byte short.
    for (qsizetype size = 0; size < whole.size(); ++size) readAll(whole.left(size));
    std::mt19937 random(7);
    for (int round = 0; round < 20000; ++round) {
        QByteArray bytes = whole;
        // About a third of the changes write 0xFF, the byte that fills a field whose value lies in
        // a ZIP64 record, so that those paths are met more often than by chance. There is nothing
        // to expect here: a crash or another exception fails the test.
        for (int i = 0; i < 3; ++i) bytes[qsizetype(random() % quint64(bytes.size()))] = char(random() % 3 ? random() : 0xFF);
        readAll(bytes);
    }
}

TEST(Zip, SaysWhenTheDeviceTakesNoMore) {
    class FullDevice : public QBuffer {
        // 60 bytes are enough for the first entry (30 + 6 + 5 = 41) but not for the archive, so
        // writing fails midway.
        qint64 writeData(const char* data, qint64 size) override { return pos() + size > 60 ? -1 : QBuffer::writeData(data, size); }
    } device;
    device.open(QIODevice::WriteOnly);
    EXPECT_THROW(sampleArchive().write(device), ZipError);
}

}  // namespace
