#include "app/document/tabs/file_kinds.h"

#include <algorithm>

#include <QFileInfo>

namespace quillo {

namespace {

struct Extension {
    QLatin1StringView text;
    BundleFileKind kind;
};

constexpr Extension kExtensions[] = {
    {QLatin1StringView("qilproject"), BundleFileKind::project},
    {QLatin1StringView("vntr"), BundleFileKind::project},
    {QLatin1StringView("psd"), BundleFileKind::psd},
    {QLatin1StringView("png"), BundleFileKind::picture},
    {QLatin1StringView("jpg"), BundleFileKind::picture},
    {QLatin1StringView("jpeg"), BundleFileKind::picture},
    {QLatin1StringView("webp"), BundleFileKind::picture},
};

}  // namespace

BundleFileKind bundleFileKindOf(const QString& path) {
    const qsizetype dot = path.lastIndexOf(u'.');
    if (dot > std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\'))) {
        const QStringView extension = QStringView(path).sliced(dot + 1);
        for (const Extension& known : kExtensions)
            if (extension.compare(known.text, Qt::CaseInsensitive) == 0) return known.kind;
    }
    return QFileInfo(path).isDir() ? BundleFileKind::folder : BundleFileKind::other;
}

}  // namespace quillo
