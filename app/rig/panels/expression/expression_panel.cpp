/*
 * Builds a card with four sections, for training, expressions, captured faces and pairs, and turns
 * taps on their rows into selections that can be deleted. Rows carry ids and look their objects up
 * again when drawn or tapped. A tap goes through chooseRow, which registers the row with the
 * delete service and records its kind in focus_. The training section describes that focus and
 * offers to delete it, so its text and deleteFocused have to agree. Document parts and controllers
 * are watched in build; state kept only in the panel needs an explicit requestRebuild.
 */
#include "app/rig/panels/expression/expression_panel.h"

#include <algorithm>

#include <QPainter>
#include <QPixmapCache>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/panels/expression/keyframes_panel.h"
#include "app/rig/panels/parts/drive_clip.h"
#include "app/rig/panels/parts/entry_menu.h"
#include "app/rig/panels/parts/expression_parts.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/points/face_cloud.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/pictures.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field_row.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

/// Pairs made together show as one.
QString keyOf(const MatchedPair& pair) { return pair.group.value_or(pair.mocapId); }

// Gives one key for each row of the pair section. Pairs (group g, face a), (group g, face b) and
// (no group, face c) yield just the keys g and c.
std::vector<QString> distinctPairKeys(const PairList& pairs) {
    OrderedSet<QString> keys;
    for (const MatchedPair& pair : pairs.pairs()) keys.insert(keyOf(pair));
    return {keys.begin(), keys.end()};
}

// Finds the first pair with this key, which stands for its whole group, or null when there is
// none. The pointer leads into the list itself, so do not keep it across a change of the pairs.
const MatchedPair* pairOf(const PairList& pairs, const QString& key) {
    const auto found = std::ranges::find_if(pairs.pairs(), [&](const MatchedPair& pair) { return keyOf(pair) == key; });
    return found == pairs.pairs().end() ? nullptr : &*found;
}

// A keyframe without a name goes by its id, so its row and its quoted description are not blank.
QString nameOf(const TrackedKeyframe& keyframe) {
    return keyframe.tracking.name.isEmpty() ? keyframe.id : keyframe.tracking.name;
}

}  // namespace

// The order of the members in the class matters here: document_ has to be set before library_ and
// pairs_, which are taken from it. The panel holds references only, so the session has to outlive
// it.
ExpressionPanel::ExpressionPanel(EditorContext& session)
    : session_(session),
      document_(session.document),
      expressions_(session.part<ExpressionController>()),
      trainer_(session.part<KernelTrainer>()),
      mocap_(session.part<MocapController>()),
      library_(document_.part<MocapLibrary>()),
      pairs_(document_.part<PairList>()) {}

ExpressionPanel::~ExpressionPanel() = default;

// Subscribes to what the sections read, then settles the focus before the views are made, because
// the training section puts it into words.
View ExpressionPanel::build() {
    watch(expressions_);
    watch(document_.part<ExpressionList>());
    watch(pairs_);
    watch(library_);
    watch(trainer_);
    watch(session_.part<ExpressionThumbnails>());
    watch(document_.part<KeyPackageList>());  // the badges tell of these two
    watch(document_.part<ClipStore>());
    // One that was chosen elsewhere counts like one that was chosen here.
    const auto expression = selectedExpression();
    // The exchange stores the new id and compares the old one. Going from "a" to "b" moves the
    // focus to the expression, while a rebuild with "b" still selected leaves a focused face or
    // pair alone. Losing the selection does not move the focus either.
    if (std::exchange(shownExpression_, expression) != expression && expression) focus_ = Focus::expression;
    shownFace_ = hasFace();
    // The footer of the faces depends only on whether there is a face, so a rebuild is asked for
    // just when that answer flips, not at the rate of the tracker.
    watch(mocap_, [this] {  // it also tells of every frame
        if (hasFace() != shownFace_) requestRebuild();
    });
    return view<KToolCard>({.title = poseMessages().expression(),
                            .key = "expression",
                            .sections = {trainingSection(), expressionSection(), faceSection(), pairSection()}});
}

// ---- Training ----

View ExpressionPanel::trainingSection() {
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto line = [&](QString text) {
        return row({.padding = {theme.spacing.sm, theme.spacing.xs}},
                   {view<KText>({.text = std::move(text), .style = &TextStyleSet::smallMuted, .maxLines = 0}).expand()});
    };
    // An empty text means that nothing can be deleted: it brings up the placeholder and also
    // disables the delete button.
    const QString focused = focusDescription();
    // During a fit, discovering regions is disabled and the fit button gives way to one that
    // cancels.
    const bool isTraining = trainer_.isTraining();
    const auto action = [](KStripAction action) { return view<KActionStrip>({.actions = {std::move(action)}}); };
    // The coroutine behind the fit button takes the trainer as a parameter instead of capturing
    // it. Its lambda is a temporary, so captures would be gone once the coroutine resumes after a
    // suspension, whereas parameters live on in its frame.
    return toolSection({
        .title = say.training(),
        .width = KToolWidth::narrow,
        .elastic = true,
        .content = column({
            // Room for two lines, whatever is selected: the buttons below keep their places.
            row({.padding = {theme.spacing.sm, 0}},
                {view<KText>({.text = focused.isEmpty() ? say.nothingSelected() : focused,
                              .style = &TextStyleSet::smallMuted,
                              .maxLines = 2})
                     .expand()
                     .tooltip(focused)})
                .height(theme.sizes.rowSpacious),
            action({.label = commonMessages().deleteSelected(),
                    .enabled = !focused.isEmpty(),
                    .onTap = [this] { deleteFocused(); }}),
            action({.label = say.discoverRegions(),
                    .tooltip = say.autoDiscoverRegions(),
                    .enabled = !isTraining,
                    .onTap = [this] { trainer_.buildRegions(); }}),
            isTraining ? action({.label = commonMessages().cancel(), .onTap = [this] { trainer_.cancel(); }})
                       : action({.label = say.fit(),
                                 .tooltip = say.fitTheExpressionModelOverTheBound(),
                                 .onTap = [this] { spawn([](KernelTrainer& t) -> Task<> { co_await t.train(); }(trainer_), "Fit"); },
                                 .color = theme.colors.textPrimary}),
            when(isTraining,
                 [&] {
                     // The fraction is passed as a callback on the trainer, not as the number it
                     // had when this view was built.
                     return view<KProgressStrip>({.fraction = live(trainer_, [this] { return trainer_.progress(); }),
                                                  .label = say.fitting()});
                 }),
            when(!trainer_.status().isEmpty() || isTraining,
                 [&] { return line(isTraining ? say.fitting() : trainer_.status()); }),
        }),
        .padded = false,
    });
}

// ---- Expressions ----

View ExpressionPanel::expressionSection() {
    // Only the number of rows is fixed here; expressionRow reads the expression itself from the
    // document when a row is asked for. The hint in the footer shows for zero or one expression
    // and goes away with the second.
    const PoseMessages say = poseMessages();
    const auto& list = document_.part<ExpressionList>().expressions();
    const double side = appThemeTokensOf(this).spacing.sm;
    constexpr double kBadges = 60;  // as wide as they are, so that names keep their room
    return toolSection({
        .title = say.expression(),
        .width = KToolWidth::narrow,
        .minWidth = appThemeTokensOf(this).sizes.rackNarrow + kBadges,
        .elastic = true,
        .content = view<LazyList>({.count = int(list.size()),
                                   .rowHeight = appThemeTokensOf(this).sizes.row,
                                   .row = [this](int index) { return expressionRow(index); }})
                       .expand(),
        .footer = column({when(list.size() < 2,  // only the face at rest
                               [&] {
                                   return column({.padding = {side, side}},
                                                 {view<KText>({.text = say.shapeTheFaceThenAdd(),
                                                               .style = &TextStyleSet::smallMuted,
                                                               .maxLines = 0})});
                               }),
                          newExpressionRow(expressions_)}),
        .padded = false,
    });
}

View ExpressionPanel::expressionRow(int index) {
    const auto& list = document_.part<ExpressionList>().expressions();
    // The list may have become shorter since the rows were counted, so an index past its end gives
    // an empty view.
    if (index >= int(list.size())) return {};
    const ExpressionKeyframe& expression = list[std::size_t(index)];
    const ThemeTokens& theme = appThemeTokensOf(this);
    // The handlers copy the id, because the reference to the expression is not good beyond a
    // change of the list.
    return view<KRow>({.title = expression.name,
                       .trailing = {expressionBadges(session_, expression.id, this),
                                    expressionThumbnail(session_, &expression, theme.sizes.row - 4)},
                       .selected = expressions_.isSelected(expression.id),
                       .onTap = [this, id = expression.id] { selectExpression(id); },
                       .onContextMenu = [this, id = expression.id](QPoint at) { showExpressionMenu(id, at); }})
        .key(expression.id);
}

// Returns a copied id instead of the pointer, so that build can still compare it after the
// expression itself has been removed.
std::optional<QString> ExpressionPanel::selectedExpression() const {
    const ExpressionKeyframe* const selected = expressions_.selected();
    return selected ? std::optional(selected->id) : std::nullopt;
}

// The test and the removal are handed on for later use and therefore own a copy of the id. The
// last callback borrows its locals by reference and has to run before this method returns.
void ExpressionPanel::selectExpression(const QString& id) {
    auto& expressions = expressions_;
    chooseRow(Focus::expression, [&expressions, id] { return expressions.isSelected(id); },
              [&expressions, id] { expressions.remove(id); }, [&] { expressions.select(id); });
}

void ExpressionPanel::showExpressionMenu(const QString& id, QPoint at) {
    const ExpressionKeyframe* const expression = document_.part<ExpressionList>().findById(id);
    // The expression is looked up afresh, as it may have gone since its row was drawn; no menu
    // opens then. The menu's actions hold the id for the same reason.
    if (!expression) return;
    showEntryMenu(this,
                  {.name = expression->name,
                   .extras = {{.label = motionMessages().setAnimation(),
                               .onTap = [&session = session_, id] { driveClipWithExpression(session, id); }}},
                   .renameTitle = poseMessages().renameExpression(),
                   .onRename = [&expressions = expressions_, id](const QString& name) { expressions.rename(id, name); },
                   .onDelete = [&expressions = expressions_, id] { expressions.remove(id); }},
                  at);
}

// ---- A performer's faces ----

/// Nothing is tracked before the first frame.
bool ExpressionPanel::hasFace() const {
    // Either blend shapes or points are enough to count as a face. The pointer is dereferenced
    // without a test, so faceToCapture has to give a frame even while nothing is tracked.
    const TrackerFrame& frame = *mocap_.faceToCapture();
    return !frame.blendShapes.empty() || !frame.points.empty();
}

// Flattens groups and keyframes into one list of rows. With group g (a, b) open, group h (c)
// folded and d in no group, the rows are g, a, b, h, d.
std::vector<ExpressionPanel::FaceRow> ExpressionPanel::faceRows() const {
    std::vector<FaceRow> rows;
    for (const KeyframeGroup& group : library_.data().groups) {
        rows.push_back({.id = group.id, .isGroup = true});
        // Groups start out folded: only ids that were put into openGroups_ show their members.
        if (!openGroups_.contains(group.id)) continue;
        for (const QString& member : group.members) rows.push_back({.id = member, .isMember = true});
    }
    for (const QString& id : ungroupedKeyframeIds(library_)) rows.push_back({.id = id});
    return rows;
}

View ExpressionPanel::faceSection() {
    // The lambda below keeps its own copy of these rows, so the count and each index belong to the
    // same list even when the library changes before the next build.
    const std::vector<FaceRow> rows = faceRows();
    return toolSection({
        .title = trackerMessages().mocapKeyframe(),
        .width = KToolWidth::narrow,
        .elastic = true,
        .content = view<LazyList>({.count = int(rows.size()),
                                   .rowHeight = appThemeTokensOf(this).sizes.row,
                                   .row = [this, rows](int index) { return faceRow(rows[std::size_t(index)]); }})
                       .expand(),
        .footer = view<KTextFieldRow>({.value = nextMocapKeyframeName(library_.data()),
                                       .hint = poseMessages().keyframeName(),
                                       .button = poseMessages().capture(),
                                       .buttonTooltip = hasFace() ? poseMessages().bindTheCurrentMocapFrameAndCage()
                                                                  : trackerMessages().connectPhone(),
                                       .enabled = hasFace(),
                                       .onSubmit =
                                           [this](const QString& name) {
                                               // The face is fetched again on submit, so the frame
                                               // of that moment is captured and not the one from
                                               // the last build.
                                               captureMocapKeyframe(session_, *mocap_.faceToCapture(), name);
                                           }}),
        .padded = false,
    });
}

View ExpressionPanel::faceRow(const FaceRow& row) {
    const QString id = row.id;
    if (row.isGroup) {
        // A row holds no more than an id, so a group or keyframe deleted in the meantime is
        // noticed here and gives an empty view.
        const KeyframeGroup* const group = findKeyframeGroup(library_, id);
        if (!group) return {};
        return view<KRow>({.title = group->name,
                           .fold = openGroups_.contains(id) ? KRowFold::open : KRowFold::folded,
                           .trailing = {view<KText>({.text = QString::number(group->members.size()),
                                                     .style = &TextStyleSet::smallMuted})},
                           .selected = pairs_.armedGroupId() == id,
                           .heading = true,
                           .onTap = [this, id] { armGroup(id); },
                           .onToggle =
                               [this, id] {
                                   // Erasing tells whether the id was there: an open group is
                                   // folded by it, a folded one is inserted instead. Nothing
                                   // watches this set, hence the rebuild.
                                   if (!openGroups_.erase(id)) openGroups_.insert(id);
                                   requestRebuild();
                               }})
            .key(id);
    }
    const TrackedKeyframe* const keyframe = findMocapKeyframe(library_, id);
    if (!keyframe) return {};
    // A member's key is its id with a slash added, which keeps it apart from the key of a loose
    // row or a heading with the same id.
    return view<KRow>({.title = nameOf(*keyframe),
                       .level = row.isMember ? 1 : 0,
                       .trailing = {faceThumbnail(*keyframe)},
                       .selected = pairs_.armedKeyframeId() == id,
                       .onTap = [this, id] { armKeyframe(id); }})
        .key(row.isMember ? id + u'/' : id);
}

/// Captured faces never change.
View ExpressionPanel::faceThumbnail(const TrackedKeyframe& keyframe) const {
    // The picture is painted at 96 pixels whatever the row height, and the tile shows it 4 less
    // than a row high.
    constexpr int kSide = 96;
    const double side = appThemeTokensOf(this).sizes.row - 4;
    // QPixmapCache is shared by the whole application, so the prefix keeps these keys apart from
    // others. The key names no frame contents, which works only as long as the frame behind an id
    // stays as it is.
    const QString key = QStringLiteral("face-") + keyframe.id;
    QPixmap picture;
    // The cache may drop pictures at any time to stay within its limit; a miss just paints the
    // face again.
    if (!QPixmapCache::find(key, &picture)) {
        picture = QPixmap(kSide, kSide);
        // A new QPixmap has undefined contents, so it is filled before the face is painted onto
        // it.
        picture.fill(Qt::black);
        QPainter painter(&picture);
        FaceMaskPainting{std::make_shared<const TrackerFrame>(keyframe.tracking.frame)}.paint(painter, picture.size(),
                                                                                             appThemeTokensOf(this));
        // The painter has to let go of the pixmap before it is handed to the cache, so that the
        // finished picture is what gets shared.
        painter.end();
        QPixmapCache::insert(key, picture);
    }
    return view<KImageTile>({.side = side, .image = picture, .label = nameOf(keyframe)});
}

// The highlight is not stored in the row but read from the armed id in the pair list, so arming
// something else takes it away here too.
void ExpressionPanel::armKeyframe(const QString& id) {
    chooseRow(Focus::mocap, [this, id] { return pairs_.armedKeyframeId() == id; },
              [&session = session_, id] { deleteMocapKeyframe(session, id); },
              [&] {
                  pairs_.armKeyframe(id);
                  showMocapKeyframe(session_, id);
              });
}

void ExpressionPanel::armGroup(const QString& id) {
    const KeyframeGroup* const group = findKeyframeGroup(library_, id);
    if (!group) return;
    // The id is copied out first, so the group pointer is not needed once the arming begins. An
    // empty group has no front element to read and gets an empty id.
    const QString first = group->members.empty() ? QString() : group->members.front();
    chooseRow(Focus::mocap, [this, id] { return pairs_.armedGroupId() == id; },
              [&session = session_, id] { deleteKeyframeGroup(session, id); },
              [&] {
                  pairs_.armGroup(id);
                  showMocapKeyframe(session_, first);
              });
}

// ---- Pairs ----

View ExpressionPanel::pairSection() {
    // Each key becomes one row, so a group that was paired as a whole takes a single line. The
    // tooltip goes by cases: what to tap while no pair is possible, then the whole group if one is
    // to be paired, else the single armed keyframe.
    const PoseMessages say = poseMessages();
    const std::vector<QString> keys = distinctPairKeys(pairs_);
    const bool canPair = expressions_.canPair();
    return toolSection({
        .title = say.pairs(),
        .width = KToolWidth::narrow,
        .elastic = true,
        .content = view<LazyList>({.count = int(keys.size()),
                                   .rowHeight = appThemeTokensOf(this).sizes.rowSpacious,
                                   .row = [this, keys](int index) { return pairRow(keys[std::size_t(index)]); }})
                       .expand(),
        .footer = view<KTextFieldRow>(
            {.value = expressions_.nextPairName(),
             .hint = commonMessages().name(),
             .button = commonMessages().add(),
             .buttonTooltip = !canPair                     ? say.tapAnExpressionAndAMocapKeyframe()
                              : expressions_.groupToPair() ? say.pairTheActiveExpressionWithTheWhole()
                                                           : say.pairTheActiveExpressionWithTheArmed(),
             .enabled = canPair,
             .onSubmit = [this](const QString& name) { expressions_.pairSelection(name); }}),
        .padded = false,
    });
}

View ExpressionPanel::pairRow(const QString& key) {
    // For a group this is its first pair, whose name and expression speak for the others.
    const MatchedPair* const pair = pairOf(pairs_, key);
    if (!pair) return {};
    const ExpressionKeyframe* const expression = document_.part<ExpressionList>().findById(pair->exprId);
    const KeyframeGroup* const group = pair->group ? findKeyframeGroup(library_, *pair->group) : nullptr;
    const TrackedKeyframe* const face = findMocapKeyframe(library_, pair->mocapId);
    const QString missing = commonMessages().missing();
    // A pair made from a group is judged by the group alone: if that is not found, the row says it
    // is missing even when the pair's own keyframe still exists.
    const QString source = pair->group ? (group ? group->name : missing) : (face ? nameOf(*face) : missing);
    return view<KRow>({.title = pair->name,
                       .subtitle = poseMessages().firstToAndFromSecond(expression ? expression->name : missing, source),
                       .density = KRowDensity::spacious,
                       .selected = focus_ == Focus::pair && focusedPair_ == key,
                       .onTap = [this, key] { selectPair(key); }})
        .key(key);
}

// Choosing a pair also selects its expression and shows its face, so the focus must be kept from
// slipping to the expression.
void ExpressionPanel::selectPair(const QString& key) {
    const MatchedPair* const found = pairOf(pairs_, key);
    if (!found) return;
    // The callback works on a copy, because the pointer leads into the pair list and may not
    // survive a change made while selecting.
    const MatchedPair pair = *found;
    chooseRow(Focus::pair, [this, key] { return focus_ == Focus::pair && focusedPair_ == key; },
              [&expressions = expressions_, key] { expressions.removePairs(key); },
              [&] {
                  expressions_.select(pair.exprId);
                  // Records the new selection at once, so that build sees no change. If "a" was
                  // shown and the pair selects "b", build would otherwise take "b" for a choice
                  // made elsewhere and move the focus from the pair to the expression.
                  shownExpression_ = selectedExpression();
                  showFaceOf(session_, pair);
                  focusedPair_ = key;
              });
}

// ---- What can be deleted ----

void ExpressionPanel::chooseRow(Focus focus, std::function<bool()> isHighlighted, std::function<void()> remove,
                                const std::function<void()>& select) {
    // The highlight test and the removal move into the delete service, tied to this panel's list.
    // The callback that selects is passed separately and borrows from the caller's stack, so it
    // must not be stored.
    session_.part<DeleteTargetService>().choose(
        {.list = listWithFocus(this), .isHighlighted = std::move(isHighlighted), .remove = std::move(remove)}, select);
    // Set after the selection. A pair passes its highlight test only when this and focusedPair_
    // both match, and focusedPair_ was written by the callback just before.
    focus_ = focus;
    // focus_ is plain state that no watch reports, yet the training section and the pair highlight
    // depend on it.
    requestRebuild();
}

// Names what deleteFocused would remove, and returns an empty text when the focus is unset or its
// object is not found.
QString ExpressionPanel::focusDescription() const {
    const PoseMessages say = poseMessages();
    // Only the kind is lowered, the name keeps its capitals: "Group" and "Brows" become group
    // "Brows".
    const auto quoted = [](const QString& kind, const QString& name) {
        return QStringLiteral("%1 \"%2\"").arg(kind.toLower(), name);
    };
    if (focus_ == Focus::expression) {
        if (const ExpressionKeyframe* expression = expressions_.selected())
            return say.expressionNameLowerText(expression->name);
    } else if (focus_ == Focus::mocap) {
        // The armed keyframe is tried before the armed group, in the same order as in
        // deleteFocused. Change both together, or the text may name something other than what gets
        // deleted.
        const TrackedKeyframe* const face =
            pairs_.armedKeyframeId() ? findMocapKeyframe(library_, *pairs_.armedKeyframeId()) : nullptr;
        if (face) return quoted(trackerMessages().mocapKeyframe(), nameOf(*face));
        if (const auto& id = pairs_.armedGroupId()) {
            const KeyframeGroup* const group = findKeyframeGroup(library_, *id);
            return quoted(commonMessages().group(), group ? group->name : QString());
        }
    } else if (focus_ == Focus::pair) {
        // Looked up by key each time, so a pair removed elsewhere leaves no stale name behind.
        if (const MatchedPair* pair = pairOf(pairs_, focusedPair_)) return quoted(say.pairs(), pair->name);
    }
    return {};
}

void ExpressionPanel::deleteFocused() {
    // The focus is cleared before anything is removed, so a second press does nothing until
    // something is chosen again or build finds a different expression selected.
    const auto focus = std::exchange(focus_, std::nullopt);
    if (!focus) return;
    switch (*focus) {
        case Focus::expression:
            if (const ExpressionKeyframe* expression = expressions_.selected()) expressions_.remove(expression->id);
            break;
        case Focus::mocap:
            // At most one of the two is deleted in a press: with a keyframe armed, the group is
            // not looked at.
            if (const auto keyframe = pairs_.armedKeyframeId()) deleteMocapKeyframe(session_, *keyframe);
            else if (const auto group = pairs_.armedGroupId()) deleteKeyframeGroup(session_, *group);
            break;
        // removePairs gets the same key that the row was made from, a group's id or a keyframe's,
        // while the exchange empties focusedPair_ so that no later row matches the deleted one.
        case Focus::pair: expressions_.removePairs(std::exchange(focusedPair_, {})); break;
    }
    requestRebuild();
}

}  // namespace quillo
