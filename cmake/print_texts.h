/*
 * Overloads of PrintTo for Qt types; GoogleTest finds them by argument-dependent lookup, so they
 * stand in the global namespace beside those types.
 */
#pragma once

// Lets failed tests show texts as texts.

#include <ostream>

#include <QByteArray>
#include <QPointF>
#include <QString>
#include <QStringList>

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
inline void PrintTo(const QByteArray& bytes, std::ostream* out) { *out << '"' << bytes.toStdString() << '"'; }
inline void PrintTo(const QPointF& point, std::ostream* out) { *out << '(' << point.x() << ", " << point.y() << ')'; }
