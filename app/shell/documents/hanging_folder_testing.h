#pragma once

#include <atomic>
#include <thread>

#include <QByteArray>
#include <QFile>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace quillo {

/// Plays a folder whose drive is gone, as long as it lives: whoever asks for what lies there waits. The window's thread
/// must not.
class HangingFolder {
public:
    explicit HangingFolder(const QString& path) {
        path_ = QFile::encodeName(path);
        isHanging_ = true;
    }
    ~HangingFolder() { isHanging_ = false; }

    static void visit(const char* path) {
        if (!isHanging_ || !path || !QByteArrayView(path).startsWith(path_)) return;
        if (::gettid() == ::getpid()) {
            ADD_FAILURE() << "the window waits for " << path;
            return;
        }
        while (isHanging_) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }

private:
    static inline QByteArray path_;
    static inline std::atomic<bool> isHanging_ = false;
};

}  // namespace quillo

/// In place of the system's, which the toolkit calls whatever it wants to know of a file.
extern "C" __attribute__((visibility("default"))) int statx(int folder, const char* path, int flags, unsigned mask,
                                                            struct statx* found) noexcept {
    quillo::HangingFolder::visit(path);
    return int(::syscall(SYS_statx, folder, path, flags, mask, found));
}
