#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include <QImage>

namespace quillo {

/// Gives the pictures of a film one after the other, without sound. What fails throws a std::runtime_error that says why.
class FilmReader {
public:
    /// `isWanted` is asked again and again, also while a slow file is waited for; reading ends when it says no.
    FilmReader(const QString& path, std::function<bool()> isWanted);
    ~FilmReader();

    /// Goes on to the next picture, the first one at first. False at the end.
    bool next();
    /// Since the beginning of the film.
    std::chrono::microseconds time() const;
    /// How long a picture lasts.
    std::chrono::microseconds length() const;
    /// Upright, and null where memory is short. Takes as long as reading it.
    QImage picture();

private:
    struct Film;
    std::unique_ptr<Film> film_;
};

}  // namespace quillo
