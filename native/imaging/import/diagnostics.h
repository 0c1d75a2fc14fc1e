#pragma once

#include <iostream>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

namespace Vantor::Psd {

template <class... Parts>
std::string lineOf(const Parts&... parts) {
    std::ostringstream line;
    (line << ... << parts) << '\n';
    return line.str();
}

// Writes the parts as one line, so that an import can be followed and a complaint about it understood.
template <class... Parts>
void writeLine(std::ostream& output, const Parts&... parts) {
    output << lineOf(parts...) << std::flush;
}

template <class... Parts>
void report(const Parts&... parts) {
    writeLine(std::cout, parts...);
}

template <class... Parts>
void reportError(const Parts&... parts) {
    writeLine(std::cerr, parts...);
}

// The lines of work that runs ahead, kept until it is their turn.
class DeferredLines {
public:
    template <class... Parts>
    void report(const Parts&... parts) {
        lines_.emplace_back(&std::cout, lineOf(parts...));
    }

    template <class... Parts>
    void reportError(const Parts&... parts) {
        lines_.emplace_back(&std::cerr, lineOf(parts...));
    }

    void write() {
        for (const auto& [output, line] : lines_) *output << line << std::flush;
        lines_.clear();
    }

private:
    std::vector<std::pair<std::ostream*, std::string>> lines_;
};

}  // namespace Vantor::Psd
