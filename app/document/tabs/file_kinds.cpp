/*
 * Sorts a path by its extension, ignoring case, and asks the disk only when no known extension
 * matches, so a folder named like a known file counts as that file.
 */
#include "app/document/tabs/file_kinds.h"

#include <algorithm>

#include <QFileInfo>

namespace quillo {

namespace {

struct Extension {
    QLatin1StringView text;
    OpenedKind kind;
};

constexpr Extension kExtensions[] = {
    {QLatin1StringView("qilproject"), OpenedKind::project},
    {QLatin1StringView("vntr"), OpenedKind::project},
    {QLatin1StringView("psd"), OpenedKind::psd},
    {QLatin1StringView("png"), OpenedKind::image},
    {QLatin1StringView("jpg"), OpenedKind::image},
    {QLatin1StringView("jpeg"), OpenedKind::image},
    {QLatin1StringView("webp"), OpenedKind::image},
};

}  // namespace

OpenedKind bundleFileKindOf(const QString& path) {
    const qsizetype dot = path.lastIndexOf(u'.');
    // A dot before the last separator belongs to a folder: in "/my.files/readme" the dot is at 3
    // and the slash at 9. Without dot or separator both are -1 and the test fails, too.
    if (dot > std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\'))) {
        const QStringView extension = QStringView(path).sliced(dot + 1);
        for (const Extension& known : kExtensions)
            if (extension.compare(known.text, Qt::CaseInsensitive) == 0) return known.kind;
    }
    return QFileInfo(path).isDir() ? OpenedKind::folder : OpenedKind::other;
}

}  // namespace quillo
