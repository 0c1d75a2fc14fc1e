// quillo-messages FOLDER en.json OTHER.json ...: writes the C++ of the messages into the folder. Files that
// stay the same are left alone, so that what was built from them stays valid.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

#include "app/l10n/generator/message_code.h"

namespace {

std::string readAll(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error(path.string() + " cannot be read\n");
    return {std::istreambuf_iterator<char>(file), {}};
}

void writeChanged(const std::filesystem::path& path, const std::string& content) {
    if (std::filesystem::exists(path) && readAll(path) == content) return;
    std::ofstream file(path, std::ios::binary);
    file << content;
    if (!file.flush()) throw std::runtime_error(path.string() + " cannot be written\n");
}

}  // namespace

int main(int argc, char** argv) try {
    const std::filesystem::path folder = argc > 1 ? argv[1] : ".";
    std::vector<quillo::MessageFile> files;
    for (int i = 2; i < argc; ++i) {
        const std::filesystem::path path = argv[i];
        files.push_back({path.stem().string(), readAll(path)});
    }
    const quillo::MessageCatalogue catalogue = quillo::readMessages(files);
    std::filesystem::create_directories(folder);
    writeChanged(folder / "message_accessors.inc", quillo::accessorDeclarations(catalogue));
    writeChanged(folder / "message_accessors.cpp", quillo::accessorDefinitions(catalogue));
    for (const quillo::LocaleTexts& texts : catalogue.locales)
        writeChanged(folder / ("messages_" + texts.locale + ".cpp"), quillo::tableSource(texts));
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what();
    return 1;
}
