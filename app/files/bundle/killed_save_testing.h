#pragma once

#include <algorithm>
#include <csignal>
#include <functional>
#include <random>

#include <QElapsedTimer>
#include <sys/wait.h>
#include <unistd.h>

#include "app/base/log.h"

namespace quillo {

/// Runs two saves in turn in a process of their own, and ends it with signal 9 at a random moment after the
/// first one is done. The moment is measured in saves, however busy the machine is.
inline void killWhileSaving(std::mt19937& random, const std::function<void()>& first, const std::function<void()>& second) {
    int done[2];
    if (pipe(done) != 0) return;
    QElapsedTimer clock;
    clock.start();
    const pid_t child = fork();
    if (child == 0) {
        setLogSink([](const QString&) {});
        for (;;) {
            first();
            if (write(done[1], "x", 1) != 1) _exit(1);
            second();
        }
    }
    char byte;
    if (read(done[0], &byte, 1) == 1) usleep(unsigned(random() % std::max<qint64>(1, 2 * clock.nsecsElapsed() / 1000)));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(done[0]);
    close(done[1]);
}

}  // namespace quillo
