#pragma once

#include <memory>

#include <QByteArray>
#include <QByteArrayView>

struct evp_md_ctx_st;

namespace quillo::platform {

/// A SHA-256 hash that takes its data piece by piece. Any thread may use one of its own.
class Sha256 {
public:
    Sha256();
    ~Sha256();

    void add(QByteArrayView bytes);
    /// 64 lower-case hexadecimal digits; ends the hash.
    QByteArray hex();

private:
    struct Free {
        void operator()(evp_md_ctx_st* context) const;
    };
    const std::unique_ptr<evp_md_ctx_st, Free> context_;
};

}  // namespace quillo::platform
