#pragma once

#include "app/base/deflate.h"

namespace quillo {

/// Does what deflateBytes() does, for long data with several threads. The result depends on nothing but the bytes.
DeflatedBytes deflateInBlocks(QByteArrayView bytes);

}  // namespace quillo
