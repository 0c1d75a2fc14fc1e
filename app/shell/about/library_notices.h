#pragma once

#include <functional>
#include <span>
#include <vector>

#include <QString>
#include <QStringList>

namespace quillo {

/// The licence notice of one or more packages.
struct NoticeEntry {
    QStringList packages;
    QString text;
};

/// The notices of the open-source packages that the app is built from. Nothing is read before someone
/// asks for them.
class NoticeRegistry {
public:
    /// Takes one entry; false when no more are wanted.
    using Take = std::function<bool(NoticeEntry)>;
    using Collector = std::function<void(const Take& take)>;

    void addCollector(Collector collector) { collectors_.push_back(std::move(collector)); }

    /// Gives the entries of all collectors in their order, read anew each time.
    void collect(const Take& take) const;

private:
    std::vector<Collector> collectors_;
};

struct LibraryNotice {
    const char* name;  // as shown
    const char* stem;  // of the text's file in assets/licenses/native
};

/// What this build contains.
std::span<const LibraryNotice> libraryNoticeTable();

void registerLibraryNotices(NoticeRegistry& registry);
/// Those of the depth models that artists can fetch.
void registerModelNotices(NoticeRegistry& registry);

}  // namespace quillo
