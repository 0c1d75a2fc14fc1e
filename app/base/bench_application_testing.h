#pragma once

namespace quillo {

/// The application of a benchmark, such as BenchApplication<QGuiApplication>. Qt keeps using the arguments.
template <class Application>
class BenchApplication final : public Application {
public:
    BenchApplication() : Application(count_, arguments_) {}

private:
    static inline int count_ = 1;
    static inline char name_[] = "bench";
    static inline char* arguments_[] = {name_, nullptr};
};

}  // namespace quillo
