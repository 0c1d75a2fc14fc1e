/*
 * Builds two panels of the media card: one tells what drives the face, the other offers the file
 * actions. Each build() registers what it depends on with watch() and derives its rows afresh from
 * the services, so the info panel keeps no copy of their state. The files panel keeps one thing
 * between builds, the text its last action returned, and asks for a rebuild itself when that text
 * arrives.
 */
#include "app/tracker/panels/rack/media_card.h"

#include <algorithm>

#include "app/base/when_done.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/files/tracker/frame_index.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/panels/device/phone_link_chip.h"
#include "app/tracker/panels/files/mocap_file_actions.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr qint64 kLongTake = 5000;  // frames; longer ones are read from their file while they play

struct Fact {
    QString label;
    QString value;
};

/// Below each other, with their values in one column. A name may take two lines.
Views factRows(const QWidget* context, const std::vector<Fact>& facts) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    const TextStyle style = TextStyleSet(theme).smallMuted();
    // The widest label sets the width for all rows, which is what lines the values up.
    double labelWidth = 0;
    for (const Fact& fact : facts) labelWidth = std::max<double>(labelWidth, textWidth(fact.label, style));
    return each(facts, [&](const Fact& fact) {
        return row({.gap = theme.spacing.sm, .align = Align::Center},
                   {view<KText>({.text = fact.label, .style = &TextStyleSet::smallMuted}).width(labelWidth),
                    view<KText>({.text = fact.value, .style = &TextStyleSet::smallSecondary, .maxLines = 2})
                        .expand()
                        .tooltip(fact.value)})
            .minHeight(theme.sizes.row);
    });
}

// One decimal: 1340 milliseconds become 1.3 and the unit.
QString seconds(qint64 milliseconds) {
    return QString::number(double(milliseconds) / 1000, 'f', 1) + motionMessages().secondsUnit();
}

// A strip with a single button. The tooltip is passed on for a disabled action as well, so it can
// say why the action can't be used.
View action(QString label, QString tooltip, Callback<void()> onTap, bool isEnabled = true) {
    KActionStrip::Props strip;
    strip.actions.push_back({.label = std::move(label), .tooltip = std::move(tooltip), .enabled = isEnabled, .onTap = std::move(onTap)});
    return view<KActionStrip>(std::move(strip));
}

}  // namespace

// ---- What drives the face ----

MediaInfoSection::MediaInfoSection(EditorContext& session)
    : session_(session),
      link_(session.part<PhoneLinkService>()),
      mocap_(session.part<MocapController>()),
      library_(session.document.part<MocapLibrary>()) {}

View MediaInfoSection::build() {
    watch(link_);
    watch(library_);
    watch(session_.document.layers);
    watch(mocap_.state());
    std::vector<Fact> facts;
    QString told;
    // A connected phone adds rows, a disconnected one adds nothing, and the states in between are
    // told as a sentence. That sentence can stand above the rows of a take.
    const PhoneLinkService::State phone = link_.state();
    if (phone == PhoneLinkService::State::connected) {
        facts.push_back({trackerMessages().phone(), link_.name()});
        // The lag row appears just when the link reports a silence.
        if (const auto silence = link_.silence()) facts.push_back({motionMessages().lag(), seconds(silence->count())});
    } else if (phone != PhoneLinkService::State::disconnected) {
        told = phoneLinkText(link_);
    }
    // A recording counts only in recorded mode; in the others the pointer is null and the whole
    // block is skipped.
    if (const Recording* take = mocap_.mode() == MocapSourceMode::recorded ? mocap_.recording() : nullptr) {
        const qint64 duration = mocap_.take() ? mocap_.take()->duration() : 0;
        // Frames are counted at both ends, so there is one interval fewer: 301 frames in 10000 ms
        // make 300 * 1000 / 10000 = 30 per second. A duration of 0, also used when there is no
        // take, gives a rate of 0 instead of a division by zero.
        const double rate = duration < 1 ? 0 : double(mocap_.frameCount() - 1) * 1000 / double(duration);
        facts.push_back({commonMessages().name(), take->name().isEmpty() ? QStringLiteral("—") : take->name()});
        facts.push_back({commonMessages().frames(), QString::number(mocap_.frameCount())});
        facts.push_back({commonMessages().duration(), seconds(duration)});
        facts.push_back({trackerMessages().rate(), commonMessages().fpsFps(QString::number(rate, 'f', 1))});
        // Exactly 5000 frames don't count as long yet.
        if (mocap_.frameCount() > kLongTake) facts.push_back({trackerMessages().playback(), trackerMessages().streamed()});
    }
    // The hint is a last resort, for when neither phone nor take had anything to say. It depends
    // on whether the library holds recordings to choose from.
    if (facts.empty() && told.isEmpty())
        told = library_.data().recordings.empty() ? wayToTakes(session_) : trackerMessages().chooseAClipToShowIt();
    return column({when(!told.isEmpty(),
                        [&] { return view<KText>({.text = told, .style = &TextStyleSet::smallMuted, .maxLines = 0}); }),
                   factRows(this, facts)});
}

// ---- Files ----

MediaFilesSection::MediaFilesSection(EditorContext& session)
    : session_(session), library_(session.document.part<MocapLibrary>()) {}

View MediaFilesSection::build() {
    watch(library_);
    watch(session_.document.layers);
    const TrackerMessages say = trackerMessages();
    // Adding and loading need a document to put things into, exporting needs something in the
    // library. The two conditions are separate, as an empty library must not block an import.
    const bool hasDocument = session_.document.layers.document(), hasMocap = !library_.data().isEmpty();
    const QString noMocap = wayToTakes(session_);
    // Makes a tap handler from one of the file actions. The pointer is captured by value because
    // the handler outlives this call.
    const auto doing = [this](Task<QString> (*action)(EditorContext&)) {
        return [this, action] {
            // The action ends later, and what follows uses this panel; guard_, a member that goes
            // with the panel, is passed along for that reason.
            whenDone(guard_, action(session_), "MediaFilesSection", [this](const QString& told) {
                status_ = told;
                // status_ is a plain string that nothing watches, so the new text wouldn't show
                // without this.
                requestRebuild();
            });
        };
    };
    // A disabled action gets noMocap as its tooltip in place of its usual one. The spring keeps
    // the status apart from the buttons, and without a status its padded column is left out.
    return column({
        action(say.addMocap(), hasDocument ? say.singleTakesOrSnapshots() : noMocap, doing(importMocap), hasDocument),
        action(say.loadMocap(), hasDocument ? say.everythingInAnExportedSet() : noMocap, doing(loadMocapSet), hasDocument),
        action(say.exportMocap(), hasMocap ? QString() : noMocap, doing(exportMocapSet), hasMocap),
        spring(),
        when(!status_.isEmpty(),
             [&] {
                 const double side = appThemeTokensOf(this).spacing.sm;
                 return column({.padding = {side, side}},
                               {view<KText>({.text = status_, .style = &TextStyleSet::smallMuted, .maxLines = 0})});
             }),
    });
}

}  // namespace quillo
