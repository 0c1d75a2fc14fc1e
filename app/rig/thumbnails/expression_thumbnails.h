#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include <QImage>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/ordered_set.h"
#include "app/base/task.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class CoverRenderer;
class LiveModelSession;
struct EditorContext;
struct ExpressionKeyframe;

/// The fingerprints of a document's pictures, by layer.
using ArtworkHashes = std::map<int, QString>;

/// Pictures of a session's expressions: `session.part<ExpressionThumbnails>()`. Listeners hear of each new one.
class ExpressionThumbnails final : public ChangeNotifier, public EditorPart {
public:
    struct Inputs {
        /// A model of the document beside its preview.
        std::function<Task<std::unique_ptr<LiveModelSession>>()> openModel{};
        CoverRenderer* renderer = nullptr;
        QString folder{};  // where pictures are kept
    };
    ExpressionThumbnails(EditorContext& session, Inputs inputs);
    /// Has no pictures.
    explicit ExpressionThumbnails(EditorContext& session) : ExpressionThumbnails(session, Inputs()) {}

    /// The picture to show now: null, or one of the expression as it was, until the present one is made. 256 pixels at
    /// its longer side.
    QImage request(const ExpressionKeyframe& expression);

    void reset() override;
    void dispose() override { guard_.renew(); }

private:
    struct Picture {
        QImage image{};
        QString content{};
    };
    Task<> makePictures();
    Task<> hashArtwork();
    void forgetArtwork();
    bool isPresent(const ExpressionKeyframe& expression) const;
    Task<> render(std::vector<QString> expressionIds, ArtworkHashes artwork);
    void store(const QString& id, Picture picture);
    bool load(const QString& id, const QString& content);
    void save(const QString& id, const Picture& picture) const;
    void evict(const QString& id);
    QString fileOf(const QString& id, const char* ending) const;

    EditorContext& session_;
    const Inputs with_;
    std::unordered_map<QString, Picture> pictures_;
    std::optional<ArtworkHashes> artwork_;  // none while it isn't known
    int repaints_ = 0;                      // of the artwork
    OrderedSet<QString> queue_;
    bool isWorking_ = false;
    LifetimeGuard guard_;
    Subscription removed_;
    Subscription repainted_;
};

/// Equal for expressions that look the same.
QString expressionContentHash(const ExpressionKeyframe& expression, const ArtworkHashes& artwork);

}  // namespace quillo
