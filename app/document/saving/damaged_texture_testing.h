#pragma once

#include <QFile>
#include <gtest/gtest.h>

#include "app/files/zip/zip_reader.h"

namespace quillo {

/// Damages the picture that a project file has of a layer.
inline void damageTexture(const QString& project, int layer) {
    ZipReader archive = ZipReader::openFile(project);
    const ZipReader::Entry* const entry = archive.entries().get(QStringLiteral("textures/layer_%1.rgba").arg(layer));
    QFile file(project);
    ASSERT_TRUE(entry && file.open(QIODevice::ReadWrite));
    file.seek(qint64(entry->offset) + 30 + 21 + qint64(entry->storedSize) / 2);
    file.write("????");
}

}  // namespace quillo
