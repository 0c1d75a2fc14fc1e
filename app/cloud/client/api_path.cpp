/*
 * Builds request paths by percent-encoding each id, so that a slash in one stays data.
 */
#include "app/cloud/client/api_path.h"

#include <stdexcept>

#include <QUrl>

namespace quillo {

QString apiQueryText(const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }

QString detail::fillApiPath(const char* pattern, const std::vector<QString>& ids) {
    const QStringList pieces = QString::fromLatin1(pattern).split(QStringLiteral("{}"));
    // Two gaps split a pattern into three pieces, hence the one more.
    if (pieces.size() != qsizetype(ids.size()) + 1)
        throw std::logic_error(std::string("wrong number of ids for ") + pattern);
    QString path = pieces.first();
    for (std::size_t i = 0; i < ids.size(); ++i) {
        // Encoding leaves dots as they are, so these would still act as path steps.
        if (ids[i].isEmpty() || ids[i] == QLatin1String(".") || ids[i] == QLatin1String("..")) return {};
        path += apiQueryText(ids[i]) + pieces[qsizetype(i) + 1];
    }
    return path;
}

}  // namespace quillo
