#pragma once

// The numbers of the ZIP format that the writer and the reader share.

#include <QtGlobal>

namespace quillo::zip {

constexpr quint32 kLocalHeader = 0x04034b50;
constexpr quint32 kDirectoryEntry = 0x02014b50;
constexpr quint32 kDirectoryEnd = 0x06054b50;
constexpr quint32 kDirectoryEnd64 = 0x06064b50;
constexpr quint32 kDirectoryEnd64Locator = 0x07064b50;
constexpr quint16 kExtraField64 = 1;

constexpr quint16 kStored = 0;
constexpr quint16 kDeflated = 8;

// A field that holds its largest value has the real one in a ZIP64 record.
constexpr quint16 kIn64Short = 0xFFFF;
constexpr quint32 kIn64 = 0xFFFFFFFF;

constexpr int kLocalHeaderSize = 30;
constexpr int kDirectoryEntrySize = 46;
constexpr int kDirectoryEndSize = 22;
constexpr int kDirectoryEnd64Size = 56;
constexpr int kDirectoryEnd64LocatorSize = 20;

}  // namespace quillo::zip
