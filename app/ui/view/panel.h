#pragma once

#include <unordered_map>

#include <QWidget>

#include "app/base/change_notifier.h"
#include "app/ui/view/view.h"

namespace quillo {

class FlexLayout;

/// A piece of the screen that is a function of state: derive, describe in build() what it shows, and
/// name with watch() what it was made from. README.md has an example.
///
/// Any number of notices in one turn of the event loop make one rebuild, before the next painting. A
/// hidden panel waits until it is shown. Changes of theme and language rebuild by themselves.
class Panel : public QWidget {
public:
    explicit Panel(QWidget* parent = nullptr);
    ~Panel() override;

    /// For changes that no watched notifier tells: the panel's own members.
    void requestRebuild();
    /// Brings it up to date now.
    void rebuildNow();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool hasHeightForWidth() const override;
    int heightForWidth(int width) const override;

protected:
    /// What the panel shows now. Called often: it only reads.
    virtual View build() = 0;

    /// Called in build(), and by rows of lists: rebuilds when the notifier tells. Lasts until the next build, so a
    /// panel always follows the things that it shows now. Gives the notifier back:
    ///   const Clip& clip = watch(clips_.current());
    template <class Notifier>
    Notifier& watch(Notifier& notifier) {
        return watch(notifier, [this] { requestRebuild(); });
    }
    /// The same for a panel that does something else than rebuild.
    template <class Notifier, class Answer>
    Notifier& watch(Notifier& notifier, Answer answer) {
        watchSource(&notifier, [&] { return notifier.listen([answer = std::move(answer)](auto&&...) { answer(); }); });
        return notifier;
    }

    bool event(QEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    struct Watched {
        Subscription subscription;
        int build = 0;  // the last one that asked for it
    };

    template <class Listen>
    void watchSource(const void* source, Listen listen) {
        Watched& watched = watched_[source];
        if (!watched.subscription) watched.subscription = listen();
        watched.build = builds_;
    }
    void ensureBuilt() const;

    FlexLayout* layout_;
    std::unordered_map<const void*, Watched> watched_;
    int builds_ = 0;
    bool stale_ = true;
    bool posted_ = false;
    bool building_ = false;
};

}  // namespace quillo
