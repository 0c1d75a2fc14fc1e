#include "app/stage/film/film_projector.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include <QFile>

#include "app/base/guarded.h"
#include "app/stage/film/film_reader.h"

namespace quillo {

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto kLongestGap = std::chrono::milliseconds(100);  // between pictures of a film that is too much for the machine
constexpr auto kMostDelay = std::chrono::seconds(1);          // after which the film goes on from where it is

}  // namespace

/// What the thread and the projector share.
struct FilmProjector::Reel {
    std::mutex mutex;
    std::condition_variable changed;
    bool isWanted = true;
    bool isPlaying = false;
    std::function<void()> tell;
    // What wasn't received yet.
    std::optional<QImage> picture;
    std::optional<FilmFailure> failure;

    bool goesOn() {
        const std::lock_guard lock(mutex);
        return isWanted;
    }
    /// Waits while the film is paused. False when it isn't wanted any more; `waited` tells whether it was paused.
    bool awaitPlaying(bool& waited) {
        std::unique_lock lock(mutex);
        waited = !isPlaying;
        changed.wait(lock, [this] { return isPlaying || !isWanted; });
        return isWanted;
    }
    void awaitTime(Clock::time_point time) {
        std::unique_lock lock(mutex);
        changed.wait_until(lock, time, [this] { return !isWanted; });
    }
    template <class Value>
    void send(std::optional<Value>& place, Value value) {
        const std::lock_guard lock(mutex);
        place = std::move(value);
        if (isWanted) tell();
    }
};

FilmProjector::FilmProjector(const QString& path, Audience audience)
    : audience_(std::move(audience)), reel_(std::make_shared<Reel>()) {
    reel_->tell = [this] { QMetaObject::invokeMethod(&seat_, [this] { receive(); }, Qt::QueuedConnection); };
    std::thread([reel = reel_, path] { run(*reel, path); }).detach();
}

FilmProjector::~FilmProjector() {
    const std::lock_guard lock(reel_->mutex);
    reel_->isWanted = false;
    reel_->changed.notify_all();
}

void FilmProjector::setPlaying(bool plays) {
    const std::lock_guard lock(reel_->mutex);
    reel_->isPlaying = plays;
    reel_->changed.notify_all();
}

/// Where the audience is slower than the film, it sees the newest picture.
void FilmProjector::receive() {
    std::unique_lock lock(reel_->mutex);
    const std::optional<QImage> picture = std::exchange(reel_->picture, {});
    const std::optional<FilmFailure> failure = std::exchange(reel_->failure, {});
    lock.unlock();
    if (picture) audience_.see(*picture);
    if (failure) audience_.fail(*failure);
}

void FilmProjector::run(Reel& reel, const QString& path) try {
    Clock::time_point begin = Clock::now(), shown;
    while (reel.goesOn()) {
        FilmReader film(path, [&reel] { return reel.goesOn(); });  // anew in each round: not every film can be wound back
        bool hasPicture = false;
        while (film.next()) {
            hasPicture = true;
            bool waited = false;
            if (!reel.awaitPlaying(waited)) return;
            const Clock::time_point now = Clock::now();
            if (waited || now > begin + film.time() + kMostDelay) begin = now - film.time();
            const Clock::time_point due = begin + film.time();
            if (now > due + film.length() && now < shown + kLongestGap) continue;  // too late for this one
            QImage picture = film.picture();
            reel.awaitTime(due);
            shown = Clock::now();
            reel.send(reel.picture, std::move(picture));
        }
        if (!hasPicture && reel.goesOn()) throw std::runtime_error("there is no picture in it");
        if (film.time() == film.time().zero()) return;  // a still needs no second round
        begin += film.time() + film.length();
    }
} catch (...) {
    const QString error = currentErrorText();
    QFile file(path);
    reel.send(reel.failure, FilmFailure{error, file.open(QIODevice::ReadOnly) ? QString() : file.errorString()});
}

}  // namespace quillo
