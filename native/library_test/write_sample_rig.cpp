// Writes the sample rig of the engine's tests as a runtime model file.
#include <fstream>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"

int main(int, char** arguments) {
    const std::vector<std::uint8_t> file = Vantor::Core::modelFile(Vantor::Core::sampleRig());
    std::ofstream out(arguments[1], std::ios::binary);
    out.write(reinterpret_cast<const char*>(file.data()), static_cast<std::streamsize>(file.size()));
    return out.flush() ? 0 : 1;
}
