#include <chrono>
#include <iostream>
#include <map>
#include <random>

#include "app/base/guarded.h"
#include "app/shell/editor/story_artist_testing.h"

// Random stories of edits in which everybody takes part. Whatever is looked at, undone and done again:
// - at each place of the history, what would be saved is what it was there before;
// - a project that is opened again looks as it did;
// - what was only looked at on the way makes no difference;
// - a key that is taken leaves the picture as it is, and undo and redo bring it back.
// A story that fails is told in the few steps that matter.
//
// For a long run: STORIES_MINUTES=30 STORIES_SEED=1000000 app_shell_editor_test --gtest_filter='EditorStories.*'
// The seed alone tells that one story.

namespace quillo {
namespace {

// ---- Stories ----

enum class Kind { edit, key, look, history };
enum class Way { none, drag, turn };

struct Act {
    QString (StoryArtist::*run)(int which, QPointF by);
    Kind kind;
    int weight;  // how often it comes to mind
    Way way = Way::none;
    int weightAmongPoses = 0;  // in stories of head poses alone
};

constexpr Act kActs[] = {
    {&StoryArtist::sculpt, Kind::edit, 16, Way::drag, 8},
    {&StoryArtist::bendLattice, Kind::edit, 8, Way::drag},
    {&StoryArtist::commitLattice, Kind::edit, 1},
    {&StoryArtist::turnJoint, Kind::edit, 4, Way::drag},
    {&StoryArtist::fillCage, Kind::edit, 3},
    {&StoryArtist::drawCage, Kind::edit, 3},
    {&StoryArtist::deleteCage, Kind::edit, 2},
    {&StoryArtist::bind, Kind::edit, 3, Way::none, 1},
    {&StoryArtist::unbind, Kind::edit, 2, Way::none, 1},
    {&StoryArtist::deleteLayer, Kind::edit, 2},
    {&StoryArtist::unite, Kind::edit, 2},
    {&StoryArtist::fade, Kind::edit, 2, Way::drag},
    {&StoryArtist::turnHead, Kind::edit, 10, Way::turn, 12},
    {&StoryArtist::look, Kind::edit, 8, Way::turn, 2},
    {&StoryArtist::addPose, Kind::key, 4, Way::none, 20},
    {&StoryArtist::updatePose, Kind::key, 2, Way::none, 14},
    {&StoryArtist::showPose, Kind::edit, 2, Way::none, 8},
    {&StoryArtist::mirrorPose, Kind::edit, 1, Way::none, 3},
    {&StoryArtist::deletePose, Kind::edit, 1, Way::none, 3},
    {&StoryArtist::addEyes, Kind::key, 4},
    {&StoryArtist::updateEyes, Kind::key, 2},
    {&StoryArtist::showEyes, Kind::edit, 2},
    {&StoryArtist::mirrorEyes, Kind::edit, 1},
    {&StoryArtist::deleteEyes, Kind::edit, 1},
    {&StoryArtist::addExpression, Kind::key, 4},
    {&StoryArtist::wearExpression, Kind::edit, 4},
    {&StoryArtist::deleteExpression, Kind::edit, 1},
    {&StoryArtist::captureSlot, Kind::edit, 1},
    {&StoryArtist::captureFace, Kind::edit, 1},
    {&StoryArtist::addClipKey, Kind::key, 4},
    {&StoryArtist::updateClipKey, Kind::key, 2},
    {&StoryArtist::deleteClipKey, Kind::edit, 1},
    {&StoryArtist::lookAtClipKey, Kind::look, 8},
    {&StoryArtist::endLookingAtClip, Kind::look, 4},
    {&StoryArtist::playClip, Kind::look, 2},
    {&StoryArtist::previewTransition, Kind::look, 3},
    {&StoryArtist::endTransition, Kind::look, 2},
    {&StoryArtist::holdKeys, Kind::look, 3},
    {&StoryArtist::releaseKeys, Kind::look, 2},
    {&StoryArtist::perform, Kind::look, 4, Way::turn, 3},
    {&StoryArtist::playTake, Kind::look, 4, Way::turn},
    {&StoryArtist::driveExpression, Kind::look, 3},
    {&StoryArtist::endPerformance, Kind::look, 4, Way::none, 2},
    {&StoryArtist::relaxAndBack, Kind::look, 3},
    {&StoryArtist::wait, Kind::look, 2},
    {&StoryArtist::undo, Kind::history, 8, Way::none, 4},
    {&StoryArtist::redo, Kind::history, 6, Way::none, 3},
    // The next ones are in stories from 1,000,000 on, the last ones from 10,000,000 on: those before stay as they were.
    {&StoryArtist::copy, Kind::edit, 8},
    {&StoryArtist::cut, Kind::edit, 8},
    {&StoryArtist::paste, Kind::edit, 24},
    {&StoryArtist::visitMocap, Kind::look, 8},
    {&StoryArtist::sculptHead, Kind::edit, 4, Way::drag, 24},
    {&StoryArtist::tiltHead, Kind::edit, 2, Way::turn, 3},
    {&StoryArtist::buildBody, Kind::edit, 12, Way::none, 5},
    {&StoryArtist::chooseHead, Kind::edit, 12, Way::none, 6},
    {&StoryArtist::switchDrive, Kind::edit, 8, Way::none, 5},
    {&StoryArtist::silencePhone, Kind::look, 4, Way::none, 2},
};
constexpr unsigned kFirstWithAllActs = 10'000'000;

/// Every other one of the latest is about head poses alone.
bool isOfPoses(unsigned seed) { return seed >= kFirstWithAllActs && seed % 2; }

std::vector<Act> actsOf(unsigned seed) {
    const int later = seed < 1'000'000 ? 10 : seed < kFirstWithAllActs ? 6 : 0;
    std::vector<Act> acts(std::begin(kActs), std::end(kActs) - later);
    if (isOfPoses(seed))
        for (Act& act : acts) act.weight = act.weightAmongPoses;
    return acts;
}

struct Step {
    Act act;
    int which = 0;
    QPointF by{};
    bool isAtOnce = false;  // before the rig has caught up with the step before
};

struct Story {
    std::vector<Step> steps;
    bool hasAutosaves = false;  // after each step
    bool isWatched = false;     // so is the picture, and each edit is undone and done again at once
};

Story storyOf(unsigned seed) {
    std::mt19937 luck(seed);  // std::uniform_int_distribution differs between machines
    const std::vector<Act> acts = actsOf(seed);
    const auto upTo = [&](int count) { return int(luck() % unsigned(count)); };
    int weights = 0;
    for (const Act& act : acts) weights += act.weight;
    const auto next = [&] {
        auto act = acts.begin();
        for (int left = upTo(weights); left >= act->weight; ++act) left -= act->weight;
        QPointF by;
        if (act->way == Way::drag) by = {4.0 * (upTo(5) - 2), 4.0 * (upTo(5) - 2)};
        if (act->way == Way::turn) by = {0.5 * (upTo(5) - 2), 0};
        if (act->way == Way::turn && seed >= kFirstWithAllActs) by.setY(0.5 * (upTo(3) - 1));
        return Step{*act, upTo(60), by, upTo(4) == 0};
    };
    Story story;
    story.hasAutosaves = upTo(2) == 0;
    for (int i = (isOfPoses(seed) ? 12 : 6) + upTo(10); i > 0; --i) story.steps.push_back(next());
    story.isWatched = isOfPoses(seed) || (seed >= kFirstWithAllActs && upTo(2) == 0);
    return story;
}

// ---- What must not differ ----

/// Ids of what was made in two sessions differ, always in the same way.
using SameIds = std::map<std::string, std::string>;

struct Comparison {
    double tolerance = 0.02;  // pixels, mostly
    SameIds* ids = nullptr;   // null: they are the same, too

    /// Empty when nothing differs to speak of; else where, and how.
    std::string operator()(const Json& before, const Json& now, const std::string& place = {}) const {
        if (isNothing(before) && isNothing(now)) return {};
        if (before.is_number() && now.is_number()   ? std::abs(before.get<double>() - now.get<double>()) <= tolerance
            : before.is_string() && now.is_string() ? isSame(before.get<std::string>(), now.get<std::string>())
                                                    : before == now)
            return {};
        if (before.is_object() && now.is_object()) return objects(before, now, place);
        if (!before.is_array() || !now.is_array() || before.size() != now.size())
            return place + ": " + shortText(before) + " has become " + shortText(now);
        for (std::size_t i = 0; i < before.size(); ++i)
            if (std::string found = (*this)(before[i], now[i], place + " " + std::to_string(i + 1)); !found.empty())
                return found;
        return {};
    }

private:
    /// Nothing is told of a layer, or that all of its points are where they are at rest.
    static bool isNothing(const Json& json) {
        return json.is_null() || json == 0 || (json.is_structured() && std::ranges::all_of(json, isNothing));
    }
    std::string objects(const Json& before, const Json& now, const std::string& place) const {
        std::vector<std::string> gone, made;
        for (const auto& [key, value] : before.items())
            if (!now.contains(key)) gone.push_back(key);
        for (const auto& [key, value] : now.items())
            if (!before.contains(key)) made.push_back(key);
        if (ids && gone.size() == made.size())
            for (std::size_t i = 0; i < gone.size(); ++i) isSame(gone[i], made[i]);
        for (const auto& [key, value] : before.items()) {
            const auto renamed = ids ? ids->find(key) : SameIds::iterator();
            const std::string& nowKey = ids && renamed != ids->end() ? renamed->second : key;
            if (std::string found = (*this)(value, now.value(nowKey, Json()), place + " › " + key); !found.empty())
                return found;
        }
        for (const std::string& key : made)
            if (!ids || gone.size() != made.size())
                if (std::string found = (*this)(Json(), now[key], place + " › " + key); !found.empty()) return found;
        return {};
    }
    bool isSame(const std::string& a, const std::string& b) const {
        return a == b || (ids && a.find('_') != a.npos && ids->try_emplace(a, b).first->second == b);
    }
    static std::string shortText(const Json& json) {
        const std::string text = json.dump();
        return text.size() > 60 ? text.substr(0, 60) + "…" : text;
    }
};

/// What would be saved at each place of the history.
class SavedPlaces {
public:
    explicit SavedPlaces(StoryArtist& artist)
        : artist_(artist), steps_(artist.commands().listen([this] { follow(); })) {}

    /// Empty, or what is another than when the history stood here before.
    std::string check() {
        const bool isOpen = artist_.hasOpenEdit();
        const Json now = latest_ = artist_.saved();
        const std::size_t place = artist_.commands().undoList().size();
        if (isOpen) {
            if (open_ && open_->bends == artist_.bends()) return Comparison()(open_->saved, now);
            open_ = {artist_.bends(), place, now};
            return {};
        }
        open_.reset();
        if (places_.size() <= place) places_.resize(place + 1);
        if (places_[place]) return Comparison()(*places_[place], now);
        places_[place] = now;
        return {};
    }
    const Json& latest() const { return latest_; }

private:
    void follow() {
        const CommandStack& commands = artist_.commands();
        std::vector<const DocumentCommand*> line;
        for (const auto& command : commands.undoList()) line.push_back(command.get());
        for (auto undone = commands.redoList().rbegin(); undone != commands.redoList().rend(); ++undone)
            line.push_back(undone->get());
        const auto common = std::size_t(std::ranges::mismatch(line_, line).in1 - line_.begin());
        places_.resize(std::min(places_.size(), common + 1));
        // The first step after an open edit is that edit, unless it was bent back.
        const bool isStep = open_ && common == open_->place && line.size() > common && !artist_.hasOpenEdit();
        if (isStep && !(places_[common] && Comparison()(*places_[common], open_->saved).empty())) {
            places_.resize(common + 1);
            places_.push_back(std::move(open_->saved));
            open_.reset();
        }
        line_ = std::move(line);
    }

    struct Open {
        int bends;
        std::size_t place;
        Json saved;
    };
    StoryArtist& artist_;
    Json latest_;
    std::vector<std::optional<Json>> places_;
    std::optional<Open> open_;
    std::vector<const DocumentCommand*> line_;  // undone ones stand last
    Subscription steps_;
};

// ---- Telling them ----

struct Told {
    std::vector<std::string> steps;
    std::vector<std::string> edits;  // those that are no looks
    std::string kind;                // of what broke; empty when all is well
    std::string fault;
};

class Storyteller {
public:
    Storyteller() { StoryArtist(studio_).drawRig(begin_); }

    Told tell(const Story& story) {
        Told told;
        try {
            play(story, told);
        } catch (...) {
            told.kind = "failure";
            told.fault = currentErrorText().toStdString();
        }
        return told;
    }

    /// Leaves out what doesn't matter for what broke.
    Told tellShortly(Story story, Told told) {
        const auto take = [&](const Story& shorter) {
            Told again = tell(shorter);
            if (again.kind != told.kind) return false;
            story = shorter;
            told = std::move(again);
            return true;
        };
        for (std::size_t count = std::max<std::size_t>(story.steps.size() / 2, 1); count > 0; count /= 2) {
            for (std::size_t from = 0; from < story.steps.size();) {
                Story shorter = story;
                const auto first = shorter.steps.begin() + std::ptrdiff_t(from);
                shorter.steps.erase(first, first + std::ptrdiff_t(std::min(count, story.steps.size() - from)));
                if (!take(shorter)) from += count;
            }
        }
        Story calm = story;
        if (std::exchange(calm.hasAutosaves, false)) take(calm);
        calm = story;
        if (std::exchange(calm.isWatched, false)) take(calm);
        for (std::size_t i = 0; i < story.steps.size(); ++i) {
            calm = story;
            if (std::exchange(calm.steps[i].isAtOnce, false)) take(calm);
        }
        return told;
    }

private:
    static void fail(Told& told, const char* kind, std::string fault) {
        if (!told.kind.empty() || fault.empty()) return;
        told.kind = kind;
        told.fault = std::move(fault);
    }

    static void act(StoryArtist& artist, const Step& step, Told& told, bool looks = true) {
        if (!step.isAtOnce) artist.settle();
        if (!looks && step.act.kind == Kind::look) return;
        const std::string done = (artist.*step.act.run)(step.which, step.by).toStdString();
        if (done.empty()) return;
        told.steps.push_back((step.isAtOnce ? "at once " : "") + done);
        if (step.act.kind != Kind::look) told.edits.push_back(done);
    }

    /// Tells where the picture jumps.
    static std::string actWatched(StoryArtist& artist, const Step& step, Told& told) {
        constexpr Comparison isSame{0.3};
        const Json before = artist.seen();
        const std::size_t steps = artist.commands().undoList().size(), acts = told.steps.size();
        const bool wasPerformed = artist.areEyesPerformed();
        act(artist, step, told);
        if (told.steps.size() == acts || step.act.kind == Kind::history || artist.hasOpenEdit()) return {};
        const Json after = artist.seen();
        std::string fault;
        if (step.act.kind == Kind::key) fault = isSame(before, after, "in the picture, when the key was taken");
        const std::size_t made = artist.commands().undoList().size() - steps;
        for (std::size_t i = 0; i < made; ++i) artist.commands().undo();
        if (fault.empty() && made > 0 && !wasPerformed)
            fault = isSame(before, artist.seen(), "in the picture, when that was undone");
        for (std::size_t i = 0; i < made; ++i) artist.commands().redo();
        if (fault.empty() && made > 0) fault = isSame(after, artist.seen(), "in the picture, when that was done again");
        return fault;
    }

    void play(const Story& story, Told& told) {
        StoryArtist artist(studio_);
        artist.open(begin_);
        SavedPlaces places(artist);
        const auto check = [&](const char* when) {
            if (std::string fault = places.check(); !fault.empty()) fail(told, "history", when + fault);
            return told.kind.empty();
        };
        if (!check("")) return;
        for (const Step& step : story.steps) {
            const Json before = story.hasAutosaves ? places.latest() : Json();
            if (story.isWatched && !step.isAtOnce && !artist.hasOpenEdit() && !artist.looksAtSomething()) {
                fail(told, "picture", actWatched(artist, step, told));
                if (!told.kind.empty()) return;
            } else {
                act(artist, step, told);
            }
            if (!story.hasAutosaves) continue;
            if (!check("in an autosave then")) return;
            fail(told, "edit", differenceFromEdit(artist, before, places.latest()));
            if (!told.kind.empty()) return;
        }
        artist.settle();
        if (!check("in the end")) return;
        const Json saved = artist.saved();

        for (int i = 0; i < 2; ++i) {
            while (!artist.commands().undoList().empty()) {
                artist.commands().undo();
                if (!check("then undone")) return;
            }
            while (!artist.commands().redoList().empty()) {
                artist.commands().redo();
                if (!check("then undone and redone")) return;
            }
        }
        artist.rest();
        const Json seen = artist.seen();
        const QString project = studio_.folder.filePath(QStringLiteral("end.qilproject"));
        artist.saveTo(project);
        const Json kept = artist.saved();
        StoryArtist other(studio_);
        other.open(project);
        fail(told, "reopened", nearly(seen, other.seen(), "then at rest, saved and opened again"));
        fail(told, "reopened",
             Comparison()(kept["shapes"], other.saved()["shapes"], "then at rest, saved, opened and saved again"));
        if (told.kind.empty())
            fail(told, "looking", differenceWithoutLooks(story, told, saved, artist.tookWhatWasShown()));
    }

    /// An edit changes what the artist meant to change, and nothing else.
    static std::string differenceFromEdit(StoryArtist& artist, Json expected, const Json& saved) {
        const auto edit = artist.takeExpected();
        if (!edit) return {};
        edit(expected["shapes"]);
        return nearly(expected["shapes"], saved["shapes"], "there, in place of that edit alone");
    }

    /// What would be saved if nothing had been looked at. Nothing to tell where looks matter.
    std::string differenceWithoutLooks(const Story& story, const Told& told, const Json& saved, bool tookWhatWasShown) {
        if (tookWhatWasShown) return {};
        StoryArtist artist(studio_);
        artist.open(begin_);
        Told without;
        for (const Step& step : story.steps) act(artist, step, without, false);
        if (artist.tookWhatWasShown() || without.edits != told.edits) return {};  // the pads were others
        SameIds ids;
        // How far a lattice or a joint moves a point depends a little on where that is shown.
        const double tolerance = kNearly * (1 + 2 * artist.bends());
        return Comparison{tolerance, &ids}(artist.saved(), saved, "by what was only looked at");
    }

    // Files add what was sculpted on a turned head to the layer's shape, which the head bends a little otherwise.
    static constexpr double kNearly = 1.5;
    static std::string nearly(const Json& before, const Json& now, const char* place) {
        return Comparison{kNearly}(before, now, place);
    }

    StoryStudio studio_;
    const QString begin_ = studio_.folder.filePath(QStringLiteral("begin.qilproject"));
};

std::string textOf(const Told& told) {
    std::string text = "The artist\n";
    for (const std::string& step : told.steps) text += "  - " + step + "\n";
    return text + told.fault + "\n";
}

TEST(EditorStories, KeepWhatTheArtistMadeWhateverIsShown) {
    constexpr unsigned kEachHasFailedOnce[] = {9,     19,    40,     115,     172,     216,      238,      278,
                                               62168, 73076, 801895, 3000022, 3000059, 11000034, 61000211, 61500014};
    Storyteller teller;
    unsigned told = 0, failed = 0;
    const auto tell = [&](unsigned seed) {
        ++told;
        const Story story = storyOf(seed);
        const Told first = teller.tell(story);
        if (first.kind.empty()) return;
        ++failed;
        ADD_FAILURE() << "Story " << seed << ". " << textOf(teller.tellShortly(story, first));
    };
    const unsigned seed = qEnvironmentVariableIntValue("STORIES_SEED");
    const int minutes = qEnvironmentVariableIntValue("STORIES_MINUTES");
    if (minutes > 0) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(minutes);
        while (std::chrono::steady_clock::now() < end) {
            std::cout << "story " << seed + told << std::endl;  // for one that ends the program
            tell(seed + told);
        }
        std::cout << failed << " of " << told << " stories failed" << std::endl;
    } else if (seed > 0) {
        tell(seed);
    } else {
        for (const unsigned each : kEachHasFailedOnce) tell(each);
    }
}

}  // namespace
}  // namespace quillo
