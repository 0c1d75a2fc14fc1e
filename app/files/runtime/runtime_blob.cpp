/*
 * Turns a list of records into the bytes of a runtime model file and into a hash of its structure.
 * Both go through the same encoding, in which the kind of a record picks its tag and payload
 * writer. The file is a header and then the chunks in the order of the list. The hash takes the
 * same header and one chunk at a time from a reused writer, but with neutral looks and without
 * bases and physics.
 */
#include "app/files/runtime/runtime_blob.h"

#include "app/base/background.h"
#include "app/files/runtime/runtime_blob_writer.h"
#include "native/rigbridge.h"

namespace quillo {

namespace {

template <class... Functions>
struct Overloaded : Functions... {
    using Functions::operator()...;
};

void writeRuntimeBlobHeader(RuntimeBlobWriter& out) {
    // The length is given because the three zero bytes would end a plain C string. With the
    // version after them the header has 12 bytes.
    out.writeBytes({"QILRT\0\0\0", 8});
    out.writeU32(quint32(kModelFileVersion));
}

// The look comes apart from the layer, so that the hash can pass a default one without copying the
// layer.
void writeLayer(const LayerChunk& layer, const LayerChunkLook& look, RuntimeBlobWriter& out) {
    out.startChunk("LAYR");
    writeLayerChunk(layer, look, out);
    out.finishChunk();
}

void writeChunk(const RuntimeChunk& chunk, RuntimeBlobWriter& out) {
    // Five characters are four letters and the closing zero, so short tags are padded, as "DOC "
    // is.
    const auto write = [&out](const char(&tag)[5], auto writePayload, const auto& record) {
        out.startChunk(tag);
        writePayload(record, out);
        out.finishChunk();
    };
    std::visit(Overloaded{
                   [&](const DocChunk& record) { write("DOC ", writeDocChunk, record); },
                   [&](const LayerChunk& record) { writeLayer(record, record.look, out); },
                   [&](const DepthChunk& record) { write("DPTH", writeDepthChunk, record); },
                   [&](const AtlasChunk& record) { write("ATLS", writeAtlasChunk, record); },
                   [&](const BaseChunk& record) { write("BASE", writeBaseChunk, record); },
                   [&](const TransformChunk& record) { write("TRAN", writeTransformChunk, record); },
                   [&](const MembersChunk& record) { write("MEMB", writeMembersChunk, record); },
                   [&](const PoseChunk& record) { write("POSE", writePoseChunk, record); },
                   [&](const EyePoseChunk& record) { write("EYEP", writeEyePoseChunk, record); },
                   [&](const ExpressionChunk& record) { write("EXPR", writeExpressionChunk, record); },
                   [&](const ParameterChunk& record) { write("PARM", writeParameterChunk, record); },
                   [&](const ClipChunk& record) { write("CLIP", writeClipChunk, record); },
                   [&](const KernelChunk& record) { write("KERN", writeKernelChunk, record); },
                   [&](const PhysicsChunk& record) { write("PHYS", writePhysicsChunk, record); },
               },
               chunk);
}

/// FNV-1a with 64 bits.
class Fnv1a {
public:
    void add(QByteArrayView bytes) {
        quint64 hash = hash_;
        // The cast keeps a negative char from spreading its sign over the upper bits; the product
        // wraps at 64 bits, as FNV-1a wants.
        for (const char byte : bytes) hash = (hash ^ quint8(byte)) * 0x100000001b3;
        hash_ = hash;
    }
    qint64 value() const { return qint64(hash_); }

private:
    quint64 hash_ = 0xcbf29ce484222325;
};

RuntimeBlob buildNow(const std::vector<RuntimeChunk>& chunks) {
    return {runtimeStructureHash(chunks), writeRuntimeBlob(chunks)};
}

}  // namespace

QByteArray writeRuntimeBlob(const std::vector<RuntimeChunk>& chunks) {
    RuntimeBlobWriter out;
    writeRuntimeBlobHeader(out);
    for (const RuntimeChunk& chunk : chunks) writeChunk(chunk, out);
    return out.take();
}

qint64 runtimeStructureHash(const std::vector<RuntimeChunk>& chunks) {
    Fnv1a hash;
    RuntimeBlobWriter part;
    writeRuntimeBlobHeader(part);
    hash.add(part.view());
    for (const RuntimeChunk& chunk : chunks) {
        // Left out whole, so even adding or removing such a record doesn't change the hash.
        if (std::holds_alternative<BaseChunk>(chunk) || std::holds_alternative<PhysicsChunk>(chunk)) continue;
        // What is in here has been hashed already: the header the first time, then the chunk
        // before.
        part.clear();
        if (const auto* layer = std::get_if<LayerChunk>(&chunk))
            writeLayer(*layer, LayerChunkLook{}, part);
        else
            writeChunk(chunk, part);
        hash.add(part.view());
    }
    return hash.value();
}

Task<RuntimeBlob> buildRuntimeBlob(std::vector<RuntimeChunk> chunks) { return runInBackground(buildNow, std::move(chunks)); }

}  // namespace quillo
