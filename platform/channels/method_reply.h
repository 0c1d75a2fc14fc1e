/*
 * Holds one of three outcomes, made only through the static functions, so that the fields agree
 * with the kind: a value comes with success alone, a code and message with an error alone. The
 * accessors don't check the kind; the fields that don't belong to it are simply empty.
 */
#pragma once

#include <utility>

#include <QString>
#include <QVariant>

namespace quillo::platform {

/// The answer to a method call: a value (perhaps none), an error, or "not implemented".
class MethodReply {
public:
    static MethodReply success(QVariant value = {}) { return {Kind::Success, std::move(value), {}, {}}; }
    static MethodReply error(QString code, QString message) {
        return {Kind::Error, {}, std::move(code), std::move(message)};
    }
    static MethodReply notImplemented() { return {Kind::NotImplemented, {}, {}, {}}; }

    bool isSuccess() const { return kind_ == Kind::Success; }
    bool isNotImplemented() const { return kind_ == Kind::NotImplemented; }

    const QVariant& value() const { return value_; }
    const QString& errorCode() const { return errorCode_; }
    const QString& errorMessage() const { return errorMessage_; }

    // Compares the kind as well: success() and notImplemented() hold equal fields, yet differ. Two
    // errors of one code differ if their messages do.
    friend bool operator==(const MethodReply&, const MethodReply&) = default;

private:
    enum class Kind { Success, Error, NotImplemented };
    MethodReply(Kind kind, QVariant value, QString code, QString message)
        : kind_(kind), value_(std::move(value)), errorCode_(std::move(code)), errorMessage_(std::move(message)) {}

    Kind kind_;
    QVariant value_;
    QString errorCode_;
    QString errorMessage_;
};

}  // namespace quillo::platform
