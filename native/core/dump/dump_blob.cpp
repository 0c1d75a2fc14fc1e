/*
 * Walks a model file chunk by chunk and turns each known one into text. The tag picks a pair of
 * functions, one that reads a record and one that dumps it, and a failed read ends in a false
 * result. One writer collects the text of all chunks, and the outermost function copies either
 * that text or the error into memory for a C caller.
 */
#include "native/core/dump/dump_blob.h"

#include <cstdlib>
#include <cstring>
#include <new>
#include <string_view>
#include <utility>
#include <vector>

#include "native/core/dump/chunk_lines.h"
#include "native/core/reader/blob_chunks.h"
#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

namespace {

// Record is deduced from both function pointers, so a reader paired with the wrong dump function
// doesn't compile. Nothing is written until the read has succeeded, which keeps half a chunk out
// of the text.
template <class Record>
bool line(DumpWriter& writer, BlobReader& reader, bool (*read)(BlobReader&, Record&),
          void (*dump)(DumpWriter&, const Record&)) {
    Record record;
    if (!read(reader, record)) return false;
    dump(writer, record);
    return true;
}

// The same for chunks whose layout depends on the version, which goes to the reader and the dump
// alike.
template <class Record>
bool line(DumpWriter& writer, BlobReader& reader, std::uint32_t version,
          bool (*read)(BlobReader&, Record&, std::uint32_t), void (*dump)(DumpWriter&, const Record&, std::uint32_t)) {
    Record record;
    if (!read(reader, record, version)) return false;
    dump(writer, record, version);
    return true;
}

bool atlasLine(DumpWriter& writer, BlobReader& reader) {
    std::vector<AtlasRecord> atlases;
    std::vector<AtlasPlacement> placements;
    if (!readAtlases(reader, atlases, placements)) return false;
    dumpAtlases(writer, atlases, placements);
    return true;
}

bool dumpChunk(std::string_view tag, BlobReader& reader, std::uint32_t version, DumpWriter& writer) {
    if (tag == "DOC ") return line(writer, reader, readDoc, dumpDoc);
    if (tag == "LAYR") return line(writer, reader, readLayer, dumpLayer);
    if (tag == "DPTH") return line(writer, reader, readDepth, dumpDepth);
    if (tag == "ATLS") return atlasLine(writer, reader);
    if (tag == "BASE") return line(writer, reader, readBase, dumpBase);
    if (tag == "TRAN") return line(writer, reader, readTransportPair, dumpTransportPair);
    if (tag == "MEMB") return line(writer, reader, readMemberBinding, dumpMemberBinding);
    if (tag == "POSE") return line(writer, reader, readPoseSet, dumpPoseSet);
    if (tag == "EYEP") return line(writer, reader, readEyeSet, dumpEyeSet);
    if (tag == "EXPR") return line(writer, reader, readExpression, dumpExpression);
    if (tag == "PARM") return line(writer, reader, readParameter, dumpParameter);
    if (tag == "CLIP") return line(writer, reader, version, readClip, dumpClip);
    if (tag == "KERN") return line(writer, reader, readKernelFit, dumpKernelFit);
    if (tag == "PHYS") return line(writer, reader, version, readPhysics, dumpPhysics);
    // An unknown tag counts as success, so the walk goes on and the chunk leaves no line.
    return true;
}

}  // namespace

bool dumpBlob(const std::uint8_t* data, std::uint64_t size, std::string& text, std::string& error) {
    DumpWriter writer;
    std::uint32_t version = 0;
    error.clear();
    // The version is captured by reference because it is still 0 here and walkBlobChunks fills it
    // in.
    const auto writeChunk = [&](std::string_view tag, BlobReader& reader) {
        return dumpChunk(tag, reader, version, writer);
    };
    const bool sound = walkBlobChunks(data, size, kNewestBlobVersion, version, error, writeChunk);
    // Done on failure too, so the caller gets the lines before the fault.
    text = std::move(writer.text);
    return sound;
}

char* dumpBlobForCaller(const std::uint8_t* data, std::int64_t size, std::int32_t* ok) noexcept {
    try {
        // Set first, so that running out of memory below leaves 0.
        if (ok) *ok = 0;
        std::string text, error;
        // A negative size never reaches the cast, where it would become a huge one. The error is
        // then still empty, and so is the returned text.
        const bool sound = size >= 0 && dumpBlob(data, static_cast<std::uint64_t>(size), text, error);
        if (ok) *ok = sound;
        const std::string& result = sound ? text : error;
        // One byte more for the terminating zero.
        char* copy = static_cast<char*>(std::malloc(result.size() + 1));
        if (copy) std::memcpy(copy, result.c_str(), result.size() + 1);
        return copy;
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

}  // namespace Vantor::Core
