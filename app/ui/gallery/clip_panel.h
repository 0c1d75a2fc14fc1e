#pragma once

#include <vector>

#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct SampleClip {
    int id;
    QString name;
};

/// A small store for the panel below.
class SampleClips final : public ChangeNotifier {
public:
    const std::vector<SampleClip>& all() const { return clips_; }
    int playing() const { return playing_; }
    std::vector<SampleClip> matching(const QString& text) const;

    void add();
    void remove(int id);
    void play(int id);

private:
    std::vector<SampleClip> clips_{{1, "Blink"}, {2, "Smile & nod"}, {3, "Look up"}, {4, "Hair in the wind"}};
    int nextId_ = 5;
    int playing_ = 0;
};

/// How a panel is written: a list with a search.
class ClipPanel final : public Panel {
public:
    explicit ClipPanel(SampleClips& clips) : clips_(clips) {}

protected:
    View build() override;

private:
    View clipRow(const SampleClip& clip);

    SampleClips& clips_;
    TextController search_;
};

}  // namespace quillo
