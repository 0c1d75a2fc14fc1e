/*
 * Turns a folder into a document in three steps: it finds the pictures and sorts their paths,
 * decodes and crops them on several threads, and hands the records to buildPictureLayerTree. The
 * sorted order lasts through all of them, so it decides the layers' ids and which failure is
 * reported.
 */
#include "app/document/import/picture_folder.h"

#include <exception>
#include <stdexcept>

#include <QDir>
#include <QDirIterator>
#include <QtConcurrentMap>

#include "app/document/import/decode_picture.h"
#include "app/document/import/natural_sort.h"

namespace quillo {

namespace {

/// The paths of the pictures below the folder, relative to it.
QStringList findPictures(const QString& folder) {
    QStringList found;
    const QDir root(folder);
    // Hidden files are asked for too: on Unix a picture called just ".png" is one.
    QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
    while (files.hasNext()) {
        const QString path = files.next();
        // Without a dot lastIndexOf gives -1, so the whole path is the ending and matches neither.
        const QString ending = path.sliced(path.lastIndexOf(u'.') + 1).toLower();
        if (ending != QLatin1String("png") && ending != QLatin1String("webp")) continue;
        found.push_back(root.relativeFilePath(path));
    }
    return found;
}

PictureRecord readPicture(const QString& folder, const QString& path, DocumentMessages messages) {
    PictureRecord picture;
    picture.groupPath = path.split(u'/');
    picture.name = picture.groupPath.takeLast();
    // Only the last ending goes: "left.v2.png" becomes "left.v2". A dot at the very start stays,
    // or ".png" would have no name.
    if (const qsizetype dot = picture.name.lastIndexOf(u'.'); dot > 0) picture.name.truncate(dot);

    const QImage image = decodeImageFile(folder + u'/' + path, picture.name, messages);
    picture.width = image.width();
    picture.height = image.height();
    // Four bytes a pixel leave no padding at the end of a row, so the rows can be read as one
    // block. It is a view: `image` must live until the crop is made.
    const QByteArrayView rgba(image.constBits(), image.sizeInBytes());
    picture.bounds = visibleBounds(rgba, picture.width, picture.height);
    if (picture.bounds) picture.pixels = cropRgba(rgba, picture.width, *picture.bounds);
    return picture;
}

struct Reading {
    PictureRecord picture{};
    std::exception_ptr failure{};
};

}  // namespace

PictureImport readPictureFolder(const QString& folder, DocumentMessages messages) {
    const QStringList paths = naturalSort(findPictures(folder));
    if (paths.isEmpty()) throw std::runtime_error("No PNG files in " + folder.toStdString());

    // The results come in the order of the paths, whichever thread is done first. A failure is
    // kept with its path instead of leaving the worker, so with several bad pictures the artist is
    // told of the first in sorted order.
    auto readings = QtConcurrent::blockingMapped<std::vector<Reading>>(paths, [&](const QString& path) {
        Reading reading;
        try {
            reading.picture = readPicture(folder, path, messages);
        } catch (...) {
            reading.failure = std::current_exception();
        }
        return reading;
    });
    std::vector<PictureRecord> pictures;
    for (Reading& reading : readings) {
        if (reading.failure) std::rethrow_exception(reading.failure);
        pictures.push_back(std::move(reading.picture));
    }

    PictureImport import = buildPictureLayerTree(std::move(pictures));
    // Pictures were found, but none has a visible pixel.
    if (import.document.rootLayers.empty())
        throw std::runtime_error("Every PNG in " + folder.toStdString() + " is empty");
    return import;
}

}  // namespace quillo
