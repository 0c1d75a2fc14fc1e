// Writes small ONNX models, so that tests need no model file.
#pragma once

#include <unistd.h>

#include <cstdint>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace Vantor::Depth {

// A message of the format that ONNX files are written in: numbered fields, one after another.
class OnnxMessage {
public:
    // The key holds the field number above three bits of wire type. Type 0, a varint, adds no
    // bits; a negative value is written as unsigned and takes ten bytes.
    OnnxMessage& number(int field, std::int64_t value) {
        append(static_cast<std::uint64_t>(field) << 3);
        append(static_cast<std::uint64_t>(value));
        return *this;
    }
    // Wire type 2: the length in bytes comes before the content, so field 1 with "ab" becomes 0A
    // 02 61 62.
    OnnxMessage& text(int field, const std::string& value) {
        append(static_cast<std::uint64_t>(field) << 3 | 2);
        append(value.size());
        bytes_ += value;
        return *this;
    }
    // A nested message is written just like a string. Its bytes are copied now, so fields added to
    // it later do not reach the outer one.
    OnnxMessage& message(int field, const OnnxMessage& value) { return text(field, value.bytes_); }
    const std::string& bytes() const { return bytes_; }

private:
    void append(std::uint64_t value) {
        // Seven bits per byte, lowest first; a set high bit says that more follow. 300 becomes AC
        // 02.
        for (; value >= 0x80; value >>= 7) bytes_ += static_cast<char>(value | 0x80);
        bytes_ += static_cast<char>(value);
    }

    std::string bytes_;
};

inline OnnxMessage onnxInts(const std::string& name, const std::vector<std::int64_t>& values) {
    OnnxMessage attribute;
    attribute.text(1, name);
    // A repeated field gets one key and value per element. Field 20 then names the attribute's
    // type: 7 for a list of integers, 2 for the single one in onnxInt.
    for (const std::int64_t value : values) attribute.number(8, value);
    return attribute.number(20, 7);
}

inline OnnxMessage onnxInt(const std::string& name, std::int64_t value) {
    return OnnxMessage().text(1, name).number(3, value).number(20, 2);
}

inline OnnxMessage onnxNode(const std::string& operation, const std::vector<std::string>& inputs,
                            const std::string& output, const std::vector<OnnxMessage>& attributes = {}) {
    OnnxMessage node;
    for (const std::string& input : inputs) node.text(1, input);
    node.text(2, output).text(4, operation);
    for (const OnnxMessage& attribute : attributes) node.message(5, attribute);
    return node;
}

inline OnnxMessage onnxWeights(const std::string& name, const std::vector<std::int64_t>& shape,
                               const std::vector<float>& values) {
    OnnxMessage tensor;
    for (const std::int64_t size : shape) tensor.number(1, size);
    // Raw tensor data is little-endian, so copying floats as they lie in memory needs a
    // little-endian machine. The shape's product must equal the number of values.
    std::string raw(values.size() * sizeof(float), '\0');
    std::memcpy(raw.data(), values.data(), raw.size());
    return tensor.number(2, 1).text(8, name).text(9, raw);
}

// A model from "picture" (1 x 3 x side x side; a side of 0 leaves the size open) to "depth".
inline std::string onnxModel(std::int64_t side, const std::vector<OnnxMessage>& nodes,
                             const std::vector<OnnxMessage>& weights = {}) {
    const auto value = [](const std::string& name, const std::vector<std::int64_t>& sizes) {
        OnnxMessage shape;
        for (const std::int64_t size : sizes) {
            shape.message(1, size > 0 ? OnnxMessage().number(1, size) : OnnxMessage().text(2, "open"));
        }
        OnnxMessage tensor = OnnxMessage().number(1, 1);
        // Without sizes the shape is left out, which leaves even the rank open; an empty shape
        // would declare a scalar.
        if (!sizes.empty()) tensor.message(2, shape);
        return OnnxMessage().text(1, name).message(2, OnnxMessage().message(1, tensor));
    };
    OnnxMessage graph;
    for (const OnnxMessage& node : nodes) graph.message(1, node);
    graph.text(2, "depth");
    for (const OnnxMessage& weight : weights) graph.message(5, weight);
    graph.message(11, value("picture", {1, 3, side, side})).message(12, value("depth", {}));
    // Operator set 13 still takes the axes of ReduceMean as an attribute, which brightnessModel
    // relies on.
    return OnnxMessage().number(1, 8).message(7, graph).message(8, OnnxMessage().text(1, "").number(2, 13)).bytes();
}

// Depth is the mean of the three colours as the model gets them.
inline std::string brightnessModel(std::int64_t side) {
    // Axis 1 holds the colours. Dropping it turns 1 x 3 x side x side into 1 x side x side.
    return onnxModel(side,
                     {onnxNode("ReduceMean", {"picture"}, "depth", {onnxInts("axes", {1}), onnxInt("keepdims", 0)})});
}

// A file that is gone at the end of the test.
class ModelFile {
public:
    explicit ModelFile(const std::string& bytes) {
        static int count = 0;
        // The process id keeps test processes that run at once apart, the counter the files within
        // one process.
        path = std::filesystem::temp_directory_path() /
               ("quillo-model-" + std::to_string(getpid()) + "-" + std::to_string(++count) + ".onnx");
        // The temporary stream closes at the end of this statement, so its buffer is written out
        // before the constructor returns.
        std::ofstream(path, std::ios::binary) << bytes;
    }
    ~ModelFile() { std::filesystem::remove(path); }
    ModelFile(const ModelFile&) = delete;
    ModelFile& operator=(const ModelFile&) = delete;

    std::filesystem::path path;
};

}  // namespace Vantor::Depth
