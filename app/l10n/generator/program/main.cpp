// quillo-messages FOLDER OUTPUT: makes the C++ of the messages in a folder. Files that stay the same are left
// alone, so that what was built from them stays valid.
#include <filesystem>
#include <fstream>
#include <iostream>

#include "app/l10n/generator/message_code.h"
#include "app/l10n/generator/message_files.h"

namespace {

namespace fs = std::filesystem;

void writeChanged(const fs::path& path, const std::string& content) {
    if (fs::exists(path) && quillo::readFile(path) == content) return;
    std::ofstream file(path, std::ios::binary);
    file << content;
    if (!file.flush()) throw std::runtime_error(path.string() + " cannot be written\n");
}

}  // namespace

int main(int argc, char** argv) try {
    if (argc != 3) throw std::runtime_error("quillo-messages FOLDER OUTPUT\n");
    const fs::path output = argv[2];
    fs::create_directories(output);
    for (const quillo::MessageTopic& topic : quillo::readMessageFolder(argv[1])) {
        writeChanged(output / (topic.name + "_messages.h"), quillo::messageHeader(topic));
        writeChanged(output / (topic.name + "_messages.cpp"), quillo::messageTableSource(topic));
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what();
    return 1;
}
