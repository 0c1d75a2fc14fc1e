#pragma once

#include <memory>
#include <optional>

#include "app/engine/context/editor_session.h"
#include "app/stage/scene/item_transform.h"
#include "platform/ticker/frame_ticker.h"

namespace quillo {

class LayerViewSource;
class LiveModelSession;
struct KernelSchema;
struct LayerDocument;
struct LiveDriveRequest;

/// An open document as the stage sees it.
struct StageDocument {
    EditorSession* session = nullptr;
    std::shared_ptr<void> keepAlive{};  // holds the memory of the session, which may have ended
    QString title{};  // empty for one without a file
    QString path{};   // of its project; empty for one never saved

    QString name() const;
};

/// Something that performs: its place on the stage, and the rig behind it.
class StageItem : public StageItemState {
public:
    StageItem();
    virtual ~StageItem() = default;
    StageItem(const StageItem&) = delete;
    StageItem& operator=(const StageItem&) = delete;

    /// No other item of this run has it.
    qint64 id() const { return id_; }

    WeakGuard watch() const { return guard_.watch(); }

    const StageItemState& state() const { return *this; }
    void setState(const StageItemState& state) { StageItemState::operator=(state); }
    StageItemTransform transform() const { return {position, scale, rot, documentSize()}; }
    void setTransform(const StageItemTransform& transform);
    QSizeF documentSize() const;  // empty while it shows nothing
    const LayerDocument* layerTree() const;

    /// What painters draw; null while there is nothing. Ask again after each notice.
    virtual LayerViewSource* source() const = 0;
    /// Listens to what may change `source()` or its layer tree.
    virtual void follow(ListenerScope& scope, const std::function<void()>& changed) const = 0;

    /// Has it move. Can be called again at any time.
    virtual void attach() = 0;
    virtual void release() = 0;
    virtual void drive(const LiveDriveRequest& request) = 0;
    /// Shows at once what drives it, and not with the next frame.
    virtual void showNow() = 0;
    /// It looks as it did before a face drove it.
    virtual void letGo() = 0;
    /// The input of its trained kernel; none without one.
    virtual std::optional<KernelSchema> kernelSchema() const = 0;
    /// What it is called without a name of its own.
    virtual QString label() const = 0;

    bool followsFace = false;  // that this studio tracks, at this moment

private:
    const qint64 id_;
    const LifetimeGuard guard_;
};

/// The rig of an open document.
class StageSceneItem final : public StageItem {
public:
    explicit StageSceneItem(StageDocument document);
    ~StageSceneItem() override { StageSceneItem::release(); }

    EditorSession& session() const { return *document_.session; }
    EditorContext& context() const { return document_.session->context(); }
    /// False once the document was closed.
    bool isOpen() const { return bool(alive_); }

    LayerViewSource* source() const override;
    void follow(ListenerScope& scope, const std::function<void()>& changed) const override;
    void attach() override;
    void release() override;
    void drive(const LiveDriveRequest& request) override;
    void showNow() override;
    void letGo() override;
    std::optional<KernelSchema> kernelSchema() const override;
    QString label() const override;

private:
    const StageDocument document_;
    const WeakGuard alive_;
    bool isAttached_ = false;
};

/// A runtime model without a document.
class StageRuntimeItem final : public StageItem {
public:
    explicit StageRuntimeItem(std::unique_ptr<LiveModelSession> model);
    ~StageRuntimeItem() override;

    LiveModelSession* model() const { return model_.get(); }
    /// It wears no tracked face any more.
    void forgetFace();

    LayerViewSource* source() const override;
    void follow(ListenerScope& scope, const std::function<void()>& changed) const override;
    void attach() override;
    void release() override;
    void drive(const LiveDriveRequest& request) override;
    void showNow() override;
    void letGo() override;
    std::optional<KernelSchema> kernelSchema() const override;
    QString label() const override;

private:
    void tick(std::chrono::microseconds elapsed);

    std::unique_ptr<LiveModelSession> model_;
    platform::FrameTicker ticker_;
    std::chrono::microseconds lastTick_{};
    bool isDriven_ = false;  // since then
};

}  // namespace quillo
