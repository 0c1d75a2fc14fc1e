#pragma once

#include <functional>
#include <memory>

#include <QImage>
#include <QObject>
#include <QString>

namespace quillo {

struct FilmFailure {
    QString error;   // for the log
    QString reason;  // the system's where the file can't be read, else null
};

/// Shows a film's pictures at their time, again and again, read by a thread of its own. Begins paused.
class FilmProjector {
public:
    struct Audience {
        std::function<void(const QImage& picture)> see;
        std::function<void(const FilmFailure& failure)> fail;  // nothing more comes
    };

    FilmProjector(const QString& path, Audience audience);
    /// A file that hangs holds nobody up.
    ~FilmProjector();

    void setPlaying(bool plays);

private:
    struct Reel;
    static void run(Reel& reel, const QString& path);
    void receive();

    const Audience audience_;
    QObject seat_;  // what the thread tells arrives here
    const std::shared_ptr<Reel> reel_;
};

}  // namespace quillo
