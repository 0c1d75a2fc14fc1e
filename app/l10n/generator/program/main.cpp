// quillo-messages FOLDER OUTPUT: makes the C++ of the messages in a folder. Files that stay the same are left
// alone, so that what was built from them stays valid.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

#include "app/l10n/generator/message_code.h"
#include "app/l10n/table/message_table.h"

namespace {

namespace fs = std::filesystem;

std::string readAll(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error(path.string() + " cannot be read\n");
    return {std::istreambuf_iterator<char>(file), {}};
}

quillo::MessageFile messageFile(const fs::path& path) { return {path.stem().string(), readAll(path)}; }

void writeChanged(const fs::path& path, const std::string& content) {
    if (fs::exists(path) && readAll(path) == content) return;
    std::ofstream file(path, std::ios::binary);
    file << content;
    if (!file.flush()) throw std::runtime_error(path.string() + " cannot be written\n");
}

}  // namespace

int main(int argc, char** argv) try {
    if (argc != 3) throw std::runtime_error("quillo-messages FOLDER OUTPUT\n");
    const fs::path folder = argv[1];
    const fs::path output = argv[2];
    std::vector<quillo::MessageFile> english;
    for (const auto& entry : fs::directory_iterator(folder / "en")) english.push_back(messageFile(entry.path()));
    std::vector<quillo::MessageFile> translations;
    for (const std::string_view locale : quillo::kMessageLocales)
        if (locale != "en") translations.push_back(messageFile(folder / (std::string(locale) + ".json")));

    fs::create_directories(output);
    for (const quillo::MessageTopic& topic : quillo::readMessages(english, translations)) {
        writeChanged(output / (topic.name + "_messages.h"), quillo::messageHeader(topic));
        writeChanged(output / (topic.name + "_messages.cpp"), quillo::messageTableSource(topic));
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what();
    return 1;
}
