#pragma once

#include <memory>
#include <optional>
#include <set>
#include <vector>

#include <QImage>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/stage/depth/depth_models.h"

namespace quillo {

class BackgroundTaskTracker;
class CoverRenderer;
class EditorSession;

/// Bakes the depth and the normals of documents' layers, one document at a time. Listeners hear of its progress.
class DepthBakeEngine final : public ChangeNotifier {
public:
    struct Inputs {
        const EngineBindings& engine;
        CoverRenderer& painter;  // of whole documents; of its own, since saves need covers meanwhile
        BackgroundTaskTracker* tasks = nullptr;
    };
    explicit DepthBakeEngine(const Inputs& inputs) : with_(inputs) {}
    ~DepthBakeEngine();

    bool isBusy() const { return isBusy_; }
    double progress() const { return progress_; }     // 0 to 1
    const QString& notice() const { return notice_; }  // why the last bake failed; null when it didn't
    /// What the loaded model runs on; empty without one.
    QString providerName() const { return model_ ? model_->providerName() : QString(); }

    /// Gives the document its relief. False when it has no new one; the one before stays then.
    Task<bool> bake(EditorSession& session, DepthEncoder encoder);
    /// Takes up a bake that was made earlier. False when there is none.
    Task<bool> restore(EditorSession& session, DepthEncoder encoder);

    // What can be seen of a document at several moments, such as with open and closed eyes: each helps the next bake.

    bool captureState(EditorSession& session);
    void clearStates();
    int stateCount() const { return int(states_.size()); }
    QStringList stateLabels() const;

private:
    /// Which document: a session can open another one.
    struct Document {
        WeakGuard session;
        int revision = 0;
        bool operator==(const Document&) const = default;
    };
    struct State {
        Document document;
        QImage picture;  // straight RGBA
        std::set<int> visible;
    };

    struct Run;

    static Document documentOf(EditorSession& session);
    static bool isCurrent(const Run& run);
    // The stages of a bake. They return early when the document was closed meanwhile.
    Task<> run(EditorSession& session, DepthEncoder encoder);
    Task<> loadModel(DepthEncoder encoder);
    Task<> drawLayers(Run& run);
    Task<> drawComposites(Run& run);
    Task<> inferDepth(Run& run);
    Task<> takeResults(Run& run);
    QImage compositeOf(EditorSession& session, QSize size) const;
    bool fail(EditorSession* session, const QString& text);
    void setProgress(double progress);

    const Inputs with_;
    std::unique_ptr<DepthModelHandle> model_;
    std::optional<DepthEncoder> encoder_;  // of the loaded model
    bool isBusy_ = false;
    double progress_ = 0;
    QString notice_;
    std::optional<Document> last_;
    std::vector<State> states_;
    LifetimeGuard guard_;
};

}  // namespace quillo
