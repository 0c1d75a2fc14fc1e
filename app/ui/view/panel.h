#pragma once

#include <vector>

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

    /// Called in build(): rebuilds when the notifier tells. Lasts until the next build, so a panel
    /// always follows the things that it shows now. Gives the notifier back:
    ///   const Clip& clip = watch(clips_.current());
    template <class Notifier>
    Notifier& watch(Notifier& notifier) {
        watchSource(&notifier, [&] { return notifier.listen([this](auto&&...) { requestRebuild(); }); });
        return notifier;
    }

    bool event(QEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    struct Watched {
        const void* source;
        Subscription subscription;
    };

    template <class Listen>
    void watchSource(const void* source, Listen listen) {
        if (watchCount_ < watched_.size()) {
            Watched& old = watched_[watchCount_];
            if (old.source != source || !old.subscription) old = {source, listen()};
        } else {
            watched_.push_back({source, listen()});
        }
        ++watchCount_;
    }
    void ensureBuilt() const;

    FlexLayout* layout_;
    std::vector<Watched> watched_;
    std::size_t watchCount_ = 0;
    bool stale_ = true;
    bool posted_ = false;
    bool building_ = false;
};

}  // namespace quillo
