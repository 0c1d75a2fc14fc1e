#pragma once

#include <iostream>
#include <sstream>

namespace Vantor::Psd {

// Writes the parts as one line, so that an import can be followed and a complaint about it understood.
template <class... Parts>
void writeLine(std::ostream& output, const Parts&... parts) {
    std::ostringstream line;
    (line << ... << parts) << '\n';
    output << line.str() << std::flush;
}

template <class... Parts>
void report(const Parts&... parts) {
    writeLine(std::cout, parts...);
}

template <class... Parts>
void reportError(const Parts&... parts) {
    writeLine(std::cerr, parts...);
}

}  // namespace Vantor::Psd
