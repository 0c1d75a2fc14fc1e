/*
 * Lets a caller ask an AppLocalizations for a text by its name, without knowing which topic class
 * holds it. A method makes a temporary topic object from *this, calls the method of the same name
 * on it with the same arguments in the same order, and returns the QString by value, so the result
 * outlives the temporary. The language is that of this object, not that of currentMessages(). The
 * methods stand in blocks by topic, from CommonMessages to SettingsMessages, and share one class
 * scope, so a name without arguments can belong to one topic only.
 */
#include "app/l10n/app_localizations.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"

namespace quillo {

// A text without arguments has the language of *this as its only input here, so asking again after
// the user chose another language needs another AppLocalizations, not just another call.
QString AppLocalizations::accept() const { return CommonMessages(*this).accept(); }
QString AppLocalizations::across() const { return CommonMessages(*this).across(); }
QString AppLocalizations::actions() const { return CommonMessages(*this).actions(); }
QString AppLocalizations::activate() const { return CommonMessages(*this).activate(); }
QString AppLocalizations::active() const { return CommonMessages(*this).active(); }
QString AppLocalizations::add() const { return CommonMessages(*this).add(); }
// Takes text and no numbers: an int or a double as the target doesn't compile. A numbered target
// has to be made into a QString first.
QString AppLocalizations::addToTarget(const QString& target) const { return CommonMessages(*this).addToTarget(target); }
QString AppLocalizations::all() const { return CommonMessages(*this).all(); }
QString AppLocalizations::analyzing() const { return CommonMessages(*this).analyzing(); }
// Nothing is subtracted here. A caller that has listed 3 of 10 errors and wants to mention the
// others passes 7, not 10.
QString AppLocalizations::andCountMoreErrors(MessageNumber count) const { return CommonMessages(*this).andCountMoreErrors(count); }
QString AppLocalizations::angle() const { return CommonMessages(*this).angle(); }
QString AppLocalizations::app() const { return CommonMessages(*this).app(); }
QString AppLocalizations::apply() const { return CommonMessages(*this).apply(); }
// The amount isn't scaled, so 2048 goes on as 2048 and not as 2. A negative amount keeps its sign:
// -3 reads "-3 B" in English.
QString AppLocalizations::bytesB(MessageNumber bytes) const { return CommonMessages(*this).bytesB(bytes); }
QString AppLocalizations::cancel() const { return CommonMessages(*this).cancel(); }
QString AppLocalizations::change() const { return CommonMessages(*this).change(); }
QString AppLocalizations::changed() const { return CommonMessages(*this).changed(); }
QString AppLocalizations::checking() const { return CommonMessages(*this).checking(); }
QString AppLocalizations::chosen() const { return CommonMessages(*this).chosen(); }
QString AppLocalizations::classify() const { return CommonMessages(*this).classify(); }
QString AppLocalizations::clear() const { return CommonMessages(*this).clear(); }
QString AppLocalizations::clearEsc() const { return CommonMessages(*this).clearEsc(); }
QString AppLocalizations::clearSelection() const { return CommonMessages(*this).clearSelection(); }
QString AppLocalizations::close() const { return CommonMessages(*this).close(); }
QString AppLocalizations::colour() const { return CommonMessages(*this).colour(); }
QString AppLocalizations::commit() const { return CommonMessages(*this).commit(); }
QString AppLocalizations::complete() const { return CommonMessages(*this).complete(); }
QString AppLocalizations::computing() const { return CommonMessages(*this).computing(); }
QString AppLocalizations::confirm() const { return CommonMessages(*this).confirm(); }
// `continue` is a keyword of C++ and can't name a method, so this name needs its ending.
QString AppLocalizations::continueDots() const { return CommonMessages(*this).continueDots(); }
QString AppLocalizations::couldNotAcceptIt() const { return CommonMessages(*this).couldNotAcceptIt(); }
// Both arguments are QStrings, so the compiler doesn't notice when they are swapped. In English,
// "a" and "b" give "Could not load a: b". Neither is escaped: "<b>" stays "<b>", so a view that
// renders rich text has to be told that this is plain text.
QString AppLocalizations::couldNotLoadNameError(const QString& name, const QString& error) const { return CommonMessages(*this).couldNotLoadNameError(name, error); }
// Takes the reason as finished text and passes it on as it is. It is not translated on the way, so
// the sentence can be in one language and the reason in another.
QString AppLocalizations::couldNotSaveError(const QString& error) const { return CommonMessages(*this).couldNotSaveError(error); }
// The count travels as a number, not as text, which leaves it to CommonMessages to put the words
// around it into the form that the number needs.
QString AppLocalizations::countSelected(MessageNumber count) const { return CommonMessages(*this).countSelected(count); }
QString AppLocalizations::create() const { return CommonMessages(*this).create(); }
QString AppLocalizations::creating() const { return CommonMessages(*this).creating(); }
QString AppLocalizations::date() const { return CommonMessages(*this).date(); }
// Wants whole days. The caller divides the time span and decides how to round it: 36 hours has to
// become 1 or 2 before the call, because 1.5 is a double and is refused.
QString AppLocalizations::daysDAgo(MessageNumber days) const { return CommonMessages(*this).daysDAgo(days); }
QString AppLocalizations::decline() const { return CommonMessages(*this).decline(); }
QString AppLocalizations::deleteSelected() const { return CommonMessages(*this).deleteSelected(); }
QString AppLocalizations::deletingFailed() const { return CommonMessages(*this).deletingFailed(); }
QString AppLocalizations::description() const { return CommonMessages(*this).description(); }
QString AppLocalizations::details() const { return CommonMessages(*this).details(); }
QString AppLocalizations::direction() const { return CommonMessages(*this).direction(); }
QString AppLocalizations::discard() const { return CommonMessages(*this).discard(); }
QString AppLocalizations::disconnect() const { return CommonMessages(*this).disconnect(); }
QString AppLocalizations::dismissColourPicker() const { return CommonMessages(*this).dismissColourPicker(); }
QString AppLocalizations::displacement() const { return CommonMessages(*this).displacement(); }
QString AppLocalizations::done() const { return CommonMessages(*this).done(); }
QString AppLocalizations::doneEdit() const { return CommonMessages(*this).doneEdit(); }
QString AppLocalizations::download() const { return CommonMessages(*this).download(); }
QString AppLocalizations::downloadFailed() const { return CommonMessages(*this).downloadFailed(); }
QString AppLocalizations::duration() const { return CommonMessages(*this).duration(); }
QString AppLocalizations::edit() const { return CommonMessages(*this).edit(); }
QString AppLocalizations::end() const { return CommonMessages(*this).end(); }
QString AppLocalizations::error() const { return CommonMessages(*this).error(); }
QString AppLocalizations::exit() const { return CommonMessages(*this).exit(); }
// Joins two finished texts and gives no hint of which is which beyond their order. Swapping them
// compiles and shows up in the text only.
QString AppLocalizations::firstSecondText(const QString& first, const QString& second) const { return CommonMessages(*this).firstSecondText(first, second); }
// The rate is text because it may have a fraction, which a MessageNumber can't hold. The caller
// chooses the decimals, for example "29.97" or "30".
QString AppLocalizations::fpsFps(const QString& fps) const { return CommonMessages(*this).fpsFps(fps); }
QString AppLocalizations::frames() const { return CommonMessages(*this).frames(); }
QString AppLocalizations::group() const { return CommonMessages(*this).group(); }
QString AppLocalizations::high() const { return CommonMessages(*this).high(); }
// Counts in hours, where daysDAgo counts in days and minutesMinAgo in minutes. Choosing the unit
// is up to the caller; 90 minutes are not turned into hours here.
QString AppLocalizations::hoursHAgo(MessageNumber hours) const { return CommonMessages(*this).hoursHAgo(hours); }
QString AppLocalizations::i() const { return CommonMessages(*this).i(); }
QString AppLocalizations::info() const { return CommonMessages(*this).info(); }
QString AppLocalizations::input() const { return CommonMessages(*this).input(); }
QString AppLocalizations::justNow() const { return CommonMessages(*this).justNow(); }
QString AppLocalizations::kind() const { return CommonMessages(*this).kind(); }
QString AppLocalizations::label() const { return CommonMessages(*this).label(); }
// The label is text and the number isn't, so the two can't change places by mistake: the swapped
// call doesn't compile.
QString AppLocalizations::labelNumber(const QString& label, MessageNumber number) const { return CommonMessages(*this).labelNumber(label, number); }
// The percentage is a whole number that the caller has already multiplied: a share of 0.25 is
// passed as 25. Passing 0.25 itself doesn't compile, since a double is refused.
QString AppLocalizations::labelPercent(const QString& label, MessageNumber percent) const { return CommonMessages(*this).labelPercent(label, percent); }
// The form for values that labelNumber and labelPercent can't take, such as decimals or words. The
// value has to be finished text, with its unit if it needs one.
QString AppLocalizations::labelValue(const QString& label, const QString& value) const { return CommonMessages(*this).labelValue(label, value); }
QString AppLocalizations::learnMore() const { return CommonMessages(*this).learnMore(); }
QString AppLocalizations::left() const { return CommonMessages(*this).left(); }
QString AppLocalizations::leftButton() const { return CommonMessages(*this).leftButton(); }
// Has the same two parameters as leftPlusRight below, so taking one for the other still compiles
// and changes just what is shown between the texts.
QString AppLocalizations::leftRightText(const QString& left, const QString& right) const { return CommonMessages(*this).leftRightText(left, right); }
QString AppLocalizations::leftPlusRight(const QString& left, const QString& right) const { return CommonMessages(*this).leftPlusRight(left, right); }
QString AppLocalizations::length() const { return CommonMessages(*this).length(); }
QString AppLocalizations::loading() const { return CommonMessages(*this).loading(); }
// The name hides AppLocalizations::name() inside this body, so `name` is the caller's text here
// and not the translated word.
QString AppLocalizations::loadingName(const QString& name) const { return CommonMessages(*this).loadingName(name); }
QString AppLocalizations::low() const { return CommonMessages(*this).low(); }
QString AppLocalizations::manual() const { return CommonMessages(*this).manual(); }
QString AppLocalizations::message() const { return CommonMessages(*this).message(); }
QString AppLocalizations::messageOptional() const { return CommonMessages(*this).messageOptional(); }
QString AppLocalizations::min() const { return CommonMessages(*this).min(); }
// Takes minutes as a whole number. Under a minute the caller has 0 to pass, or can use justNow()
// instead, since nothing here switches between the two.
QString AppLocalizations::minutesMinAgo(MessageNumber minutes) const { return CommonMessages(*this).minutesMinAgo(minutes); }
QString AppLocalizations::missing() const { return CommonMessages(*this).missing(); }
QString AppLocalizations::mixed() const { return CommonMessages(*this).mixed(); }
QString AppLocalizations::mode() const { return CommonMessages(*this).mode(); }
QString AppLocalizations::model() const { return CommonMessages(*this).model(); }
// For milliseconds that are already formatted, for instance "16.7". The method below takes whole
// ones as a number, and a double fits neither without being formatted first.
QString AppLocalizations::millisecondsText(const QString& ms) const { return CommonMessages(*this).millisecondsText(ms); }
// For whole milliseconds. Given a measured 16.7 the caller must round to 17 or use
// millisecondsText with "16.7".
QString AppLocalizations::milliseconds(MessageNumber ms) const { return CommonMessages(*this).milliseconds(ms); }
QString AppLocalizations::name() const { return CommonMessages(*this).name(); }
// The contents are a text of their own, made before this call, so a count in them has already been
// put into words in whatever language the caller used. Use the same AppLocalizations for both
// parts.
QString AppLocalizations::nameAndItsContents(const QString& name, const QString& contents) const { return CommonMessages(*this).nameAndItsContents(name, contents); }
// Doesn't look at the names already in use. Copying the same thing twice asks for the same text
// twice, so a caller that needs unique names has to check the result.
QString AppLocalizations::nameCopy(const QString& name) const { return CommonMessages(*this).nameCopy(name); }
QString AppLocalizations::noMatches() const { return CommonMessages(*this).noMatches(); }
QString AppLocalizations::noMatchesSentence() const { return CommonMessages(*this).noMatchesSentence(); }
QString AppLocalizations::noResults() const { return CommonMessages(*this).noResults(); }
QString AppLocalizations::none() const { return CommonMessages(*this).none(); }
QString AppLocalizations::notLoaded() const { return CommonMessages(*this).notLoaded(); }
QString AppLocalizations::note() const { return CommonMessages(*this).note(); }
QString AppLocalizations::nothingLoaded() const { return CommonMessages(*this).nothingLoaded(); }
// Inside the body `number` is the argument, which hides this method's own name. The call after the
// dot is looked up in CommonMessages, so it isn't a recursion.
QString AppLocalizations::number(MessageNumber number) const { return CommonMessages(*this).number(number); }
QString AppLocalizations::off() const { return CommonMessages(*this).off(); }
QString AppLocalizations::ok() const { return CommonMessages(*this).ok(); }
QString AppLocalizations::on() const { return CommonMessages(*this).on(); }
QString AppLocalizations::open() const { return CommonMessages(*this).open(); }
QString AppLocalizations::openInBrowser() const { return CommonMessages(*this).openInBrowser(); }
QString AppLocalizations::padding() const { return CommonMessages(*this).padding(); }
QString AppLocalizations::pause() const { return CommonMessages(*this).pause(); }
QString AppLocalizations::pending() const { return CommonMessages(*this).pending(); }
// The argument hides the method's name here as in number(). It is the percentage itself: half is
// 50, not 0.5.
QString AppLocalizations::percent(MessageNumber percent) const { return CommonMessages(*this).percent(percent); }
QString AppLocalizations::pickAColour() const { return CommonMessages(*this).pickAColour(); }
// Whole pixels only. A size in logical units with a fraction, such as 12.5, has to be rounded by
// the caller before it fits a MessageNumber.
QString AppLocalizations::pixelsPx(MessageNumber pixels) const { return CommonMessages(*this).pixelsPx(pixels); }
QString AppLocalizations::play() const { return CommonMessages(*this).play(); }
QString AppLocalizations::position() const { return CommonMessages(*this).position(); }
QString AppLocalizations::preview() const { return CommonMessages(*this).preview(); }
QString AppLocalizations::properties() const { return CommonMessages(*this).properties(); }
QString AppLocalizations::recompute() const { return CommonMessages(*this).recompute(); }
QString AppLocalizations::refresh() const { return CommonMessages(*this).refresh(); }
QString AppLocalizations::remove() const { return CommonMessages(*this).remove(); }
QString AppLocalizations::rename() const { return CommonMessages(*this).rename(); }
// Has its own entry in CommonMessages apart from rename() and renameName(), so the right one is
// chosen by calling it, not by adding dots or a name to the shortest one.
QString AppLocalizations::renameDots() const { return CommonMessages(*this).renameDots(); }
// Puts the name into the sentence instead of leaving it to the caller to append, because languages
// differ in where the name goes.
QString AppLocalizations::renameName(const QString& name) const { return CommonMessages(*this).renameName(name); }
QString AppLocalizations::rendering() const { return CommonMessages(*this).rendering(); }
QString AppLocalizations::requesting() const { return CommonMessages(*this).requesting(); }
QString AppLocalizations::resend() const { return CommonMessages(*this).resend(); }
QString AppLocalizations::reset() const { return CommonMessages(*this).reset(); }
QString AppLocalizations::response() const { return CommonMessages(*this).response(); }
QString AppLocalizations::restore() const { return CommonMessages(*this).restore(); }
QString AppLocalizations::right() const { return CommonMessages(*this).right(); }
QString AppLocalizations::rightButton() const { return CommonMessages(*this).rightButton(); }
QString AppLocalizations::sLower() const { return CommonMessages(*this).sLower(); }
QString AppLocalizations::save() const { return CommonMessages(*this).save(); }
QString AppLocalizations::saved() const { return CommonMessages(*this).saved(); }
QString AppLocalizations::search() const { return CommonMessages(*this).search(); }
// The scope is inserted as given. If it is a word of the app rather than of the user, take it from
// the same AppLocalizations, or the text mixes two languages.
QString AppLocalizations::searchScope(const QString& scope) const { return CommonMessages(*this).searchScope(scope); }
// Seconds as text, so "1.25" is possible. secondsShort below takes a number and thus whole seconds
// only.
QString AppLocalizations::secondsSpaced(const QString& seconds) const { return CommonMessages(*this).secondsSpaced(seconds); }
// A MessageNumber has no place for a fraction: 1.5 seconds must be rounded or go through
// secondsSpaced as "1.5".
QString AppLocalizations::secondsShort(MessageNumber seconds) const { return CommonMessages(*this).secondsShort(seconds); }
QString AppLocalizations::send() const { return CommonMessages(*this).send(); }
QString AppLocalizations::sensitivity() const { return CommonMessages(*this).sensitivity(); }
QString AppLocalizations::set() const { return CommonMessages(*this).set(); }
QString AppLocalizations::setup() const { return CommonMessages(*this).setup(); }
QString AppLocalizations::size() const { return CommonMessages(*this).size(); }
// The unit belongs to the method and the number to the caller, who has divided the bytes already.
// The size is text, so its decimals are the caller's choice, for example "1.5".
QString AppLocalizations::sizeGb(const QString& size) const { return CommonMessages(*this).sizeGb(size); }
// Unlike bytesB, which takes the count itself, this takes a finished text. Handing it the number
// of bytes doesn't compile until it has been formatted.
QString AppLocalizations::sizeKb(const QString& size) const { return CommonMessages(*this).sizeKb(size); }
// The same shape as sizeGb and sizeKb. Going from one unit to the next is not done here, so the
// caller picks the method that fits the size.
QString AppLocalizations::sizeMb(const QString& size) const { return CommonMessages(*this).sizeMb(size); }
QString AppLocalizations::speed() const { return CommonMessages(*this).speed(); }
// A whole number, without the decimals that a text argument such as the one of valueHz would
// allow. A speed of 0.4 has to be rounded, here to 0.
QString AppLocalizations::speedPxS(MessageNumber speed) const { return CommonMessages(*this).speedPxS(speed); }
QString AppLocalizations::status() const { return CommonMessages(*this).status(); }
QString AppLocalizations::stop() const { return CommonMessages(*this).stop(); }
QString AppLocalizations::strength() const { return CommonMessages(*this).strength(); }
QString AppLocalizations::tapWhatToDeleteFirst() const { return CommonMessages(*this).tapWhatToDeleteFirst(); }
QString AppLocalizations::thatDidNotWork() const { return CommonMessages(*this).thatDidNotWork(); }
QString AppLocalizations::thatDidNotWorkSentence() const { return CommonMessages(*this).thatDidNotWorkSentence(); }
QString AppLocalizations::threshold() const { return CommonMessages(*this).threshold(); }
QString AppLocalizations::title() const { return CommonMessages(*this).title(); }
QString AppLocalizations::tryAgain() const { return CommonMessages(*this).tryAgain(); }
QString AppLocalizations::u() const { return CommonMessages(*this).u(); }
QString AppLocalizations::untitled() const { return CommonMessages(*this).untitled(); }
QString AppLocalizations::up() const { return CommonMessages(*this).up(); }
QString AppLocalizations::upload() const { return CommonMessages(*this).upload(); }
QString AppLocalizations::uploading() const { return CommonMessages(*this).uploading(); }
// `value` in the body is the argument and not this method, whose name it hides. The text goes
// through CommonMessages, so a language can still set it in its own way.
QString AppLocalizations::value(const QString& value) const { return CommonMessages(*this).value(value); }
// Takes the frequency as text, so the number of decimals and the decimal sign are settled before
// the call.
QString AppLocalizations::valueHz(const QString& value) const { return CommonMessages(*this).valueHz(value); }
// Gets what the user typed and passes it on unshortened and unescaped. It doesn't check the value:
// deciding that it is no colour is the caller's work.
QString AppLocalizations::valueIsNotAColourUseRrggbb(const QString& value) const { return CommonMessages(*this).valueIsNotAColourUseRrggbb(value); }
QString AppLocalizations::version() const { return CommonMessages(*this).version(); }
QString AppLocalizations::visible() const { return CommonMessages(*this).visible(); }
QString AppLocalizations::visualise() const { return CommonMessages(*this).visualise(); }
QString AppLocalizations::warnings() const { return CommonMessages(*this).warnings(); }
// Width first, then height; both are numbers, so a swapped call compiles. The digits come without
// separators: 1234567 stays "1234567" in each supported language.
QString AppLocalizations::widthHeightPx(MessageNumber width, MessageNumber height) const { return CommonMessages(*this).widthHeightPx(width, height); }
// The value is text, unlike the numbers of xY, so a factor with a fraction can be shown once the
// caller has formatted it.
QString AppLocalizations::xValue(const QString& value) const { return CommonMessages(*this).xValue(value); }
QString AppLocalizations::xY(MessageNumber x, MessageNumber y) const { return CommonMessages(*this).xY(x, y); }
QString AppLocalizations::you() const { return CommonMessages(*this).you(); }
// From here the texts come from EditorMessages. Moving a text to another topic means changing the
// class named in its body, while callers that use AppLocalizations stay as they are.
QString AppLocalizations::about() const { return EditorMessages(*this).about(); }
QString AppLocalizations::animationPanel() const { return EditorMessages(*this).animationPanel(); }
QString AppLocalizations::appEngineAndCaches() const { return EditorMessages(*this).appEngineAndCaches(); }
QString AppLocalizations::build() const { return EditorMessages(*this).build(); }
QString AppLocalizations::controls() const { return EditorMessages(*this).controls(); }
QString AppLocalizations::controlsAreDetached() const { return EditorMessages(*this).controlsAreDetached(); }
QString AppLocalizations::currentEditor() const { return EditorMessages(*this).currentEditor(); }
QString AppLocalizations::deviceRack() const { return EditorMessages(*this).deviceRack(); }
QString AppLocalizations::dockBack() const { return EditorMessages(*this).dockBack(); }
QString AppLocalizations::expressionPanel() const { return EditorMessages(*this).expressionPanel(); }
QString AppLocalizations::extras() const { return EditorMessages(*this).extras(); }
QString AppLocalizations::file() const { return EditorMessages(*this).file(); }
// A count of 1 gets a text of its own without a number: "Held by the open project" in English. 0
// gives "Held by the 0 open projects", and Russian keeps the number for 21 although 21 otherwise
// takes the word form of 1. Don't build this text from a number and a noun.
QString AppLocalizations::heldByTheCountOpenProjects(MessageNumber count) const { return EditorMessages(*this).heldByTheCountOpenProjects(count); }
QString AppLocalizations::hotkey() const { return EditorMessages(*this).hotkey(); }
QString AppLocalizations::hotkeys() const { return EditorMessages(*this).hotkeys(); }
QString AppLocalizations::inUse() const { return EditorMessages(*this).inUse(); }
// Separate from info(), which belongs to CommonMessages. The two are looked up in different
// topics, so changing one entry leaves the other alone.
QString AppLocalizations::infoDots() const { return EditorMessages(*this).infoDots(); }
QString AppLocalizations::keyPanel() const { return EditorMessages(*this).keyPanel(); }
QString AppLocalizations::layerPixels() const { return EditorMessages(*this).layerPixels(); }
QString AppLocalizations::legal() const { return EditorMessages(*this).legal(); }
QString AppLocalizations::licenses() const { return EditorMessages(*this).licenses(); }
// licenses() above and this one are two entries of the same topic. Neither is made from the other.
QString AppLocalizations::licensesDots() const { return EditorMessages(*this).licensesDots(); }
QString AppLocalizations::lightRack() const { return EditorMessages(*this).lightRack(); }
QString AppLocalizations::memory() const { return EditorMessages(*this).memory(); }
QString AppLocalizations::memoryThisAppIsUsingClickTo() const { return EditorMessages(*this).memoryThisAppIsUsingClickTo(); }
QString AppLocalizations::meshes() const { return EditorMessages(*this).meshes(); }
QString AppLocalizations::modelRack() const { return EditorMessages(*this).modelRack(); }
QString AppLocalizations::panelIsDetached() const { return EditorMessages(*this).panelIsDetached(); }
QString AppLocalizations::peakThisSession() const { return EditorMessages(*this).peakThisSession(); }
QString AppLocalizations::popOutToWindow() const { return EditorMessages(*this).popOutToWindow(); }
QString AppLocalizations::posePanel() const { return EditorMessages(*this).posePanel(); }
QString AppLocalizations::rig() const { return EditorMessages(*this).rig(); }
QString AppLocalizations::rigSolverData() const { return EditorMessages(*this).rigSolverData(); }
QString AppLocalizations::rigSolverDataAndTexturesAreEstimates() const { return EditorMessages(*this).rigSolverDataAndTexturesAreEstimates(); }
QString AppLocalizations::texturesGraphicsMemory() const { return EditorMessages(*this).texturesGraphicsMemory(); }
// The tool's name goes in as text. It comes from the caller, so it has to be in this object's
// language already.
QString AppLocalizations::toolTool(const QString& tool) const { return EditorMessages(*this).toolTool(tool); }
// The tool first, its key second. Both are texts and can be swapped unnoticed. Without a key
// toolTool is the better call, since an empty hotkey isn't treated specially here.
QString AppLocalizations::toolToolHotkey(const QString& tool, const QString& hotkey) const { return EditorMessages(*this).toolToolHotkey(tool, hotkey); }
QString AppLocalizations::tools() const { return EditorMessages(*this).tools(); }
QString AppLocalizations::toolsView() const { return EditorMessages(*this).toolsView(); }
QString AppLocalizations::transitionPanel() const { return EditorMessages(*this).transitionPanel(); }
QString AppLocalizations::useTheSidebarInTheMainWindow() const { return EditorMessages(*this).useTheSidebarInTheMainWindow(); }
// Asks EditorMessages, whereas close() asks CommonMessages.
QString AppLocalizations::closeMenu() const { return EditorMessages(*this).closeMenu(); }
// DocumentMessages begins here: files, layers, groups and what is said when opening or saving goes
// wrong.
QString AppLocalizations::autosave() const { return DocumentMessages(*this).autosave(); }
QString AppLocalizations::blend() const { return DocumentMessages(*this).blend(); }
QString AppLocalizations::blendMode() const { return DocumentMessages(*this).blendMode(); }
QString AppLocalizations::chooseTheFolderOfPngParts() const { return DocumentMessages(*this).chooseTheFolderOfPngParts(); }
QString AppLocalizations::clip() const { return DocumentMessages(*this).clip(); }
QString AppLocalizations::clipToLayersPickTheTargetsThen() const { return DocumentMessages(*this).clipToLayersPickTheTargetsThen(); }
QString AppLocalizations::clipToNothing() const { return DocumentMessages(*this).clipToNothing(); }
// The name of the target goes in as text and is not looked up. A caller that holds a layer's id
// has to find its name first.
QString AppLocalizations::clippedToLayer(const QString& layer) const { return DocumentMessages(*this).clippedToLayer(layer); }
QString AppLocalizations::colorBurn() const { return DocumentMessages(*this).colorBurn(); }
QString AppLocalizations::colorDodge() const { return DocumentMessages(*this).colorDodge(); }
QString AppLocalizations::commitClipToTheSelectedLayerS() const { return DocumentMessages(*this).commitClipToTheSelectedLayerS(); }
// The same pattern as couldNotSaveError, but from another topic. The error is inserted as given,
// so an empty one leaves its place in the sentence empty.
QString AppLocalizations::couldNotOpenTheFileError(const QString& error) const { return DocumentMessages(*this).couldNotOpenTheFileError(error); }
QString AppLocalizations::couldNotRenderTheComposite() const { return DocumentMessages(*this).couldNotRenderTheComposite(); }
QString AppLocalizations::createPoseLayer() const { return DocumentMessages(*this).createPoseLayer(); }
QString AppLocalizations::createUnifiedLayer() const { return DocumentMessages(*this).createUnifiedLayer(); }
QString AppLocalizations::currentProject() const { return DocumentMessages(*this).currentProject(); }
QString AppLocalizations::deleteLayer() const { return DocumentMessages(*this).deleteLayer(); }
QString AppLocalizations::editorGroups() const { return DocumentMessages(*this).editorGroups(); }
QString AppLocalizations::encodingTextures() const { return DocumentMessages(*this).encodingTextures(); }
// Has a second entry below with the same argument list, none. The two calls aren't
// interchangeable, since DocumentMessages keeps them as two texts.
QString AppLocalizations::exportRuntimeTitle() const { return DocumentMessages(*this).exportRuntimeTitle(); }
QString AppLocalizations::exportRuntimeTitleDots() const { return DocumentMessages(*this).exportRuntimeTitleDots(); }
// Takes the group's name, while renameGroupTitle takes nothing. A name that holds braces or
// percent signs needs no escaping by the caller.
QString AppLocalizations::groupNameText(const QString& name) const { return DocumentMessages(*this).groupNameText(name); }
QString AppLocalizations::hardLight() const { return DocumentMessages(*this).hardLight(); }
QString AppLocalizations::hidden() const { return DocumentMessages(*this).hidden(); }
QString AppLocalizations::image() const { return DocumentMessages(*this).image(); }
QString AppLocalizations::imageLayer() const { return DocumentMessages(*this).imageLayer(); }
QString AppLocalizations::imageLayerLower() const { return DocumentMessages(*this).imageLayerLower(); }
QString AppLocalizations::importPsd() const { return DocumentMessages(*this).importPsd(); }
QString AppLocalizations::includeMocapCalibrationData() const { return DocumentMessages(*this).includeMocapCalibrationData(); }
QString AppLocalizations::includeTextures() const { return DocumentMessages(*this).includeTextures(); }
QString AppLocalizations::layer() const { return DocumentMessages(*this).layer(); }
// Layer name first, then the number of vertices, and the types keep them apart. The limit isn't an
// argument: it can't be supplied from here, so the text has to change when the limit does.
QString AppLocalizations::layerLayerHasVerticesVerticesTheRuntime(const QString& layer, MessageNumber vertices) const { return DocumentMessages(*this).layerLayerHasVerticesVerticesTheRuntime(layer, vertices); }
// Only the layer is protected by its type. Width and height are both numbers, so 4096 by 16 and 16
// by 4096 compile alike and the caller has to keep the order.
QString AppLocalizations::layerLayerIsAWidthHeightPicture(const QString& layer, MessageNumber width, MessageNumber height) const { return DocumentMessages(*this).layerLayerIsAWidthHeightPicture(layer, width, height); }
// Gets a name and returns text for display. It doesn't change or find a layer.
QString AppLocalizations::layerName(const QString& name) const { return DocumentMessages(*this).layerName(name); }
QString AppLocalizations::layers() const { return DocumentMessages(*this).layers(); }
QString AppLocalizations::loadPngFolder() const { return DocumentMessages(*this).loadPngFolder(); }
QString AppLocalizations::loadPsd() const { return DocumentMessages(*this).loadPsd(); }
QString AppLocalizations::multiply() const { return DocumentMessages(*this).multiply(); }
// Name, then time, both as text. The time has to be formatted before the call, in a way that suits
// this object's language, because no locale is applied to it here.
QString AppLocalizations::nameHasUnsavedChangesFromTimeRestore(const QString& name, const QString& time) const { return DocumentMessages(*this).nameHasUnsavedChangesFromTimeRestore(name, time); }
QString AppLocalizations::newProjectTitle() const { return DocumentMessages(*this).newProjectTitle(); }
QString AppLocalizations::newProjectTitleDots() const { return DocumentMessages(*this).newProjectTitleDots(); }
QString AppLocalizations::noClippedLayers() const { return DocumentMessages(*this).noClippedLayers(); }
QString AppLocalizations::noDocumentLoaded() const { return DocumentMessages(*this).noDocumentLoaded(); }
QString AppLocalizations::noDocumentOpen() const { return DocumentMessages(*this).noDocumentOpen(); }
// noDocumentLoaded, noDocumentOpen and this one are three entries. Check which of them a view used
// before replacing one by another.
QString AppLocalizations::noDocumentOpenSentence() const { return DocumentMessages(*this).noDocumentOpenSentence(); }
QString AppLocalizations::noEditorGroupsYetSelectLayersAnd() const { return DocumentMessages(*this).noEditorGroupsYetSelectLayersAnd(); }
// Shows the query as it was typed. It may be long or hold markup; neither is cut or escaped on the
// way to DocumentMessages.
QString AppLocalizations::noLayersMatchQuery(const QString& query) const { return DocumentMessages(*this).noLayersMatchQuery(query); }
QString AppLocalizations::normal() const { return DocumentMessages(*this).normal(); }
QString AppLocalizations::notClipped() const { return DocumentMessages(*this).notClipped(); }
QString AppLocalizations::notSaved() const { return DocumentMessages(*this).notSaved(); }
QString AppLocalizations::notSavedYet() const { return DocumentMessages(*this).notSavedYet(); }
QString AppLocalizations::offDropRecordedSnapshotsClipsCalibrationE() const { return DocumentMessages(*this).offDropRecordedSnapshotsClipsCalibrationE(); }
QString AppLocalizations::offMuchSmallerFileRigOnlyNo() const { return DocumentMessages(*this).offMuchSmallerFileRigOnlyNo(); }
QString AppLocalizations::onMembers() const { return DocumentMessages(*this).onMembers(); }
QString AppLocalizations::opacity() const { return DocumentMessages(*this).opacity(); }
QString AppLocalizations::openFileInNewTab() const { return DocumentMessages(*this).openFileInNewTab(); }
QString AppLocalizations::openProject() const { return DocumentMessages(*this).openProject(); }
QString AppLocalizations::overlay() const { return DocumentMessages(*this).overlay(); }
QString AppLocalizations::p() const { return DocumentMessages(*this).p(); }
QString AppLocalizations::poseLayer() const { return DocumentMessages(*this).poseLayer(); }
// Kept apart from poseLayer() instead of lowering its letters in code, which wouldn't do for
// languages where the form of the word depends on its place in a sentence.
QString AppLocalizations::poseLayerLower() const { return DocumentMessages(*this).poseLayerLower(); }
QString AppLocalizations::preparingTheModel() const { return DocumentMessages(*this).preparingTheModel(); }
QString AppLocalizations::psdLayers() const { return DocumentMessages(*this).psdLayers(); }
QString AppLocalizations::recoverUnsavedWork() const { return DocumentMessages(*this).recoverUnsavedWork(); }
QString AppLocalizations::renameGroupTitle() const { return DocumentMessages(*this).renameGroupTitle(); }
QString AppLocalizations::renameLayer() const { return DocumentMessages(*this).renameLayer(); }
QString AppLocalizations::saveAs() const { return DocumentMessages(*this).saveAs(); }
// The name is put into the sentence, so an untitled document needs a name from the caller as well,
// for instance that of untitled().
QString AppLocalizations::saveChangesToName(const QString& name) const { return DocumentMessages(*this).saveChangesToName(name); }
QString AppLocalizations::saveProject() const { return DocumentMessages(*this).saveProject(); }
QString AppLocalizations::saveRuntimeAs() const { return DocumentMessages(*this).saveRuntimeAs(); }
QString AppLocalizations::saveRuntimesTo() const { return DocumentMessages(*this).saveRuntimesTo(); }
QString AppLocalizations::saveTheProjectFirst() const { return DocumentMessages(*this).saveTheProjectFirst(); }
QString AppLocalizations::saveTheRuntimeAsAFile() const { return DocumentMessages(*this).saveTheRuntimeAsAFile(); }
// The year is a number, but the other four are texts because they may need a leading zero, which a
// number can't carry: month 3 goes in as "03", minute 5 as "05". With four QStrings in a row, hour
// and day can be swapped without an error, so keep the order from the largest unit to the
// smallest.
QString AppLocalizations::saveYearMonthDayHourMinute(MessageNumber year, const QString& month, const QString& day, const QString& hour, const QString& minute) const { return DocumentMessages(*this).saveYearMonthDayHourMinute(year, month, day, hour, minute); }
QString AppLocalizations::screen() const { return DocumentMessages(*this).screen(); }
QString AppLocalizations::searchLayers() const { return DocumentMessages(*this).searchLayers(); }
QString AppLocalizations::softLight() const { return DocumentMessages(*this).softLight(); }
// The error is detail from the code that read the file. It is inserted, not interpreted, so the
// same sentence is used whatever went wrong.
QString AppLocalizations::theProjectFileIsDamagedAndWas(const QString& error) const { return DocumentMessages(*this).theProjectFileIsDamagedAndWas(error); }
QString AppLocalizations::theRigItselfMeshesCagesPosesExpressions() const { return DocumentMessages(*this).theRigItselfMeshesCagesPosesExpressions(); }
// The reason goes in as text and lands inside a longer sentence, so its wording should read well
// there. It isn't capitalised or given a full stop on the way.
QString AppLocalizations::thisDocumentDoesNotRunReasonIt(const QString& reason) const { return DocumentMessages(*this).thisDocumentDoesNotRunReasonIt(reason); }
QString AppLocalizations::thisProjectWasSavedByANewer() const { return DocumentMessages(*this).thisProjectWasSavedByANewer(); }
// Names the group that is to be dissolved; ungrouped() below takes no name and is another text.
QString AppLocalizations::ungroupName(const QString& name) const { return DocumentMessages(*this).ungroupName(name); }
QString AppLocalizations::ungrouped() const { return DocumentMessages(*this).ungrouped(); }
QString AppLocalizations::unified() const { return DocumentMessages(*this).unified(); }
QString AppLocalizations::unifiedLayer() const { return DocumentMessages(*this).unifiedLayer(); }
QString AppLocalizations::unifiedLayerLower() const { return DocumentMessages(*this).unifiedLayerLower(); }
// The argument list is that of nameHasUnsavedChangesFromTimeRestore: name, then formatted time.
// Mixing up the two methods compiles too, so go by the name and not by the parameters.
QString AppLocalizations::unsavedChangesToNameFromTimeWere(const QString& name, const QString& time) const { return DocumentMessages(*this).unsavedChangesToNameFromTimeWere(name, time); }
QString AppLocalizations::visibility() const { return DocumentMessages(*this).visibility(); }
// CanvasMessages takes over here. The triangles are a count, passed as a number and not as text,
// so a size_t from a container fits without a cast.
QString AppLocalizations::adaptiveMeshTrianglesTris(MessageNumber triangles) const { return CanvasMessages(*this).adaptiveMeshTrianglesTris(triangles); }
// The title has an entry of its own beside autoBoundary(), so the two can differ in more than
// their capitals.
QString AppLocalizations::autoBoundaryTitle() const { return CanvasMessages(*this).autoBoundaryTitle(); }
QString AppLocalizations::autoBoundary() const { return CanvasMessages(*this).autoBoundary(); }
QString AppLocalizations::automesh() const { return CanvasMessages(*this).automesh(); }
QString AppLocalizations::base() const { return CanvasMessages(*this).base(); }
QString AppLocalizations::breakpoint() const { return CanvasMessages(*this).breakpoint(); }
QString AppLocalizations::brush() const { return CanvasMessages(*this).brush(); }
QString AppLocalizations::brushDamping() const { return CanvasMessages(*this).brushDamping(); }
QString AppLocalizations::cage() const { return CanvasMessages(*this).cage(); }
QString AppLocalizations::cageTool() const { return CanvasMessages(*this).cageTool(); }
QString AppLocalizations::captureTheBasisFieldsTheBrushSolves() const { return CanvasMessages(*this).captureTheBasisFieldsTheBrushSolves(); }
QString AppLocalizations::center() const { return CanvasMessages(*this).center(); }
QString AppLocalizations::clickALayerOnTheCanvas() const { return CanvasMessages(*this).clickALayerOnTheCanvas(); }
QString AppLocalizations::cols() const { return CanvasMessages(*this).cols(); }
QString AppLocalizations::defaultMesh4PointRectangleRightClick() const { return CanvasMessages(*this).defaultMesh4PointRectangleRightClick(); }
QString AppLocalizations::deformMode() const { return CanvasMessages(*this).deformMode(); }
QString AppLocalizations::deleteCage() const { return CanvasMessages(*this).deleteCage(); }
QString AppLocalizations::deleteNode() const { return CanvasMessages(*this).deleteNode(); }
// Stands beside editDelta() and editRest() as a text of its own. Those two aren't put together
// from an "edit" and this word.
QString AppLocalizations::delta() const { return CanvasMessages(*this).delta(); }
QString AppLocalizations::down() const { return CanvasMessages(*this).down(); }
QString AppLocalizations::dragAVertexToMoveItIn() const { return CanvasMessages(*this).dragAVertexToMoveItIn(); }
QString AppLocalizations::dragAVertexToSculptTheCurrent() const { return CanvasMessages(*this).dragAVertexToSculptTheCurrent(); }
QString AppLocalizations::editCage() const { return CanvasMessages(*this).editCage(); }
QString AppLocalizations::editDelta() const { return CanvasMessages(*this).editDelta(); }
QString AppLocalizations::editRest() const { return CanvasMessages(*this).editRest(); }
QString AppLocalizations::expand() const { return CanvasMessages(*this).expand(); }
QString AppLocalizations::fill() const { return CanvasMessages(*this).fill(); }
QString AppLocalizations::fillCount() const { return CanvasMessages(*this).fillCount(); }
QString AppLocalizations::fillNodesBetweenTheTwoSelected() const { return CanvasMessages(*this).fillNodesBetweenTheTwoSelected(); }
QString AppLocalizations::grab() const { return CanvasMessages(*this).grab(); }
QString AppLocalizations::lattice() const { return CanvasMessages(*this).lattice(); }
QString AppLocalizations::latticeMovesTheLassoedCageHandlesThemselves() const { return CanvasMessages(*this).latticeMovesTheLassoedCageHandlesThemselves(); }
QString AppLocalizations::latticeShapesTheImageCageDeltasAre() const { return CanvasMessages(*this).latticeShapesTheImageCageDeltasAre(); }
QString AppLocalizations::markTheSelectedNodeAsABreakpoint() const { return CanvasMessages(*this).markTheSelectedNodeAsABreakpoint(); }
QString AppLocalizations::mesh() const { return CanvasMessages(*this).mesh(); }
// The count goes to CanvasMessages as a number. 0 isn't caught here, so a view that has nothing to
// mesh should disable its button instead of relying on the text.
QString AppLocalizations::meshCountLayers(MessageNumber count) const { return CanvasMessages(*this).meshCountLayers(count); }
// For a single layer, by name, where meshCountLayers is for several, by number. The caller decides
// between them, for example by the size of the selection.
QString AppLocalizations::meshLayerLayer(const QString& layer) const { return CanvasMessages(*this).meshLayerLayer(layer); }
QString AppLocalizations::mirror() const { return CanvasMessages(*this).mirror(); }
// The label is a finished text that is placed inside another. Take it from the same object, or a
// Japanese sentence may get an English label.
QString AppLocalizations::mirrorLabel(const QString& label) const { return CanvasMessages(*this).mirrorLabel(label); }
QString AppLocalizations::newCage() const { return CanvasMessages(*this).newCage(); }
QString AppLocalizations::noCageOnThisLayer() const { return CanvasMessages(*this).noCageOnThisLayer(); }
QString AppLocalizations::nodes() const { return CanvasMessages(*this).nodes(); }
QString AppLocalizations::points() const { return CanvasMessages(*this).points(); }
QString AppLocalizations::pullHandles() const { return CanvasMessages(*this).pullHandles(); }
QString AppLocalizations::pushHandles() const { return CanvasMessages(*this).pushHandles(); }
QString AppLocalizations::recalibrateBrush() const { return CanvasMessages(*this).recalibrateBrush(); }
// The four remesh texts for one or all layers and adaptive or custom settings are four entries.
// Which one applies is worked out by the caller.
QString AppLocalizations::remeshAdaptiveDefault() const { return CanvasMessages(*this).remeshAdaptiveDefault(); }
QString AppLocalizations::remeshAllAdaptiveDefault() const { return CanvasMessages(*this).remeshAllAdaptiveDefault(); }
QString AppLocalizations::remeshAllCustom() const { return CanvasMessages(*this).remeshAllCustom(); }
// Pairs with remeshLayer as meshCountLayers does with meshLayerLayer: several layers by number,
// one by name.
QString AppLocalizations::remeshCountLayers(MessageNumber count) const { return CanvasMessages(*this).remeshCountLayers(count); }
QString AppLocalizations::remeshCustom() const { return CanvasMessages(*this).remeshCustom(); }
// A layer's name is the user's text and is inserted as it stands, so a layer called "{layer}" is
// not expanded a second time.
QString AppLocalizations::remeshLayer(const QString& layer) const { return CanvasMessages(*this).remeshLayer(layer); }
// Gets just the number that was too high. The limit has no argument, so whoever changes the limit
// must also look at this text in each language.
QString AppLocalizations::remeshRefusedVerticesVerticesTheLimitIs(MessageNumber vertices) const { return CanvasMessages(*this).remeshRefusedVerticesVerticesTheLimitIs(vertices); }
QString AppLocalizations::remeshWithTheAdaptiveDefaultForEach() const { return CanvasMessages(*this).remeshWithTheAdaptiveDefaultForEach(); }
QString AppLocalizations::removeWarpPin() const { return CanvasMessages(*this).removeWarpPin(); }
QString AppLocalizations::replaceCage() const { return CanvasMessages(*this).replaceCage(); }
QString AppLocalizations::rings() const { return CanvasMessages(*this).rings(); }
// A text of the canvas topic, while angle() and direction() belong to CommonMessages.
QString AppLocalizations::rotation() const { return CanvasMessages(*this).rotation(); }
QString AppLocalizations::rows() const { return CanvasMessages(*this).rows(); }
QString AppLocalizations::selectALayerToRemesh() const { return CanvasMessages(*this).selectALayerToRemesh(); }
QString AppLocalizations::selectALayerWithACageFirst() const { return CanvasMessages(*this).selectALayerWithACageFirst(); }
QString AppLocalizations::shapes() const { return CanvasMessages(*this).shapes(); }
QString AppLocalizations::shrink() const { return CanvasMessages(*this).shrink(); }
QString AppLocalizations::spacing() const { return CanvasMessages(*this).spacing(); }
QString AppLocalizations::stopPicking() const { return CanvasMessages(*this).stopPicking(); }
QString AppLocalizations::transform() const { return CanvasMessages(*this).transform(); }
QString AppLocalizations::unbreak() const { return CanvasMessages(*this).unbreak(); }
// From here the texts are those of PoseMessages, the topic for keyframes, key packages and the
// fitting of models.
QString AppLocalizations::aKeyframeAlreadyExistsAtThisAngle() const { return PoseMessages(*this).aKeyframeAlreadyExistsAtThisAngle(); }
QString AppLocalizations::aKeyframeAlreadyExistsAtThisHead() const { return PoseMessages(*this).aKeyframeAlreadyExistsAtThisHead(); }
// Shares its beginning with the method above, and its ending tells the two apart. They are
// separate entries, so a correction in one has to be made in the other as well.
QString AppLocalizations::aKeyframeAlreadyExistsAtThisHeadDash() const { return PoseMessages(*this).aKeyframeAlreadyExistsAtThisHeadDash(); }
QString AppLocalizations::aPressFlipsItOnOrOff() const { return PoseMessages(*this).aPressFlipsItOnOrOff(); }
QString AppLocalizations::addDirection() const { return PoseMessages(*this).addDirection(); }
QString AppLocalizations::addKey() const { return PoseMessages(*this).addKey(); }
QString AppLocalizations::addKeyPackage() const { return PoseMessages(*this).addKeyPackage(); }
QString AppLocalizations::animationAttached() const { return PoseMessages(*this).animationAttached(); }
// Takes a count without an error value, where the method below takes both. Choosing between them
// depends on whether opacity data exists, which the caller has to know.
QString AppLocalizations::appearanceCountSamplesCapturedNoOpacityData(MessageNumber count) const { return PoseMessages(*this).appearanceCountSamplesCapturedNoOpacityData(count); }
// The count is a number and the error is text, because the error has a fraction and the caller
// sets its precision. The differing types rule out a swap.
QString AppLocalizations::appearanceFitCountSamplesLooOpacityRms(MessageNumber count, const QString& rms) const { return PoseMessages(*this).appearanceFitCountSamplesLooOpacityRms(count, rms); }
QString AppLocalizations::appearanceSingleCapturedSampleNothingToFit() const { return PoseMessages(*this).appearanceSingleCapturedSampleNothingToFit(); }
QString AppLocalizations::applyCalibrationPair() const { return PoseMessages(*this).applyCalibrationPair(); }
QString AppLocalizations::applyRigPose() const { return PoseMessages(*this).applyRigPose(); }
QString AppLocalizations::autoDiscoverRegions() const { return PoseMessages(*this).autoDiscoverRegions(); }
QString AppLocalizations::balanced() const { return PoseMessages(*this).balanced(); }
QString AppLocalizations::bind() const { return PoseMessages(*this).bind(); }
// The text allows for one layer or several by itself, so the caller passes the count and doesn't
// need another method for 1.
QString AppLocalizations::bindCountLayerSToThisPose(MessageNumber count) const { return PoseMessages(*this).bindCountLayerSToThisPose(count); }
QString AppLocalizations::bindExpression() const { return PoseMessages(*this).bindExpression(); }
QString AppLocalizations::bindPose() const { return PoseMessages(*this).bindPose(); }
QString AppLocalizations::bindTheCurrentMocapFrameAndCage() const { return PoseMessages(*this).bindTheCurrentMocapFrameAndCage(); }
// Two names in one sentence, the expression first and the pose second. `pose` hides
// AppLocalizations::pose() in the body, so the caller's text is used and not the translated word.
QString AppLocalizations::bindTheExpressionNameAsThePose(const QString& name, const QString& pose) const { return PoseMessages(*this).bindTheExpressionNameAsThePose(name, pose); }
QString AppLocalizations::bindings() const { return PoseMessages(*this).bindings(); }
QString AppLocalizations::boundKeysAreIgnoredHereToolShortcuts() const { return PoseMessages(*this).boundKeysAreIgnoredHereToolShortcuts(); }
QString AppLocalizations::boundKeysDriveTheirPackagesTurnOff() const { return PoseMessages(*this).boundKeysDriveTheirPackagesTurnOff(); }
QString AppLocalizations::boundLayers() const { return PoseMessages(*this).boundLayers(); }
QString AppLocalizations::boundToAKeyPackage() const { return PoseMessages(*this).boundToAKeyPackage(); }
QString AppLocalizations::buildMap() const { return PoseMessages(*this).buildMap(); }
QString AppLocalizations::buildTheMapToPlaceEveryTrained() const { return PoseMessages(*this).buildTheMapToPlaceEveryTrained(); }
QString AppLocalizations::capture() const { return PoseMessages(*this).capture(); }
QString AppLocalizations::captureTheEditorsCurrentStateAsA() const { return PoseMessages(*this).captureTheEditorsCurrentStateAsA(); }
QString AppLocalizations::changeGesture() const { return PoseMessages(*this).changeGesture(); }
QString AppLocalizations::changeRelease() const { return PoseMessages(*this).changeRelease(); }
QString AppLocalizations::changeSteps() const { return PoseMessages(*this).changeSteps(); }
QString AppLocalizations::clearPose() const { return PoseMessages(*this).clearPose(); }
QString AppLocalizations::clickLayersOnTheCanvasToBind() const { return PoseMessages(*this).clickLayersOnTheCanvasToBind(); }
// Makes a name from a number. The number is used as it is passed, so a list that counts from 0
// needs 1 added by the caller if it is to start at 1.
QString AppLocalizations::commonExpressionNumber(MessageNumber number) const { return PoseMessages(*this).commonExpressionNumber(number); }
QString AppLocalizations::copyBack() const { return PoseMessages(*this).copyBack(); }
// Cost first, then the budget that it is measured against, both as text with the decimals already
// chosen. Give both the same number of decimals, since nothing here evens them out.
QString AppLocalizations::costBudgetMs(const QString& cost, const QString& budget) const { return PoseMessages(*this).costBudgetMs(cost, budget); }
// A plain count. 0 goes through like any other number; noExpressionMapYet() is a separate text and
// isn't chosen from here.
QString AppLocalizations::countExpressionsMapped(MessageNumber count) const { return PoseMessages(*this).countExpressionsMapped(count); }
QString AppLocalizations::deleteExpression() const { return PoseMessages(*this).deleteExpression(); }
// Has the name, while deleteExpression() above has none. An empty name isn't turned into the
// shorter text, so call that one when there is no name.
QString AppLocalizations::deleteExpressionName(const QString& name) const { return PoseMessages(*this).deleteExpressionName(name); }
QString AppLocalizations::deleteEyeKeyframe() const { return PoseMessages(*this).deleteEyeKeyframe(); }
QString AppLocalizations::deleteKeyPackage() const { return PoseMessages(*this).deleteKeyPackage(); }
QString AppLocalizations::deleteKeyframe() const { return PoseMessages(*this).deleteKeyframe(); }
QString AppLocalizations::deletePoseKeyframe() const { return PoseMessages(*this).deletePoseKeyframe(); }
QString AppLocalizations::deleteRig() const { return PoseMessages(*this).deleteRig(); }
QString AppLocalizations::deleteTheLoadedPackage() const { return PoseMessages(*this).deleteTheLoadedPackage(); }
QString AppLocalizations::deleteThisMocapKeyframe() const { return PoseMessages(*this).deleteThisMocapKeyframe(); }
QString AppLocalizations::directions() const { return PoseMessages(*this).directions(); }
QString AppLocalizations::discoverRegions() const { return PoseMessages(*this).discoverRegions(); }
// Regions first, nodes second. Both are numbers, so only the order tells them apart: 5 regions
// over 80 nodes is (5, 80), and (80, 5) compiles as well.
QString AppLocalizations::discoveredRegionsOverNodes(MessageNumber regionCount, MessageNumber nodeCount) const { return PoseMessages(*this).discoveredRegionsOverNodes(regionCount, nodeCount); }
QString AppLocalizations::discovering() const { return PoseMessages(*this).discovering(); }
QString AppLocalizations::discoveringRegions() const { return PoseMessages(*this).discoveringRegions(); }
QString AppLocalizations::disposed() const { return PoseMessages(*this).disposed(); }
QString AppLocalizations::distill() const { return PoseMessages(*this).distill(); }
QString AppLocalizations::distilled() const { return PoseMessages(*this).distilled(); }
QString AppLocalizations::dragBetweenTheBeginningAndTheEnd() const { return PoseMessages(*this).dragBetweenTheBeginningAndTheEnd(); }
QString AppLocalizations::drawing() const { return PoseMessages(*this).drawing(); }
QString AppLocalizations::dropDirection() const { return PoseMessages(*this).dropDirection(); }
// Isn't given the number of steps, so the text can't name it. stepsCount is the one that takes it.
QString AppLocalizations::eachPressAdvancesAStepOnePast() const { return PoseMessages(*this).eachPressAdvancesAStepOnePast(); }
QString AppLocalizations::editSync() const { return PoseMessages(*this).editSync(); }
QString AppLocalizations::emotion() const { return PoseMessages(*this).emotion(); }
// Four arguments of mixed kinds: the measured time and the budget as text, the number of layers,
// and the heaviest layers as one finished text. The first two can be swapped unnoticed. The last
// isn't a list, so the caller joins the names and picks the separator.
QString AppLocalizations::estimatedLiveRigLoadMeasuredOnThis(const QString& ms, const QString& budget, MessageNumber layers, const QString& heaviest) const { return PoseMessages(*this).estimatedLiveRigLoadMeasuredOnThis(ms, budget, layers, heaviest); }
QString AppLocalizations::exact() const { return PoseMessages(*this).exact(); }
QString AppLocalizations::expression() const { return PoseMessages(*this).expression(); }
QString AppLocalizations::expressionBetweenAsAuthoredLeftAndBase() const { return PoseMessages(*this).expressionBetweenAsAuthoredLeftAndBase(); }
QString AppLocalizations::expressionBind() const { return PoseMessages(*this).expressionBind(); }
// The name goes in unchanged. No change of case is made here, so the user's capitals survive.
QString AppLocalizations::expressionNameLowerText(const QString& name) const { return PoseMessages(*this).expressionNameLowerText(name); }
QString AppLocalizations::expressionNeural() const { return PoseMessages(*this).expressionNeural(); }
// Builds a default name from a number and doesn't see which names exist. After a deletion the next
// free number has to be found by the caller, or two expressions get the same name.
QString AppLocalizations::expressionNumber(MessageNumber number) const { return PoseMessages(*this).expressionNumber(number); }
QString AppLocalizations::expressionTrainFirst() const { return PoseMessages(*this).expressionTrainFirst(); }
QString AppLocalizations::eye() const { return PoseMessages(*this).eye(); }
QString AppLocalizations::eyeKeyframe() const { return PoseMessages(*this).eyeKeyframe(); }
// The counterpart of expressionNumber and poseNumber for eyes. Each is an entry of its own, so the
// noun isn't an argument that a caller could get wrong.
QString AppLocalizations::eyeNumber(MessageNumber number) const { return PoseMessages(*this).eyeNumber(number); }
// The index is a number; the value found and the value expected are texts and stand next to each
// other. Swapping them still compiles but turns the diagnosis round, so keep the actual value
// before the expected one.
QString AppLocalizations::featureIndexIsValueTheFitExpects(MessageNumber index, const QString& value, const QString& expected) const { return PoseMessages(*this).featureIndexIsValueTheFitExpects(index, value, expected); }
QString AppLocalizations::findTheRecurringExpressionsOfTheLoaded() const { return PoseMessages(*this).findTheRecurringExpressionsOfTheLoaded(); }
// One text that covers both directions between the two names. The order still matters for how it
// reads, though the names are treated alike here.
QString AppLocalizations::firstToAndFromSecond(const QString& first, const QString& second) const { return PoseMessages(*this).firstToAndFromSecond(first, second); }
QString AppLocalizations::fit() const { return PoseMessages(*this).fit(); }
// The counts are of keyframes and then regions. The suffix is finished text that is added to the
// summary; without one, pass an empty QString, as there is no overload that leaves it out.
QString AppLocalizations::fitSummary(MessageNumber keyframeCount, MessageNumber regionCount, const QString& suffix) const { return PoseMessages(*this).fitSummary(keyframeCount, regionCount, suffix); }
QString AppLocalizations::fitTheExpressionModelOverTheBound() const { return PoseMessages(*this).fitTheExpressionModelOverTheBound(); }
QString AppLocalizations::fitting() const { return PoseMessages(*this).fitting(); }
QString AppLocalizations::frameCost() const { return PoseMessages(*this).frameCost(); }
// The form in capitals is an entry beside gazeXTitle(). Calling toUpper() on the title instead
// would ignore what a translator wrote here.
QString AppLocalizations::gazeXCaps() const { return PoseMessages(*this).gazeXCaps(); }
QString AppLocalizations::gazeXTitle() const { return PoseMessages(*this).gazeXTitle(); }
QString AppLocalizations::gazeYCaps() const { return PoseMessages(*this).gazeYCaps(); }
QString AppLocalizations::gazeYTitle() const { return PoseMessages(*this).gazeYTitle(); }
QString AppLocalizations::head() const { return PoseMessages(*this).head(); }
QString AppLocalizations::headEye() const { return PoseMessages(*this).headEye(); }
QString AppLocalizations::headRotation() const { return PoseMessages(*this).headRotation(); }
QString AppLocalizations::heaviestLayers() const { return PoseMessages(*this).heaviestLayers(); }
QString AppLocalizations::hold() const { return PoseMessages(*this).hold(); }
// hold() and this one differ by an ending in the name and by their entry. The same goes for step
// and toggle further down.
QString AppLocalizations::holdLower() const { return PoseMessages(*this).holdLower(); }
QString AppLocalizations::iImageUUnifiedPPoseD() const { return PoseMessages(*this).iImageUUnifiedPPoseD(); }
// inUse() in the editor topic takes nothing; this one takes the name and is in the pose topic. The
// argument list tells the two apart at the call.
QString AppLocalizations::inUseName(const QString& name) const { return PoseMessages(*this).inUseName(name); }
QString AppLocalizations::keepThisPackageAndStartANew() const { return PoseMessages(*this).keepThisPackageAndStartANew(); }
QString AppLocalizations::kernelTransitionOffRawKernelWeights() const { return PoseMessages(*this).kernelTransitionOffRawKernelWeights(); }
QString AppLocalizations::kernelTransitionOnTheAuthoredCurvesShape() const { return PoseMessages(*this).kernelTransitionOnTheAuthoredCurvesShape(); }
QString AppLocalizations::key() const { return PoseMessages(*this).key(); }
QString AppLocalizations::keyBindings() const { return PoseMessages(*this).keyBindings(); }
// `key` is the label of a key as text, and hides AppLocalizations::key(). A key code is a number
// and doesn't fit, so it has to be turned into its label first.
QString AppLocalizations::keyDirection(const QString& key) const { return PoseMessages(*this).keyDirection(key); }
QString AppLocalizations::keyMode() const { return PoseMessages(*this).keyMode(); }
QString AppLocalizations::keyNotSupported() const { return PoseMessages(*this).keyNotSupported(); }
QString AppLocalizations::keyPackage() const { return PoseMessages(*this).keyPackage(); }
QString AppLocalizations::keyPairs() const { return PoseMessages(*this).keyPairs(); }
// Takes the same kind of key label as keyDirection above. The two have one signature, so a mix-up
// isn't caught by the compiler.
QString AppLocalizations::keyTapToDrop(const QString& key) const { return PoseMessages(*this).keyTapToDrop(key); }
QString AppLocalizations::keyframe() const { return PoseMessages(*this).keyframe(); }
QString AppLocalizations::keyframeName() const { return PoseMessages(*this).keyframeName(); }
QString AppLocalizations::keyframes() const { return PoseMessages(*this).keyframes(); }
QString AppLocalizations::keyframesCarryNoNonPoseCageDeltas() const { return PoseMessages(*this).keyframesCarryNoNonPoseCageDeltas(); }
// A short numbered name. Like the longer ones it shows the number that it is given, with no offset
// added on the way.
QString AppLocalizations::kfNumber(MessageNumber number) const { return PoseMessages(*this).kfNumber(number); }
QString AppLocalizations::layerAppearance() const { return PoseMessages(*this).layerAppearance(); }
QString AppLocalizations::lettingGoKeepsTheDirectionWhereIt() const { return PoseMessages(*this).lettingGoKeepsTheDirectionWhereIt(); }
QString AppLocalizations::lettingGoSteersBackToTheCentre() const { return PoseMessages(*this).lettingGoSteersBackToTheCentre(); }
// The level is a whole number, and the wording for the exact end of the scale is fixed by choosing
// this method. levelSmooth below is the other one; no threshold is applied here.
QString AppLocalizations::levelExact(MessageNumber level) const { return PoseMessages(*this).levelExact(level); }
// Differs from levelExact in its entry only; both get the same number. A caller whose scale runs
// from 0.0 to 1.0 has to convert it to whole steps first.
QString AppLocalizations::levelSmooth(MessageNumber level) const { return PoseMessages(*this).levelSmooth(level); }
QString AppLocalizations::liveEstimateOffOnlyTheMarkerMoves() const { return PoseMessages(*this).liveEstimateOffOnlyTheMarkerMoves(); }
// The detail is text made elsewhere, and there is none when the estimate is off:
// liveEstimateOffOnlyTheMarkerMoves takes no argument.
QString AppLocalizations::liveEstimateOnDetail(const QString& detail) const { return PoseMessages(*this).liveEstimateOnDetail(detail); }
// The time is text here, while modelReadyMsMsAfterOpening takes its milliseconds as a number. A
// value like 3.4 can therefore be shown here without losing its fraction.
QString AppLocalizations::loadMsMs(const QString& ms) const { return PoseMessages(*this).loadMsMs(ms); }
// The pixel value has been formatted by the caller, who also decides what to show when there is
// none, since an empty text is passed on like any other.
QString AppLocalizations::looValuePx(const QString& value) const { return PoseMessages(*this).looValuePx(value); }
QString AppLocalizations::manualPose() const { return PoseMessages(*this).manualPose(); }
QString AppLocalizations::matchKeyframes() const { return PoseMessages(*this).matchKeyframes(); }
QString AppLocalizations::metricFitFailed() const { return PoseMessages(*this).metricFitFailed(); }
QString AppLocalizations::mirrorEyeKeyframe() const { return PoseMessages(*this).mirrorEyeKeyframe(); }
QString AppLocalizations::mirrorPoseKeyframe() const { return PoseMessages(*this).mirrorPoseKeyframe(); }
QString AppLocalizations::mirrorTheActiveEyeKeyframeLeftRight() const { return PoseMessages(*this).mirrorTheActiveEyeKeyframeLeftRight(); }
QString AppLocalizations::mirrorTheActiveKeyframeIntoANew() const { return PoseMessages(*this).mirrorTheActiveKeyframeIntoANew(); }
QString AppLocalizations::modelFrame() const { return PoseMessages(*this).modelFrame(); }
// Whole milliseconds as a number. A timer's qint64 fits as it is; a time in seconds has to be
// multiplied by 1000.
QString AppLocalizations::modelReadyMsMsAfterOpening(MessageNumber ms) const { return PoseMessages(*this).modelReadyMsMsAfterOpening(ms); }
QString AppLocalizations::modelSmoothnessBlendSmoothlyBetweenKeyframesOr() const { return PoseMessages(*this).modelSmoothnessBlendSmoothlyBetweenKeyframesOr(); }
// The summary is a complete text, such as fitSummary returns. Use the same AppLocalizations for
// both calls, so that the sentence stays in one language.
QString AppLocalizations::modelTrainedSummary(const QString& summary) const { return PoseMessages(*this).modelTrainedSummary(summary); }
QString AppLocalizations::moveTowardBase() const { return PoseMessages(*this).moveTowardBase(); }
QString AppLocalizations::noAnimationAttached() const { return PoseMessages(*this).noAnimationAttached(); }
QString AppLocalizations::noBlendshapeChannelsToFitAppearanceAgainst() const { return PoseMessages(*this).noBlendshapeChannelsToFitAppearanceAgainst(); }
QString AppLocalizations::noExpression() const { return PoseMessages(*this).noExpression(); }
QString AppLocalizations::noExpressionMapYet() const { return PoseMessages(*this).noExpressionMapYet(); }
QString AppLocalizations::noKey() const { return PoseMessages(*this).noKey(); }
QString AppLocalizations::noKeyframeMatchedTheDeltaLayout() const { return PoseMessages(*this).noKeyframeMatchedTheDeltaLayout(); }
// For a search without a result. A list that is empty without any search has noKeyframesYet()
// below, and the caller has to tell the two cases apart.
QString AppLocalizations::noKeyframesMatchQuery(const QString& query) const { return PoseMessages(*this).noKeyframesMatchQuery(query); }
QString AppLocalizations::noKeyframesYet() const { return PoseMessages(*this).noKeyframesYet(); }
QString AppLocalizations::noKeysBoundYetBindThemIn() const { return PoseMessages(*this).noKeysBoundYetBindThemIn(); }
QString AppLocalizations::noLayerAppearanceDataCapturedOnBound() const { return PoseMessages(*this).noLayerAppearanceDataCapturedOnBound(); }
QString AppLocalizations::noLayersBoundYet() const { return PoseMessages(*this).noLayersBoundYet(); }
QString AppLocalizations::noLayersToBindSelectLayersOr() const { return PoseMessages(*this).noLayersToBindSelectLayersOr(); }
QString AppLocalizations::noMocapKeyframePaired() const { return PoseMessages(*this).noMocapKeyframePaired(); }
QString AppLocalizations::noRecurringExpressionsFound() const { return PoseMessages(*this).noRecurringExpressionsFound(); }
QString AppLocalizations::noRegionsToFitRunDiscoverRegions() const { return PoseMessages(*this).noRegionsToFitRunDiscoverRegions(); }
QString AppLocalizations::noThumbnailLegacySample() const { return PoseMessages(*this).noThumbnailLegacySample(); }
QString AppLocalizations::noTrackerSourceDeclaredForTraining() const { return PoseMessages(*this).noTrackerSourceDeclaredForTraining(); }
QString AppLocalizations::noTrainingPairsMatchSavedExpressionKeyframes() const { return PoseMessages(*this).noTrainingPairsMatchSavedExpressionKeyframes(); }
QString AppLocalizations::notBoundToAKeyPackage() const { return PoseMessages(*this).notBoundToAKeyPackage(); }
QString AppLocalizations::onWhileHeld() const { return PoseMessages(*this).onWhileHeld(); }
QString AppLocalizations::oneStepFewer() const { return PoseMessages(*this).oneStepFewer(); }
QString AppLocalizations::oneStepMore() const { return PoseMessages(*this).oneStepMore(); }
// Numbers a pair for display and isn't an index into anything here. Counting from 0 or from 1 is
// settled by the caller, as with kfNumber.
QString AppLocalizations::pairNumber(MessageNumber number) const { return PoseMessages(*this).pairNumber(number); }
QString AppLocalizations::pairSelection() const { return PoseMessages(*this).pairSelection(); }
QString AppLocalizations::pairTheActiveExpressionWithTheArmed() const { return PoseMessages(*this).pairTheActiveExpressionWithTheArmed(); }
QString AppLocalizations::pairTheActiveExpressionWithTheWhole() const { return PoseMessages(*this).pairTheActiveExpressionWithTheWhole(); }
QString AppLocalizations::pairedWithAMocapKeyframe() const { return PoseMessages(*this).pairedWithAMocapKeyframe(); }
QString AppLocalizations::pairs() const { return PoseMessages(*this).pairs(); }
QString AppLocalizations::pickAPairInTheTransitionGraph() const { return PoseMessages(*this).pickAPairInTheTransitionGraph(); }
QString AppLocalizations::pickOrSelectImageLayersToBind() const { return PoseMessages(*this).pickOrSelectImageLayersToBind(); }
QString AppLocalizations::pickTheCageOrOpacityCurveFirst() const { return PoseMessages(*this).pickTheCageOrOpacityCurveFirst(); }
QString AppLocalizations::pitchCaps() const { return PoseMessages(*this).pitchCaps(); }
QString AppLocalizations::pitch() const { return PoseMessages(*this).pitch(); }
QString AppLocalizations::pose() const { return PoseMessages(*this).pose(); }
QString AppLocalizations::poseAngles() const { return PoseMessages(*this).poseAngles(); }
QString AppLocalizations::poseBind() const { return PoseMessages(*this).poseBind(); }
QString AppLocalizations::poseKeyframe() const { return PoseMessages(*this).poseKeyframe(); }
// Takes an existing name, where poseNumber below makes a default one from a number. A number as
// text fits here too, so "3" compiles but gives this wording.
QString AppLocalizations::poseName(const QString& name) const { return PoseMessages(*this).poseName(name); }
// The same argument as poseName. Whether a child overrides the pose is known to the caller alone,
// who picks the method accordingly.
QString AppLocalizations::poseNameChildOverride(const QString& name) const { return PoseMessages(*this).poseNameChildOverride(name); }
// Names by number and keeps no record of the numbers used. Calling it twice with 4 asks for the
// same name twice.
QString AppLocalizations::poseNumber(MessageNumber number) const { return PoseMessages(*this).poseNumber(number); }
QString AppLocalizations::posesBetweenAsAuthoredLeftAndBase() const { return PoseMessages(*this).posesBetweenAsAuthoredLeftAndBase(); }
QString AppLocalizations::pressThisThenTheKeyForThis() const { return PoseMessages(*this).pressThisThenTheKeyForThis(); }
QString AppLocalizations::reCaptureTheCurrentPoseIntoThe() const { return PoseMessages(*this).reCaptureTheCurrentPoseIntoThe(); }
QString AppLocalizations::reCaptureThisLayersCageStateInto() const { return PoseMessages(*this).reCaptureThisLayersCageStateInto(); }
QString AppLocalizations::regionAssignmentRejectedByNativeModel() const { return PoseMessages(*this).regionAssignmentRejectedByNativeModel(); }
QString AppLocalizations::release() const { return PoseMessages(*this).release(); }
// The key is the label that the user sees, inserted into a sentence, so it should match the label
// that keyDirection got for the same key.
QString AppLocalizations::removeKeyFromTheCombination(const QString& key) const { return PoseMessages(*this).removeKeyFromTheCombination(key); }
// The name of the pose repeats in this method's own name, but it is passed once.
QString AppLocalizations::removeThePosePose(const QString& pose) const { return PoseMessages(*this).removeThePosePose(pose); }
QString AppLocalizations::renameExpression() const { return PoseMessages(*this).renameExpression(); }
QString AppLocalizations::renameEyeKeyframe() const { return PoseMessages(*this).renameEyeKeyframe(); }
QString AppLocalizations::renamePoseKeyframe() const { return PoseMessages(*this).renamePoseKeyframe(); }
QString AppLocalizations::resetSwitches() const { return PoseMessages(*this).resetSwitches(); }
QString AppLocalizations::rest() const { return PoseMessages(*this).rest(); }
// Keyframes first and regions second, as in fitSummary. Both are numbers, so a fit over 12
// keyframes and 3 regions is (12, 3); the other order compiles and misreports it.
QString AppLocalizations::restoredTrainedModel(MessageNumber keyframes, MessageNumber regions) const { return PoseMessages(*this).restoredTrainedModel(keyframes, regions); }
QString AppLocalizations::retrain() const { return PoseMessages(*this).retrain(); }
QString AppLocalizations::retrofittingRig() const { return PoseMessages(*this).retrofittingRig(); }
QString AppLocalizations::returnTheActiveChannelToItsDefault() const { return PoseMessages(*this).returnTheActiveChannelToItsDefault(); }
QString AppLocalizations::returnToCentre() const { return PoseMessages(*this).returnToCentre(); }
QString AppLocalizations::runTheBlendFromTheBeginningTo() const { return PoseMessages(*this).runTheBlendFromTheBeginningTo(); }
QString AppLocalizations::sampleThisProfileOntoTheActiveCurve() const { return PoseMessages(*this).sampleThisProfileOntoTheActiveCurve(); }
QString AppLocalizations::saveAnExpressionKeyframeFirst() const { return PoseMessages(*this).saveAnExpressionKeyframeFirst(); }
QString AppLocalizations::saveExpression() const { return PoseMessages(*this).saveExpression(); }
QString AppLocalizations::saveEyeKeyframe() const { return PoseMessages(*this).saveEyeKeyframe(); }
QString AppLocalizations::savePoseKeyframe() const { return PoseMessages(*this).savePoseKeyframe(); }
QString AppLocalizations::saveTheCurrentPoseAtThisAngle() const { return PoseMessages(*this).saveTheCurrentPoseAtThisAngle(); }
QString AppLocalizations::saveTheEditorsCurrentStateAsA() const { return PoseMessages(*this).saveTheEditorsCurrentStateAsA(); }
// Names the pose that the expression belongs to. saveTheEditorsCurrentStateAsA() does without a
// pose and is the one to use when none is chosen.
QString AppLocalizations::saveTheEditorStateAsAnExpression(const QString& pose) const { return PoseMessages(*this).saveTheEditorStateAsAnExpression(pose); }
QString AppLocalizations::saveThisLayersCurrentCageStateAt() const { return PoseMessages(*this).saveThisLayersCurrentCageStateAt(); }
QString AppLocalizations::savedModelNoLongerMatchesRefit() const { return PoseMessages(*this).savedModelNoLongerMatchesRefit(); }
// Stands beside savedModelNoLongerMatchesRefit() with the same beginning. Neither takes an
// argument, so it can't say which keyframes changed.
QString AppLocalizations::savedModelNoLongerMatchesTheKeyframes() const { return PoseMessages(*this).savedModelNoLongerMatchesTheKeyframes(); }
QString AppLocalizations::searchKeyframes() const { return PoseMessages(*this).searchKeyframes(); }
QString AppLocalizations::selectACagedNonPoseLayerTo() const { return PoseMessages(*this).selectACagedNonPoseLayerTo(); }
QString AppLocalizations::selectACagedNonPoseLayerToSentence() const { return PoseMessages(*this).selectACagedNonPoseLayerToSentence(); }
QString AppLocalizations::selectAPoseLayerToAuthorHead() const { return PoseMessages(*this).selectAPoseLayerToAuthorHead(); }
QString AppLocalizations::selectLayers() const { return PoseMessages(*this).selectLayers(); }
// The source in use now comes first, the one of the fit second. Both are texts; if they are
// swapped the sentence still reads well but says the opposite.
QString AppLocalizations::sourceIsNowSourceTheFitWas(const QString& source, const QString& fitSource) const { return PoseMessages(*this).sourceIsNowSourceTheFitWas(source, fitSource); }
QString AppLocalizations::step() const { return PoseMessages(*this).step(); }
QString AppLocalizations::stepLower() const { return PoseMessages(*this).stepLower(); }
// The number of steps is shown as passed. Keeping it within its limits is left to the code behind
// oneStepFewer() and oneStepMore(), not to this text.
QString AppLocalizations::stepsCount(MessageNumber count) const { return PoseMessages(*this).stepsCount(count); }
QString AppLocalizations::swapTheBeginningAndTheEndTravel() const { return PoseMessages(*this).swapTheBeginningAndTheEndTravel(); }
QString AppLocalizations::tapAnExpressionAndAMocapKeyframe() const { return PoseMessages(*this).tapAnExpressionAndAMocapKeyframe(); }
QString AppLocalizations::tapAnExpressionKeyframeFirst() const { return PoseMessages(*this).tapAnExpressionKeyframeFirst(); }
// Expected before actual, which is the reverse of featureIndexIsValueTheFitExpects, where the
// expected value is last. Both are numbers, so check the order at each call.
QString AppLocalizations::theFitExpectsAExpectedPointCloud(MessageNumber expected, MessageNumber actual) const { return PoseMessages(*this).theFitExpectsAExpectedPointCloud(expected, actual); }
// The same order as above: the number that the fit expects, then the number in the sample. For a
// fit with 52 features and a sample with 50 that is (52, 50).
QString AppLocalizations::theFitExpectsExpectedFeaturesTheSample(MessageNumber expected, MessageNumber actual) const { return PoseMessages(*this).theFitExpectsExpectedFeaturesTheSample(expected, actual); }
// Also expected first, but as two texts, since it is about kinds of samples and not about counts.
// A count has to be formatted to fit here.
QString AppLocalizations::theFitWasTrainedOnExpectedSamples(const QString& expected, const QString& actual) const { return PoseMessages(*this).theFitWasTrainedOnExpectedSamples(expected, actual); }
QString AppLocalizations::theHeadPadPosesThePoseLayer() const { return PoseMessages(*this).theHeadPadPosesThePoseLayer(); }
QString AppLocalizations::theMouseOrTheArrowKeysSteer() const { return PoseMessages(*this).theMouseOrTheArrowKeysSteer(); }
QString AppLocalizations::thePadsPoseTheEyeLayers() const { return PoseMessages(*this).thePadsPoseTheEyeLayers(); }
QString AppLocalizations::tiltCaps() const { return PoseMessages(*this).tiltCaps(); }
QString AppLocalizations::tilt() const { return PoseMessages(*this).tilt(); }
QString AppLocalizations::toggle() const { return PoseMessages(*this).toggle(); }
QString AppLocalizations::toggleLower() const { return PoseMessages(*this).toggleLower(); }
QString AppLocalizations::train() const { return PoseMessages(*this).train(); }
QString AppLocalizations::trainTheKernelFirstDiscoverRegionsFit() const { return PoseMessages(*this).trainTheKernelFirstDiscoverRegionsFit(); }
QString AppLocalizations::trainTheKernelFirst() const { return PoseMessages(*this).trainTheKernelFirst(); }
QString AppLocalizations::training() const { return PoseMessages(*this).training(); }
QString AppLocalizations::trainingDots() const { return PoseMessages(*this).trainingDots(); }
QString AppLocalizations::trainingKernel() const { return PoseMessages(*this).trainingKernel(); }
QString AppLocalizations::transition() const { return PoseMessages(*this).transition(); }
QString AppLocalizations::unmatchKeyframes() const { return PoseMessages(*this).unmatchKeyframes(); }
QString AppLocalizations::unmatchThisPair() const { return PoseMessages(*this).unmatchThisPair(); }
QString AppLocalizations::unsetTheVisibilityBlendAndClipSwitches() const { return PoseMessages(*this).unsetTheVisibilityBlendAndClipSwitches(); }
QString AppLocalizations::updateEyeKeyframe() const { return PoseMessages(*this).updateEyeKeyframe(); }
QString AppLocalizations::updatePose() const { return PoseMessages(*this).updatePose(); }
QString AppLocalizations::updatePoseKeyframe() const { return PoseMessages(*this).updatePoseKeyframe(); }
// updatePoseKeyframe() names no pose; this one does. The name is inserted unchanged, even when it
// is empty.
QString AppLocalizations::updateThePosePoseFromTheEditor(const QString& pose) const { return PoseMessages(*this).updateThePosePoseFromTheEditor(pose); }
QString AppLocalizations::yawCaps() const { return PoseMessages(*this).yawCaps(); }
QString AppLocalizations::yaw() const { return PoseMessages(*this).yaw(); }
// MotionMessages begins here, the topic of clips, their triggers, physics and the transition
// graph.
QString AppLocalizations::clipPlayerIdle() const { return MotionMessages(*this).clipPlayerIdle(); }
QString AppLocalizations::aNewClipOnTheSelectedLayer() const { return MotionMessages(*this).aNewClipOnTheSelectedLayer(); }
QString AppLocalizations::addAnchor() const { return MotionMessages(*this).addAnchor(); }
QString AppLocalizations::addAnimationKey() const { return MotionMessages(*this).addAnimationKey(); }
// addKey() is already taken by the pose topic. Both would be methods of AppLocalizations without
// arguments, so this one has to differ in its name.
QString AppLocalizations::addKeyTitle() const { return MotionMessages(*this).addKeyTitle(); }
QString AppLocalizations::addPhysicsToHandle() const { return MotionMessages(*this).addPhysicsToHandle(); }
QString AppLocalizations::addTwoKeysFirst() const { return MotionMessages(*this).addTwoKeysFirst(); }
QString AppLocalizations::addWarpPoint() const { return MotionMessages(*this).addWarpPoint(); }
QString AppLocalizations::anchor() const { return MotionMessages(*this).anchor(); }
QString AppLocalizations::animation() const { return MotionMessages(*this).animation(); }
// The suffix follows the label and may be empty, but it can't be left out, for there is no
// default. Any space before it is up to the caller or the entry; none is added here.
QString AppLocalizations::animationLabelSuffix(const QString& label, const QString& suffix) const { return MotionMessages(*this).animationLabelSuffix(label, suffix); }
QString AppLocalizations::appendTheClipPlayedBackSoIt() const { return MotionMessages(*this).appendTheClipPlayedBackSoIt(); }
QString AppLocalizations::backToTheCageValues() const { return MotionMessages(*this).backToTheCageValues(); }
QString AppLocalizations::bend() const { return MotionMessages(*this).bend(); }
// A number and no noun. What is being counted has to be clear from the place where the text is
// shown.
QString AppLocalizations::bindCount(MessageNumber count) const { return MotionMessages(*this).bindCount(count); }
QString AppLocalizations::bindExpressionTrigger() const { return MotionMessages(*this).bindExpressionTrigger(); }
QString AppLocalizations::bindHeadAngleTrigger() const { return MotionMessages(*this).bindHeadAngleTrigger(); }
QString AppLocalizations::bindHotkeyTrigger() const { return MotionMessages(*this).bindHotkeyTrigger(); }
// The kind is inserted as a word, so it should come from this same object. Where the trigger is
// fixed, bindExpressionTrigger() and its neighbours need no argument and let a translator word the
// whole phrase.
QString AppLocalizations::bindKindTrigger(const QString& kind) const { return MotionMessages(*this).bindKindTrigger(kind); }
QString AppLocalizations::bindPhysicsNode() const { return MotionMessages(*this).bindPhysicsNode(); }
QString AppLocalizations::bindThisNodeToCageNodes() const { return MotionMessages(*this).bindThisNodeToCageNodes(); }
QString AppLocalizations::bindVelocityTrigger() const { return MotionMessages(*this).bindVelocityTrigger(); }
QString AppLocalizations::binding() const { return MotionMessages(*this).binding(); }
QString AppLocalizations::bounce() const { return MotionMessages(*this).bounce(); }
// The seconds are text, formatted by the caller. Use the same format as in the timeline, or one
// key appears with two different times.
QString AppLocalizations::bringUpThisKeysEditorStateSeconds(const QString& seconds) const { return MotionMessages(*this).bringUpThisKeysEditorStateSeconds(seconds); }
QString AppLocalizations::calm() const { return MotionMessages(*this).calm(); }
QString AppLocalizations::clearTheTimingCurveTheClipAt() const { return MotionMessages(*this).clearTheTimingCurveTheClipAt(); }
QString AppLocalizations::clearTimingCurve() const { return MotionMessages(*this).clearTimingCurve(); }
QString AppLocalizations::clickCageNodesToBindPressAgain() const { return MotionMessages(*this).clickCageNodesToBindPressAgain(); }
// The clip's name, then its time in seconds, both as text. A swap compiles and puts the time where
// the name belongs.
QString AppLocalizations::clipClipKeySecondsS(const QString& clip, const QString& seconds) const { return MotionMessages(*this).clipClipKeySecondsS(clip, seconds); }
QString AppLocalizations::clipDuration() const { return MotionMessages(*this).clipDuration(); }
QString AppLocalizations::clipName() const { return MotionMessages(*this).clipName(); }
// A default name for a clip. The number is not checked against the clips that exist, so uniqueness
// is the caller's concern.
QString AppLocalizations::clipNumber(MessageNumber number) const { return MotionMessages(*this).clipNumber(number); }
// Has the time without a name; clipClipKeySecondsS has both. The seconds need their decimals
// chosen beforehand, for example "2.40".
QString AppLocalizations::clipSecondsS(const QString& seconds) const { return MotionMessages(*this).clipSecondsS(seconds); }
QString AppLocalizations::clips() const { return MotionMessages(*this).clips(); }
// The error is appended to the app's own wording as it comes. It may be in another language than
// the sentence around it.
QString AppLocalizations::computeFailedError(const QString& error) const { return MotionMessages(*this).computeFailedError(error); }
QString AppLocalizations::computeFromClips() const { return MotionMessages(*this).computeFromClips(); }
QString AppLocalizations::computeFromClipsToBuildTheGraph() const { return MotionMessages(*this).computeFromClipsToBuildTheGraph(); }
// The number of frames to be worked on, not the progress so far. There is no second argument from
// which a share could be shown.
QString AppLocalizations::computingFrames(MessageNumber frameCount) const { return MotionMessages(*this).computingFrames(frameCount); }
QString AppLocalizations::copyThesePhysicsSettings() const { return MotionMessages(*this).copyThesePhysicsSettings(); }
QString AppLocalizations::corePhysics() const { return MotionMessages(*this).corePhysics(); }
// Given 1 it is still this same call: the choice between singular and plural belongs to the topic
// class and isn't made by the caller.
QString AppLocalizations::countStates(MessageNumber count) const { return MotionMessages(*this).countStates(count); }
QString AppLocalizations::createClip() const { return MotionMessages(*this).createClip(); }
QString AppLocalizations::curves() const { return MotionMessages(*this).curves(); }
// The argument hides the method's name in the body. It is in whole degrees, so radians have to be
// converted and rounded: an angle of 0.5 rad is passed as 29.
QString AppLocalizations::degrees(MessageNumber degrees) const { return MotionMessages(*this).degrees(degrees); }
QString AppLocalizations::deleteClip() const { return MotionMessages(*this).deleteClip(); }
QString AppLocalizations::deletePhysicsNode() const { return MotionMessages(*this).deletePhysicsNode(); }
QString AppLocalizations::discardThisAnimation() const { return MotionMessages(*this).discardThisAnimation(); }
QString AppLocalizations::dragTheSquareToScrubTapA() const { return MotionMessages(*this).dragTheSquareToScrubTapA(); }
QString AppLocalizations::drivenByTheRigNotSimulated() const { return MotionMessages(*this).drivenByTheRigNotSimulated(); }
QString AppLocalizations::drop() const { return MotionMessages(*this).drop(); }
QString AppLocalizations::eachKeyYouPressJoinsTheChord() const { return MotionMessages(*this).eachKeyYouPressJoinsTheChord(); }
QString AppLocalizations::expIn() const { return MotionMessages(*this).expIn(); }
QString AppLocalizations::expOut() const { return MotionMessages(*this).expOut(); }
// expressionNameLowerText belongs to the pose topic and takes the same name. The two names differ
// so that both fit into one class.
QString AppLocalizations::expressionNameText(const QString& name) const { return MotionMessages(*this).expressionNameText(name); }
QString AppLocalizations::facialChange() const { return MotionMessages(*this).facialChange(); }
QString AppLocalizations::firesEveryIntervalPlusOrMinusIts() const { return MotionMessages(*this).firesEveryIntervalPlusOrMinusIts(); }
QString AppLocalizations::firesOnAKeyOrKeysHeld() const { return MotionMessages(*this).firesOnAKeyOrKeysHeld(); }
QString AppLocalizations::firesWhenHeadSpeedCrossesTheThreshold() const { return MotionMessages(*this).firesWhenHeadSpeedCrossesTheThreshold(); }
// Puts the expression's name into the sentence. The threshold isn't an argument, so the text
// speaks of it without giving its value.
QString AppLocalizations::firesWhenTheFaceResemblesExpressionPast(const QString& expression) const { return MotionMessages(*this).firesWhenTheFaceResemblesExpressionPast(expression); }
QString AppLocalizations::firesWhenTheHeadReachesTheCurrent() const { return MotionMessages(*this).firesWhenTheHeadReachesTheCurrent(); }
QString AppLocalizations::forward() const { return MotionMessages(*this).forward(); }
QString AppLocalizations::frame() const { return MotionMessages(*this).frame(); }
// Current frame, number of frames, then the time as text. The first two are both numbers: frame 30
// of 120 is (30, 120). Whether the first frame is 0 or 1 is decided by the caller.
QString AppLocalizations::clipPlayerPosition(MessageNumber frame, MessageNumber frameCount, const QString& seconds) const { return MotionMessages(*this).clipPlayerPosition(frame, frameCount, seconds); }
// Passes the index on without adding to it. If clipPlayerPosition is given frames counted from 1,
// this has to be given the same, or one frame has two numbers on the screen.
QString AppLocalizations::frameIndex(MessageNumber index) const { return MotionMessages(*this).frameIndex(index); }
// Three counts in a row: frames, transitions, pairs. Nothing but the order distinguishes them, so
// a new argument should go at the end and each call be checked.
QString AppLocalizations::transitionGraphSummary(MessageNumber frameCount, MessageNumber transitionCount, MessageNumber pairCount) const { return MotionMessages(*this).transitionGraphSummary(frameCount, transitionCount, pairCount); }
QString AppLocalizations::giveThisNodeItsOwnValues() const { return MotionMessages(*this).giveThisNodeItsOwnValues(); }
QString AppLocalizations::graph() const { return MotionMessages(*this).graph(); }
QString AppLocalizations::headAngle() const { return MotionMessages(*this).headAngle(); }
QString AppLocalizations::headAngleLower() const { return MotionMessages(*this).headAngleLower(); }
// The keys are one text, already joined. For a chord the caller writes the separator, for example
// "Ctrl+K".
QString AppLocalizations::hotkeyKeys(const QString& keys) const { return MotionMessages(*this).hotkeyKeys(keys); }
QString AppLocalizations::howCloselyTheFaceMustMatchThe() const { return MotionMessages(*this).howCloselyTheFaceMustMatchThe(); }
QString AppLocalizations::howFarEitherWayOfTheAngle() const { return MotionMessages(*this).howFarEitherWayOfTheAngle(); }
QString AppLocalizations::howFarTheRestVariesEitherWay() const { return MotionMessages(*this).howFarTheRestVariesEitherWay(); }
QString AppLocalizations::howFastTheHeadMustMoveTo() const { return MotionMessages(*this).howFastTheHeadMustMoveTo(); }
QString AppLocalizations::howLongTheWholeClipPlaysThe() const { return MotionMessages(*this).howLongTheWholeClipPlaysThe(); }
QString AppLocalizations::impulse() const { return MotionMessages(*this).impulse(); }
QString AppLocalizations::in() const { return MotionMessages(*this).in(); }
QString AppLocalizations::interval() const { return MotionMessages(*this).interval(); }
QString AppLocalizations::jitter() const { return MotionMessages(*this).jitter(); }
QString AppLocalizations::keepThisAnimationAsSetUpAnd() const { return MotionMessages(*this).keepThisAnimationAsSetUpAnd(); }
// An index for a key on the timeline, passed on unchanged. keyDirection and keyTapToDrop are about
// keys of the keyboard and take a label instead.
QString AppLocalizations::keyIndex(MessageNumber index) const { return MotionMessages(*this).keyIndex(index); }
// Has the same argument as hotkeyKeys: one joined text. An empty one is passed on, so test for
// keys before asking for this text.
QString AppLocalizations::keysKeys(const QString& keys) const { return MotionMessages(*this).keysKeys(keys); }
QString AppLocalizations::lag() const { return MotionMessages(*this).lag(); }
QString AppLocalizations::linear() const { return MotionMessages(*this).linear(); }
QString AppLocalizations::mass() const { return MotionMessages(*this).mass(); }
QString AppLocalizations::mirrorClip() const { return MotionMessages(*this).mirrorClip(); }
QString AppLocalizations::moveKey() const { return MotionMessages(*this).moveKey(); }
QString AppLocalizations::movePhysicsNode() const { return MotionMessages(*this).movePhysicsNode(); }
// Name first, seconds second. The time is text because it has a fraction, and formatting it is the
// caller's task as in clipSecondsS.
QString AppLocalizations::nameSecondsS(const QString& name, const QString& seconds) const { return MotionMessages(*this).nameSecondsS(name, seconds); }
QString AppLocalizations::newClip() const { return MotionMessages(*this).newClip(); }
QString AppLocalizations::noClips() const { return MotionMessages(*this).noClips(); }
QString AppLocalizations::noClipsLoadedLoadMocapRecordingsFirst() const { return MotionMessages(*this).noClipsLoadedLoadMocapRecordingsFirst(); }
// The counts of nodes and edges are both numbers and are easily swapped. A graph of 4 nodes and 6
// edges is (4, 6).
QString AppLocalizations::nodesNodesEdgesEdges(MessageNumber nodes, MessageNumber edges) const { return MotionMessages(*this).nodesNodesEdgesEdges(nodes, edges); }
QString AppLocalizations::out() const { return MotionMessages(*this).out(); }
QString AppLocalizations::overshoot() const { return MotionMessages(*this).overshoot(); }
QString AppLocalizations::ownValues() const { return MotionMessages(*this).ownValues(); }
QString AppLocalizations::pasteCopiedPhysicsSettingsHere() const { return MotionMessages(*this).pasteCopiedPhysicsSettingsHere(); }
QString AppLocalizations::physics() const { return MotionMessages(*this).physics(); }
QString AppLocalizations::physicsHandle() const { return MotionMessages(*this).physicsHandle(); }
QString AppLocalizations::physicsSettings() const { return MotionMessages(*this).physicsSettings(); }
QString AppLocalizations::pickTheKeyOrKeysHeldTogether() const { return MotionMessages(*this).pickTheKeyOrKeysHeldTogether(); }
QString AppLocalizations::pinned() const { return MotionMessages(*this).pinned(); }
QString AppLocalizations::placeNodes() const { return MotionMessages(*this).placeNodes(); }
QString AppLocalizations::placePhysicsNode() const { return MotionMessages(*this).placePhysicsNode(); }
QString AppLocalizations::playTheClipThrough() const { return MotionMessages(*this).playTheClipThrough(); }
QString AppLocalizations::playsFromThePlayButtonOnly() const { return MotionMessages(*this).playsFromThePlayButtonOnly(); }
QString AppLocalizations::preset() const { return MotionMessages(*this).preset(); }
QString AppLocalizations::pressKeys() const { return MotionMessages(*this).pressKeys(); }
QString AppLocalizations::pressThisThenAnotherKeyToAdd() const { return MotionMessages(*this).pressThisThenAnotherKeyToAdd(); }
QString AppLocalizations::reCaptureThisKeyFromTheCurrent() const { return MotionMessages(*this).reCaptureThisKeyFromTheCurrent(); }
QString AppLocalizations::reach() const { return MotionMessages(*this).reach(); }
QString AppLocalizations::realTime() const { return MotionMessages(*this).realTime(); }
QString AppLocalizations::removeAnimationKey() const { return MotionMessages(*this).removeAnimationKey(); }
QString AppLocalizations::removeKey() const { return MotionMessages(*this).removeKey(); }
QString AppLocalizations::removePhysicsFromHandle() const { return MotionMessages(*this).removePhysicsFromHandle(); }
QString AppLocalizations::removeThisKey() const { return MotionMessages(*this).removeThisKey(); }
QString AppLocalizations::renameClip() const { return MotionMessages(*this).renameClip(); }
QString AppLocalizations::repeat() const { return MotionMessages(*this).repeat(); }
// A separate entry from repeat(). The state isn't an argument, so the caller chooses between the
// two texts.
QString AppLocalizations::repeatOn() const { return MotionMessages(*this).repeatOn(); }
QString AppLocalizations::reverse() const { return MotionMessages(*this).reverse(); }
QString AppLocalizations::s() const { return MotionMessages(*this).s(); }
QString AppLocalizations::sag() const { return MotionMessages(*this).sag(); }
QString AppLocalizations::searchClips() const { return MotionMessages(*this).searchClips(); }
QString AppLocalizations::setAnimation() const { return MotionMessages(*this).setAnimation(); }
QString AppLocalizations::setKeys() const { return MotionMessages(*this).setKeys(); }
QString AppLocalizations::settle() const { return MotionMessages(*this).settle(); }
QString AppLocalizations::shake() const { return MotionMessages(*this).shake(); }
QString AppLocalizations::simulate() const { return MotionMessages(*this).simulate(); }
QString AppLocalizations::smooth() const { return MotionMessages(*this).smooth(); }
QString AppLocalizations::substeps() const { return MotionMessages(*this).substeps(); }
QString AppLocalizations::swing() const { return MotionMessages(*this).swing(); }
QString AppLocalizations::theCurrentEditorStateAsTheNext() const { return MotionMessages(*this).theCurrentEditorStateAsTheNext(); }
QString AppLocalizations::theHeadAngleThatFiresTheClip() const { return MotionMessages(*this).theHeadAngleThatFiresTheClip(); }
QString AppLocalizations::thePauseBetweenOnePlayAndThe() const { return MotionMessages(*this).thePauseBetweenOnePlayAndThe(); }
// Counts the spans that were chosen. With no choice made, thisProfileOverTheWholeTimingCurve()
// below is the text to use, and 0 doesn't lead there by itself.
QString AppLocalizations::thisProfileOverTheChosenSpansOf(MessageNumber count) const { return MotionMessages(*this).thisProfileOverTheChosenSpansOf(count); }
QString AppLocalizations::thisProfileOverTheWholeTimingCurve() const { return MotionMessages(*this).thisProfileOverTheWholeTimingCurve(); }
QString AppLocalizations::timed() const { return MotionMessages(*this).timed(); }
QString AppLocalizations::timeline() const { return MotionMessages(*this).timeline(); }
QString AppLocalizations::timingProfile() const { return MotionMessages(*this).timingProfile(); }
// The pose topic has trainTheKernelFirst() already, so the one for the graph carries its place in
// its name.
QString AppLocalizations::trainTheKernelFirstForTheGraph() const { return MotionMessages(*this).trainTheKernelFirstForTheGraph(); }
QString AppLocalizations::transitionGraph() const { return MotionMessages(*this).transitionGraph(); }
QString AppLocalizations::transitionMap() const { return MotionMessages(*this).transitionMap(); }
QString AppLocalizations::trigger() const { return MotionMessages(*this).trigger(); }
// headAngle(), headAngleLower() and this one are three entries. The prefix marks the texts for the
// settings of a trigger, which go on below.
QString AppLocalizations::triggerHeadAngle() const { return MotionMessages(*this).triggerHeadAngle(); }
QString AppLocalizations::triggerJitter() const { return MotionMessages(*this).triggerJitter(); }
QString AppLocalizations::triggerReach() const { return MotionMessages(*this).triggerReach(); }
QString AppLocalizations::triggerRest() const { return MotionMessages(*this).triggerRest(); }
QString AppLocalizations::triggerSetting() const { return MotionMessages(*this).triggerSetting(); }
QString AppLocalizations::triggerSpeed() const { return MotionMessages(*this).triggerSpeed(); }
QString AppLocalizations::triggerThreshold() const { return MotionMessages(*this).triggerThreshold(); }
QString AppLocalizations::tunePhysics() const { return MotionMessages(*this).tunePhysics(); }
QString AppLocalizations::tunePhysicsNode() const { return MotionMessages(*this).tunePhysicsNode(); }
QString AppLocalizations::turn() const { return MotionMessages(*this).turn(); }
QString AppLocalizations::updateAnimationKey() const { return MotionMessages(*this).updateAnimationKey(); }
QString AppLocalizations::velocity() const { return MotionMessages(*this).velocity(); }
QString AppLocalizations::warpCurve() const { return MotionMessages(*this).warpCurve(); }
QString AppLocalizations::warpTiming() const { return MotionMessages(*this).warpTiming(); }
// settle() stands in the same topic, so this second text needs another name; two methods without
// arguments can't share one.
QString AppLocalizations::settleLabel() const { return MotionMessages(*this).settleLabel(); }
// The block of StageMessages: scene, lights, media and the precomputing of models.
QString AppLocalizations::aBulbAtAPositionWithA() const { return StageMessages(*this).aBulbAtAPositionWithA(); }
QString AppLocalizations::aDirectionAtInfinityTheSameEverywhere() const { return StageMessages(*this).aDirectionAtInfinityTheSameEverywhere(); }
QString AppLocalizations::addState() const { return StageMessages(*this).addState(); }
QString AppLocalizations::aperture() const { return StageMessages(*this).aperture(); }
// The label is inserted as text. It should be the same one that
// attachTheLabelPrecomputeMadeEarlierThis gets, for the two belong to one label.
QString AppLocalizations::attachLabel(const QString& label) const { return StageMessages(*this).attachLabel(label); }
// The longer text for the label used above. It takes the label again, since no text remembers what
// an earlier call was given.
QString AppLocalizations::attachTheLabelPrecomputeMadeEarlierThis(const QString& label) const { return StageMessages(*this).attachTheLabelPrecomputeMadeEarlierThis(label); }
QString AppLocalizations::back() const { return StageMessages(*this).back(); }
QString AppLocalizations::backdropPreview() const { return StageMessages(*this).backdropPreview(); }
QString AppLocalizations::background() const { return StageMessages(*this).background(); }
// Only the reason varies. A bake that never began has a text without an argument,
// theNativeBakeRefusedToStart().
QString AppLocalizations::bakeFailedError(const QString& error) const { return StageMessages(*this).bakeFailedError(error); }
// The number of layers, then the name of the model as text. As the types differ, the order is
// checked by the compiler.
QString AppLocalizations::bakedCountLayersWithModel(MessageNumber count, const QString& model) const { return StageMessages(*this).bakedCountLayersWithModel(count, model); }
QString AppLocalizations::behind() const { return StageMessages(*this).behind(); }
QString AppLocalizations::captureTheCurrentVisibilityStateAsAn() const { return StageMessages(*this).captureTheCurrentVisibilityStateAsAn(); }
QString AppLocalizations::closeStage() const { return StageMessages(*this).closeStage(); }
QString AppLocalizations::contrast() const { return StageMessages(*this).contrast(); }
QString AppLocalizations::couldNotLoadRuntime() const { return StageMessages(*this).couldNotLoadRuntime(); }
// The same order as couldNotLoadNameError: what failed, then why. Both are texts, so a swap gives
// a sentence with the reason in the place of the name.
QString AppLocalizations::couldNotPlaceNameError(const QString& name, const QString& error) const { return StageMessages(*this).couldNotPlaceNameError(name, error); }
QString AppLocalizations::depth() const { return StageMessages(*this).depth(); }
QString AppLocalizations::detachPrecompute() const { return StageMessages(*this).detachPrecompute(); }
QString AppLocalizations::detachTheDepthBakeFromThisModel() const { return StageMessages(*this).detachTheDepthBakeFromThisModel(); }
// The size is a whole number of megabytes, not of bytes: 25,000,000 bytes has to be divided down
// to 25 first. The place on disk is part of the wording, so moving the models means changing this
// text too.
QString AppLocalizations::downloadModelSizeMbToAppdataVantor(const QString& model, MessageNumber size) const { return StageMessages(*this).downloadModelSizeMbToAppdataVantor(model, size); }
// Names the model but has no argument for progress. A display of how far it has come needs a text
// of its own.
QString AppLocalizations::downloadingModel(const QString& model) const { return StageMessages(*this).downloadingModel(model); }
QString AppLocalizations::drive() const { return StageMessages(*this).drive(); }
// Time, budget, number of instances and time for each instance. Three of the four are texts, and
// the number between them separates the first pair from the last. Time and budget can still be
// swapped unnoticed.
QString AppLocalizations::estimatedSceneLoadMeasuredOnThisDevice(const QString& ms, const QString& budget, MessageNumber instances, const QString& perInstance) const { return StageMessages(*this).estimatedSceneLoadMeasuredOnThisDevice(ms, budget, instances, perInstance); }
QString AppLocalizations::falloff() const { return StageMessages(*this).falloff(); }
QString AppLocalizations::fixAim() const { return StageMessages(*this).fixAim(); }
QString AppLocalizations::front() const { return StageMessages(*this).front(); }
QString AppLocalizations::global() const { return StageMessages(*this).global(); }
QString AppLocalizations::gpuIfAvailable() const { return StageMessages(*this).gpuIfAvailable(); }
QString AppLocalizations::hiddenOnStage() const { return StageMessages(*this).hiddenOnStage(); }
QString AppLocalizations::howFastTheKeysAndPadsMove() const { return StageMessages(*this).howFastTheKeysAndPadsMove(); }
QString AppLocalizations::lift() const { return StageMessages(*this).lift(); }
QString AppLocalizations::light() const { return StageMessages(*this).light(); }
QString AppLocalizations::lightColour() const { return StageMessages(*this).lightColour(); }
// For a light that is off. On and off are two methods and not a flag, so that a language can word
// each as it needs; the caller tests the state.
QString AppLocalizations::lightLightOff(const QString& light) const { return StageMessages(*this).lightLightOff(light); }
// The counterpart of lightLightOff, with the same argument. Change the wording of both together,
// or the two states no longer match.
QString AppLocalizations::lightLightOn(const QString& light) const { return StageMessages(*this).lightLightOn(light); }
QString AppLocalizations::lightQuality() const { return StageMessages(*this).lightQuality(); }
QString AppLocalizations::lighting() const { return StageMessages(*this).lighting(); }
QString AppLocalizations::lights() const { return StageMessages(*this).lights(); }
QString AppLocalizations::litFlatTheLightWithoutTheNormals() const { return StageMessages(*this).litFlatTheLightWithoutTheNormals(); }
QString AppLocalizations::litWithItsDepth() const { return StageMessages(*this).litWithItsDepth(); }
QString AppLocalizations::loadImage() const { return StageMessages(*this).loadImage(); }
QString AppLocalizations::loadMedia() const { return StageMessages(*this).loadMedia(); }
// Three entries begin with loadScene or saveScene each: the plain one, the title and the one with
// dots. Pick by where the text is shown.
QString AppLocalizations::loadSceneTitleDots() const { return StageMessages(*this).loadSceneTitleDots(); }
QString AppLocalizations::loadScene() const { return StageMessages(*this).loadScene(); }
QString AppLocalizations::loadVideo() const { return StageMessages(*this).loadVideo(); }
QString AppLocalizations::media() const { return StageMessages(*this).media(); }
QString AppLocalizations::medium() const { return StageMessages(*this).medium(); }
// The detail is a finished text that follows the name. Where there is no detail, an empty one
// leaves its punctuation to the entry, so nameText may be the better call.
QString AppLocalizations::modelNameDetail(const QString& name, const QString& detail) const { return StageMessages(*this).modelNameDetail(name, detail); }
// Takes the name and asks StageMessages, whereas name() in the common topic is a word without an
// argument.
QString AppLocalizations::nameText(const QString& name) const { return StageMessages(*this).nameText(name); }
// The name comes first and the index after it as a number. Several props of one name are told
// apart by the index, so the caller has to count them the same way each time.
QString AppLocalizations::namePropIndex(const QString& name, MessageNumber index) const { return StageMessages(*this).namePropIndex(name, index); }
// Whole megabytes as a number, unlike sizeMb, which takes text. A file of 0.4 MB has to be rounded
// here and would show as 0, or as 1 if rounded up.
QString AppLocalizations::nameSizeMb(const QString& name, MessageNumber size) const { return StageMessages(*this).nameSizeMb(name, size); }
QString AppLocalizations::noExtraVisibilityStatesHeld() const { return StageMessages(*this).noExtraVisibilityStatesHeld(); }
QString AppLocalizations::noLightQualityInstalledDownloadOneFrom() const { return StageMessages(*this).noLightQualityInstalledDownloadOneFrom(); }
QString AppLocalizations::noPixelLayersToBake() const { return StageMessages(*this).noPixelLayersToBake(); }
QString AppLocalizations::notInTheFileNoProjectPath() const { return StageMessages(*this).notInTheFileNoProjectPath(); }
QString AppLocalizations::notOpenSkipped() const { return StageMessages(*this).notOpenSkipped(); }
QString AppLocalizations::nothingOnTheScene() const { return StageMessages(*this).nothingOnTheScene(); }
QString AppLocalizations::openOrCloseTheStageWindow() const { return StageMessages(*this).openOrCloseTheStageWindow(); }
QString AppLocalizations::outOfTheLight() const { return StageMessages(*this).outOfTheLight(); }
QString AppLocalizations::outputTarget() const { return StageMessages(*this).outputTarget(); }
QString AppLocalizations::phoneFeed() const { return StageMessages(*this).phoneFeed(); }
QString AppLocalizations::pickABackdropColour() const { return StageMessages(*this).pickABackdropColour(); }
QString AppLocalizations::pickALightColour() const { return StageMessages(*this).pickALightColour(); }
QString AppLocalizations::pickMediaAsTheSourceToPlay() const { return StageMessages(*this).pickMediaAsTheSourceToPlay(); }
QString AppLocalizations::point() const { return StageMessages(*this).point(); }
QString AppLocalizations::positioning() const { return StageMessages(*this).positioning(); }
QString AppLocalizations::precomputeAll() const { return StageMessages(*this).precomputeAll(); }
// Takes the tier, but not the number of models that will be worked on. The tier's name should be
// in this object's language before it is inserted.
QString AppLocalizations::precomputeEveryModelOnTheSceneOne(const QString& tier) const { return StageMessages(*this).precomputeEveryModelOnTheSceneOne(tier); }
// Needs a model. With none selected the text is precomputeNoModel() below, which the caller has to
// choose, because an empty name is passed on as it is.
QString AppLocalizations::precomputeModel(const QString& model) const { return StageMessages(*this).precomputeModel(model); }
QString AppLocalizations::precomputeNoModel() const { return StageMessages(*this).precomputeNoModel(); }
// Tier first, detail second, both texts. The detail can be a whole phrase, so it should be worded
// to follow the rest of the sentence.
QString AppLocalizations::precomputeTheLightModuleAtTierDetail(const QString& tier, const QString& detail) const { return StageMessages(*this).precomputeTheLightModuleAtTierDetail(tier, detail); }
QString AppLocalizations::precomputing() const { return StageMessages(*this).precomputing(); }
QString AppLocalizations::preparation() const { return StageMessages(*this).preparation(); }
QString AppLocalizations::pushToMoveTheLightAcrossThe() const { return StageMessages(*this).pushToMoveTheLightAcrossThe(); }
QString AppLocalizations::pushToMoveTheLightOutToward() const { return StageMessages(*this).pushToMoveTheLightOutToward(); }
QString AppLocalizations::pushToTurnTheLightsRayShift() const { return StageMessages(*this).pushToTurnTheLightsRayShift(); }
// The quality is a word that is put beside a noun. In languages with cases or genders the form has
// to fit there, so check each language before reusing the word of another text.
QString AppLocalizations::qualityLightQuality(const QString& quality) const { return StageMessages(*this).qualityLightQuality(quality); }
// The size is in whole megabytes, as the parameter says. The quality is the same text that
// qualityLightQuality takes, so that one tier keeps one name.
QString AppLocalizations::qualityLightQualityIsNotInstalledMegabytes(const QString& quality, MessageNumber megabytes) const { return StageMessages(*this).qualityLightQualityIsNotInstalledMegabytes(quality, megabytes); }
QString AppLocalizations::ray() const { return StageMessages(*this).ray(); }
QString AppLocalizations::removeFromScene() const { return StageMessages(*this).removeFromScene(); }
QString AppLocalizations::removeVideo() const { return StageMessages(*this).removeVideo(); }
QString AppLocalizations::renderingComposite() const { return StageMessages(*this).renderingComposite(); }
// How many are done and how many there are, in this order. Both are numbers; nothing checks that
// the first is no larger than the second.
QString AppLocalizations::renderingCurrentTotal(MessageNumber current, MessageNumber total) const { return StageMessages(*this).renderingCurrentTotal(current, total); }
QString AppLocalizations::rim() const { return StageMessages(*this).rim(); }
QString AppLocalizations::saturate() const { return StageMessages(*this).saturate(); }
QString AppLocalizations::saveSceneTitle() const { return StageMessages(*this).saveSceneTitle(); }
QString AppLocalizations::saveSceneTitleDots() const { return StageMessages(*this).saveSceneTitleDots(); }
QString AppLocalizations::saveScene() const { return StageMessages(*this).saveScene(); }
QString AppLocalizations::scene() const { return StageMessages(*this).scene(); }
QString AppLocalizations::sceneItem() const { return StageMessages(*this).sceneItem(); }
QString AppLocalizations::shownOnStage() const { return StageMessages(*this).shownOnStage(); }
QString AppLocalizations::sink() const { return StageMessages(*this).sink(); }
QString AppLocalizations::source() const { return StageMessages(*this).source(); }
QString AppLocalizations::specular() const { return StageMessages(*this).specular(); }
QString AppLocalizations::spout() const { return StageMessages(*this).spout(); }
QString AppLocalizations::stage() const { return StageMessages(*this).stage(); }
QString AppLocalizations::stageDragToMove() const { return StageMessages(*this).stageDragToMove(); }
QString AppLocalizations::stageWindow() const { return StageMessages(*this).stageWindow(); }
QString AppLocalizations::staging() const { return StageMessages(*this).staging(); }
QString AppLocalizations::startSpoutOutputObsSpout2CaptureSource() const { return StageMessages(*this).startSpoutOutputObsSpout2CaptureSource(); }
QString AppLocalizations::stopSpoutOutput() const { return StageMessages(*this).stopSpoutOutput(); }
QString AppLocalizations::theChosenTier() const { return StageMessages(*this).theChosenTier(); }
QString AppLocalizations::theModelCardMocapSourceDriveSmoothing() const { return StageMessages(*this).theModelCardMocapSourceDriveSmoothing(); }
QString AppLocalizations::theNativeBakeRefusedToStart() const { return StageMessages(*this).theNativeBakeRefusedToStart(); }
QString AppLocalizations::tier() const { return StageMessages(*this).tier(); }
QString AppLocalizations::transparent() const { return StageMessages(*this).transparent(); }
QString AppLocalizations::zRange() const { return StageMessages(*this).zRange(); }
// From here on TrackerMessages: phones, streams, recordings and snapshots.
QString AppLocalizations::addMocap() const { return TrackerMessages(*this).addMocap(); }
QString AppLocalizations::backToStream() const { return TrackerMessages(*this).backToStream(); }
QString AppLocalizations::connectPhone() const { return TrackerMessages(*this).connectPhone(); }
// The word follows the number by the rules of the language: English has "1 clip" and "21 clips",
// Russian "21 клип" but "11 клипов", and Japanese the same word for both. Negative numbers keep
// their sign, down to the smallest qint64.
QString AppLocalizations::countClips(MessageNumber count) const { return TrackerMessages(*this).countClips(count); }
// Gives the number without saying of what, so it suits a place where a heading does. 0 is passed
// on like other numbers; noPhonesFoundScanWithTheApp() isn't used in its stead.
QString AppLocalizations::countFound(MessageNumber count) const { return TrackerMessages(*this).countFound(count); }
// A count and a duration. The duration is text, so it can read "3.5"; the count can't have a
// fraction.
QString AppLocalizations::countSecondsS(MessageNumber count, const QString& seconds) const { return TrackerMessages(*this).countSecondsS(count, seconds); }
// Position, total and then the duration as text. The first two are both numbers: the second of
// five is (2, 5, ...), and (5, 2, ...) compiles too.
QString AppLocalizations::currentTotalSecondsS(MessageNumber current, MessageNumber total, const QString& seconds) const { return TrackerMessages(*this).currentTotalSecondsS(current, total, seconds); }
QString AppLocalizations::deleteMocapKeyframe() const { return TrackerMessages(*this).deleteMocapKeyframe(); }
QString AppLocalizations::deleteSnapshot() const { return TrackerMessages(*this).deleteSnapshot(); }
QString AppLocalizations::device() const { return TrackerMessages(*this).device(); }
QString AppLocalizations::exportMocapTitle() const { return TrackerMessages(*this).exportMocapTitle(); }
QString AppLocalizations::exportMocap() const { return TrackerMessages(*this).exportMocap(); }
QString AppLocalizations::findDevice() const { return TrackerMessages(*this).findDevice(); }
QString AppLocalizations::groupName() const { return TrackerMessages(*this).groupName(); }
// Like nameSecondsS in the motion topic: a text and then formatted seconds. Being from another
// topic, it can be worded differently.
QString AppLocalizations::labelSecondsS(const QString& label, const QString& seconds) const { return TrackerMessages(*this).labelSecondsS(label, seconds); }
QString AppLocalizations::live() const { return TrackerMessages(*this).live(); }
QString AppLocalizations::liveMocapDrive() const { return TrackerMessages(*this).liveMocapDrive(); }
QString AppLocalizations::liveStream() const { return TrackerMessages(*this).liveStream(); }
QString AppLocalizations::loadMocap() const { return TrackerMessages(*this).loadMocap(); }
QString AppLocalizations::mocap() const { return TrackerMessages(*this).mocap(); }
// Makes the default name of a group. What it returns depends on the language, so a name that has
// been stored stays in the language of the day it was made.
QString AppLocalizations::mocapGroupNumber(MessageNumber number) const { return TrackerMessages(*this).mocapGroupNumber(number); }
QString AppLocalizations::mocapKeyframe() const { return TrackerMessages(*this).mocapKeyframe(); }
// The name of what was loaded, then the number of files in it. The number is passed as a number,
// so the word for files can follow it.
QString AppLocalizations::mocapLoadedNameFiles(const QString& name, MessageNumber count) const { return TrackerMessages(*this).mocapLoadedNameFiles(name, count); }
// For single recordings, where mocapGroupNumber is for groups. The two count separately if the
// caller keeps two counters.
QString AppLocalizations::mocapNumber(MessageNumber number) const { return TrackerMessages(*this).mocapNumber(number); }
QString AppLocalizations::motionSmoothing() const { return TrackerMessages(*this).motionSmoothing(); }
// One of three states of a phone that take its name, with nameNoResponse and nameReconnecting.
// Each state is a method, so the caller maps its state to a call.
QString AppLocalizations::nameConnecting(const QString& name) const { return TrackerMessages(*this).nameConnecting(name); }
// Text first and number second, so a swap doesn't compile. A size_t from a container can be passed
// as the count without a cast.
QString AppLocalizations::nameCountFrames(const QString& name, MessageNumber count) const { return TrackerMessages(*this).nameCountFrames(name, count); }
// Says that a named phone didn't answer. noResponseFromPhoneTryStreamAgain() further down is for
// when there is no name to give.
QString AppLocalizations::nameNoResponse(const QString& name) const { return TrackerMessages(*this).nameNoResponse(name); }
// Apart from nameConnecting, so that the first attempt and a later one can be told from each
// other. No number of attempts is passed.
QString AppLocalizations::nameReconnecting(const QString& name) const { return TrackerMessages(*this).nameReconnecting(name); }
QString AppLocalizations::noFrameToCapture() const { return TrackerMessages(*this).noFrameToCapture(); }
QString AppLocalizations::noKeyframesSavedYet() const { return TrackerMessages(*this).noKeyframesSavedYet(); }
QString AppLocalizations::noPhonesFoundScanWithTheApp() const { return TrackerMessages(*this).noPhonesFoundScanWithTheApp(); }
QString AppLocalizations::noResponseFromPhoneTryStreamAgain() const { return TrackerMessages(*this).noResponseFromPhoneTryStreamAgain(); }
QString AppLocalizations::noSnapshots() const { return TrackerMessages(*this).noSnapshots(); }
QString AppLocalizations::nothingCapturedYet() const { return TrackerMessages(*this).nothingCapturedYet(); }
QString AppLocalizations::phone() const { return TrackerMessages(*this).phone(); }
// A phone by number, for when it has no name. The number is passed on as it is, so
// phoneIndexConnectionLost has to be given the same one.
QString AppLocalizations::phoneIndex(MessageNumber index) const { return TrackerMessages(*this).phoneIndex(index); }
// Takes the index and builds the whole sentence, instead of having the caller join phoneIndex with
// a verb, which wouldn't suit the word order of each language.
QString AppLocalizations::phoneIndexConnectionLost(MessageNumber index) const { return TrackerMessages(*this).phoneIndexConnectionLost(index); }
QString AppLocalizations::playback() const { return TrackerMessages(*this).playback(); }
QString AppLocalizations::rate() const { return TrackerMessages(*this).rate(); }
QString AppLocalizations::record() const { return TrackerMessages(*this).record(); }
QString AppLocalizations::recordingSnapshot() const { return TrackerMessages(*this).recordingSnapshot(); }
QString AppLocalizations::renameClipTitle() const { return TrackerMessages(*this).renameClipTitle(); }
QString AppLocalizations::renameSnapshot() const { return TrackerMessages(*this).renameSnapshot(); }
QString AppLocalizations::saveAsGroup() const { return TrackerMessages(*this).saveAsGroup(); }
QString AppLocalizations::saveEveryInstanceOfTheChosenExpression() const { return TrackerMessages(*this).saveEveryInstanceOfTheChosenExpression(); }
QString AppLocalizations::saveKeyframe() const { return TrackerMessages(*this).saveKeyframe(); }
QString AppLocalizations::saveTheCurrentFrameAsAMocap() const { return TrackerMessages(*this).saveTheCurrentFrameAsAMocap(); }
QString AppLocalizations::scan() const { return TrackerMessages(*this).scan(); }
QString AppLocalizations::scanningTheNetwork() const { return TrackerMessages(*this).scanningTheNetwork(); }
QString AppLocalizations::searchSnapshots() const { return TrackerMessages(*this).searchSnapshots(); }
QString AppLocalizations::snapshot() const { return TrackerMessages(*this).snapshot(); }
QString AppLocalizations::snapshotName() const { return TrackerMessages(*this).snapshotName(); }
// snapshotName() above takes nothing and is another text; the ending of this name keeps the two
// apart for the reader, beside the argument that does so for the compiler.
QString AppLocalizations::snapshotNameText(const QString& name) const { return TrackerMessages(*this).snapshotNameText(name); }
// To be shown once the saving has succeeded. This method doesn't save anything and can't know
// whether it worked.
QString AppLocalizations::snapshotNameSaved(const QString& name) const { return TrackerMessages(*this).snapshotNameSaved(name); }
QString AppLocalizations::snapshots() const { return TrackerMessages(*this).snapshots(); }
QString AppLocalizations::stopRecording() const { return TrackerMessages(*this).stopRecording(); }
QString AppLocalizations::stopStream() const { return TrackerMessages(*this).stopStream(); }
QString AppLocalizations::stream() const { return TrackerMessages(*this).stream(); }
QString AppLocalizations::streamed() const { return TrackerMessages(*this).streamed(); }
QString AppLocalizations::takeSnapshot() const { return TrackerMessages(*this).takeSnapshot(); }
QString AppLocalizations::taken() const { return TrackerMessages(*this).taken(); }
QString AppLocalizations::theProjectsLibraryAsACloudMocap() const { return TrackerMessages(*this).theProjectsLibraryAsACloudMocap(); }
// Inserts the reason as given. Reasons such as those of the fit in the pose topic are texts
// already and can be passed straight in.
QString AppLocalizations::trackerSampleRejectedReason(const QString& reason) const { return TrackerMessages(*this).trackerSampleRejectedReason(reason); }
QString AppLocalizations::unsavedRecording() const { return TrackerMessages(*this).unsavedRecording(); }
// CollabMessages follows, about sessions, invitations and the ways to connect.
QString AppLocalizations::coHost() const { return CollabMessages(*this).coHost(); }
// Names the host. The sentence with the name is kept whole in its entry, because the possessive is
// formed differently from language to language.
QString AppLocalizations::coHostingOnNameSStage(const QString& name) const { return CollabMessages(*this).coHostingOnNameSStage(name); }
QString AppLocalizations::collab() const { return CollabMessages(*this).collab(); }
// There is no argument for the route, though direct and relayed connections have words of their
// own nearby.
QString AppLocalizations::connectingToName(const QString& name) const { return CollabMessages(*this).connectingToName(name); }
// The port is a number and comes without separators, so 47810 doesn't turn into "47,810". The
// error is text from the system and is inserted as it comes.
QString AppLocalizations::couldNotBindPort(MessageNumber port, const QString& error) const { return CollabMessages(*this).couldNotBindPort(port, error); }
QString AppLocalizations::direct() const { return CollabMessages(*this).direct(); }
// direct() is used on its own, this one within a sentence, going by the names. It is a separate
// entry and isn't derived by lowering letters.
QString AppLocalizations::directLower() const { return CollabMessages(*this).directLower(); }
QString AppLocalizations::endTheSession() const { return CollabMessages(*this).endTheSession(); }
QString AppLocalizations::guestOnly() const { return CollabMessages(*this).guestOnly(); }
// Takes a handle, where nameInvitesYouToTheirStage takes a name. Both are QStrings, so the
// compiler can't tell whether it got the right one. No "@" is added here.
QString AppLocalizations::handleInvitesYouToTheirStageOpen(const QString& handle) const { return CollabMessages(*this).handleInvitesYouToTheirStageOpen(handle); }
QString AppLocalizations::hostEndedTheSession() const { return CollabMessages(*this).hostEndedTheSession(); }
QString AppLocalizations::invite() const { return CollabMessages(*this).invite(); }
QString AppLocalizations::inviteAConnectionFromTheConnectionsSection() const { return CollabMessages(*this).inviteAConnectionFromTheConnectionsSection(); }
QString AppLocalizations::invited() const { return CollabMessages(*this).invited(); }
// The invitations arrive as one text. The caller joins them and chooses the separator, since a
// list isn't accepted.
QString AppLocalizations::invitesInvites(const QString& invites) const { return CollabMessages(*this).invitesInvites(invites); }
// For an attempt that failed with a reason. A connection that was lost later has
// lostConnectionToHost(), which takes no reason.
QString AppLocalizations::joinFailedError(const QString& error) const { return CollabMessages(*this).joinFailedError(error); }
QString AppLocalizations::lendThemYourStageTheyReceiveEvery() const { return CollabMessages(*this).lendThemYourStageTheyReceiveEvery(); }
QString AppLocalizations::lendWhatIsOnYourSceneNow() const { return CollabMessages(*this).lendWhatIsOnYourSceneNow(); }
QString AppLocalizations::link() const { return CollabMessages(*this).link(); }
QString AppLocalizations::linkOffItOpensWithTheFirst() const { return CollabMessages(*this).linkOffItOpensWithTheFirst(); }
// Without the relay; the method below is for when it is in use too. The state of the relay isn't
// an argument, so the caller has to test it.
QString AppLocalizations::listeningOnPortPort(MessageNumber port) const { return CollabMessages(*this).listeningOnPortPort(port); }
// Repeats the port in a longer sentence. Both texts should be given the port that was really
// bound, which can differ from the one asked for when that was 0.
QString AppLocalizations::listeningOnPortPortAndTheRelay(MessageNumber port) const { return CollabMessages(*this).listeningOnPortPortAndTheRelay(port); }
QString AppLocalizations::lostConnectionToHost() const { return CollabMessages(*this).lostConnectionToHost(); }
// The name belongs to the guest here, while in coHostingOnNameSStage it belongs to the host. The
// two are the views of one session from its two ends.
QString AppLocalizations::nameCoHostsYourStage(const QString& name) const { return CollabMessages(*this).nameCoHostsYourStage(name); }
// Combines a name with the kind of connection. nameRelay is its counterpart, and the caller
// chooses by the route in use.
QString AppLocalizations::nameDirect(const QString& name) const { return CollabMessages(*this).nameDirect(name); }
// For a guest who was asked and hasn't come yet. invited() is the bare word without the name.
QString AppLocalizations::nameInvitedWaiting(const QString& name) const { return CollabMessages(*this).nameInvitedWaiting(name); }
// The version with a name of handleInvitesYouToTheirStageOpen. If the name is empty this doesn't
// fall back to the handle.
QString AppLocalizations::nameInvitesYouToTheirStage(const QString& name) const { return CollabMessages(*this).nameInvitesYouToTheirStage(name); }
// Seen from the host's side; onNameSStage is what the guest sees. Both take one name, so passing
// the wrong person's compiles.
QString AppLocalizations::nameIsOnYourStage(const QString& name) const { return CollabMessages(*this).nameIsOnYourStage(name); }
// Has to be kept in line with nameDirect, as a list shows the two side by side when guests connect
// in different ways.
QString AppLocalizations::nameRelay(const QString& name) const { return CollabMessages(*this).nameRelay(name); }
// The peer is whatever text identifies the other side, for example its address when it has no
// name. It isn't shortened.
QString AppLocalizations::noResponseFromPeer(const QString& peer) const { return CollabMessages(*this).noResponseFromPeer(peer); }
// Needs the name of the stage's owner, not that of the guest who reads it.
QString AppLocalizations::onNameSStage(const QString& name) const { return CollabMessages(*this).onNameSStage(name); }
QString AppLocalizations::openLink() const { return CollabMessages(*this).openLink(); }
QString AppLocalizations::placing() const { return CollabMessages(*this).placing(); }
QString AppLocalizations::relay() const { return CollabMessages(*this).relay(); }
QString AppLocalizations::relaySeating() const { return CollabMessages(*this).relaySeating(); }
// The relay couldn't be reached at all. If it was reached and said no, theRelayRefusedReason is
// the text, so the caller has to keep these two failures apart.
QString AppLocalizations::relayUnreachableError(const QString& error) const { return CollabMessages(*this).relayUnreachableError(error); }
QString AppLocalizations::sameNetwork() const { return CollabMessages(*this).sameNetwork(); }
QString AppLocalizations::session() const { return CollabMessages(*this).session(); }
QString AppLocalizations::signInToInviteConnections() const { return CollabMessages(*this).signInToInviteConnections(); }
// Name, route and frames sent so far. The first two are both texts; the route is a word such as
// the one of directLower() and should come from this same object.
QString AppLocalizations::streamingToNameRouteFramesFrames(const QString& name, const QString& route, MessageNumber frames) const { return CollabMessages(*this).streamingToNameRouteFramesFrames(name, route, frames); }
QString AppLocalizations::takeTheStageBackTheyKeepOnly() const { return CollabMessages(*this).takeTheStageBackTheyKeepOnly(); }
// The reason is the relay's own text and is inserted untranslated, as is the error in
// relayUnreachableError.
QString AppLocalizations::theRelayRefusedReason(const QString& reason) const { return CollabMessages(*this).theRelayRefusedReason(reason); }
QString AppLocalizations::turnTheLinkOnFirst() const { return CollabMessages(*this).turnTheLinkOnFirst(); }
QString AppLocalizations::waitingForGuests() const { return CollabMessages(*this).waitingForGuests(); }
// link() exists in this topic already, so the second text has to have a longer name.
QString AppLocalizations::linkLabel() const { return CollabMessages(*this).linkLabel(); }
// AccountMessages from here: signing in, syncing with the cloud, notifications and reports.
QString AppLocalizations::account() const { return AccountMessages(*this).account(); }
QString AppLocalizations::alreadyInTheCloud() const { return AccountMessages(*this).alreadyInTheCloud(); }
QString AppLocalizations::announcement() const { return AccountMessages(*this).announcement(); }
// Shows the address as text and doesn't open it. The code to be approved isn't an argument, so it
// has to be shown beside this text.
QString AppLocalizations::approveThisCodeInTheBrowserUrl(const QString& url) const { return AccountMessages(*this).approveThisCodeInTheBrowserUrl(url); }
QString AppLocalizations::attachAScreenshotOfTheWindow() const { return AccountMessages(*this).attachAScreenshotOfTheWindow(); }
QString AppLocalizations::autosaved() const { return AccountMessages(*this).autosaved(); }
QString AppLocalizations::bug() const { return AccountMessages(*this).bug(); }
QString AppLocalizations::cantReachQuilloCheckYourConnectionAnd() const { return AccountMessages(*this).cantReachQuilloCheckYourConnectionAnd(); }
QString AppLocalizations::checkingWhatTheServerHas() const { return AccountMessages(*this).checkingWhatTheServerHas(); }
QString AppLocalizations::cloudProjectGone() const { return AccountMessages(*this).cloudProjectGone(); }
QString AppLocalizations::cloudSync() const { return AccountMessages(*this).cloudSync(); }
// A failure of one save with its reason. lastSyncFailedError has the same argument but speaks of
// the last sync, so choose by what was tried.
QString AppLocalizations::couldntSaveToTheCloudError(const QString& error) const { return AccountMessages(*this).couldntSaveToTheCloudError(error); }
QString AppLocalizations::deleteAccount() const { return AccountMessages(*this).deleteAccount(); }
// A version is a whole number, not a text like "1.2", which wouldn't compile here. Asking and
// deleting are the caller's steps; this gives just the question's words.
QString AppLocalizations::deleteVersionVersionFromTheCloud(MessageNumber version) const { return AccountMessages(*this).deleteVersionVersionFromTheCloud(version); }
QString AppLocalizations::dontSend() const { return AccountMessages(*this).dontSend(); }
QString AppLocalizations::downloadLoad() const { return AccountMessages(*this).downloadLoad(); }
// The address goes in as it is and isn't shortened or hidden. `email` hides
// AppLocalizations::email() from the hub topic within the body.
QString AppLocalizations::emailUnverified(const QString& email) const { return AccountMessages(*this).emailUnverified(email); }
QString AppLocalizations::feedbackCouldNotBeSent() const { return AccountMessages(*this).feedbackCouldNotBeSent(); }
// How many parts there are to fetch. Progress within them isn't passed, so the text stays the same
// until the count changes.
QString AppLocalizations::fetchingCountParts(MessageNumber count) const { return AccountMessages(*this).fetchingCountParts(count); }
// Uses the version's number, as the other texts about versions do, so one version looks the same
// in each of them.
QString AppLocalizations::fetchingVersionVersion(MessageNumber version) const { return AccountMessages(*this).fetchingVersionVersion(version); }
QString AppLocalizations::handle() const { return AccountMessages(*this).handle(); }
QString AppLocalizations::hashing() const { return AccountMessages(*this).hashing(); }
QString AppLocalizations::idea() const { return AccountMessages(*this).idea(); }
QString AppLocalizations::inTheCloud() const { return AccountMessages(*this).inTheCloud(); }
QString AppLocalizations::includesACrashDumpWhichMayContain() const { return AccountMessages(*this).includesACrashDumpWhichMayContain(); }
QString AppLocalizations::includesTheErrorAppVersionSystemDetails() const { return AccountMessages(*this).includesTheErrorAppVersionSystemDetails(); }
// The time is text and may be a phrase such as the one daysDAgo returns; the version is a number.
// Take both from one AppLocalizations, so that the phrase fits the sentence.
QString AppLocalizations::lastPushedWhenAsVersionVersion(const QString& when, MessageNumber version) const { return AccountMessages(*this).lastPushedWhenAsVersionVersion(when, version); }
QString AppLocalizations::lastSyncFailed() const { return AccountMessages(*this).lastSyncFailed(); }
// The form with a reason of lastSyncFailed() above. With no reason at hand use that one, since an
// empty error would still be inserted.
QString AppLocalizations::lastSyncFailedError(const QString& error) const { return AccountMessages(*this).lastSyncFailedError(error); }
// Loading goes into a new tab, as the text says, so the caller mustn't reuse it for a place where
// the open project is replaced.
QString AppLocalizations::loadVersionVersionIntoANewTab(MessageNumber version) const { return AccountMessages(*this).loadVersionVersionIntoANewTab(version); }
QString AppLocalizations::logOut() const { return AccountMessages(*this).logOut(); }
// Name, version number, detail. The number stands between the two texts, yet these can still be
// swapped with each other without an error.
QString AppLocalizations::nameVersionVersionDetail(const QString& name, MessageNumber version, const QString& detail) const { return AccountMessages(*this).nameVersionVersionDetail(name, version, detail); }
QString AppLocalizations::noNotifications() const { return AccountMessages(*this).noNotifications(); }
QString AppLocalizations::noVersionsSentence() const { return AccountMessages(*this).noVersionsSentence(); }
QString AppLocalizations::noVersionsToLoad() const { return AccountMessages(*this).noVersionsToLoad(); }
QString AppLocalizations::notInTheCloud() const { return AccountMessages(*this).notInTheCloud(); }
// notInTheCloud() is the shorter entry. Sentences have their own so that the caller needn't add a
// full stop, which isn't the same sign in each language.
QString AppLocalizations::notInTheCloudSentence() const { return AccountMessages(*this).notInTheCloudSentence(); }
QString AppLocalizations::notSignedInSentence() const { return AccountMessages(*this).notSignedInSentence(); }
QString AppLocalizations::notSignedInLower() const { return AccountMessages(*this).notSignedInLower(); }
QString AppLocalizations::nothingToReport() const { return AccountMessages(*this).nothingToReport(); }
QString AppLocalizations::nothingToUploadTheLibraryIsEmpty() const { return AccountMessages(*this).nothingToUploadTheLibraryIsEmpty(); }
QString AppLocalizations::notifications() const { return AccountMessages(*this).notifications(); }
// The count is followed by a suffix of finished text. notifications() is the word without a number
// and is the choice when there is nothing to count.
QString AppLocalizations::notificationsSuffix(MessageNumber count, const QString& suffix) const { return AccountMessages(*this).notificationsSuffix(count, suffix); }
QString AppLocalizations::other() const { return AccountMessages(*this).other(); }
QString AppLocalizations::pushAutosaves() const { return AccountMessages(*this).pushAutosaves(); }
QString AppLocalizations::pushSaves() const { return AccountMessages(*this).pushSaves(); }
QString AppLocalizations::question() const { return AccountMessages(*this).question(); }
// Speaks of something that has happened, so show it after the upload has ended well. The name is
// that of the runtime, not of the account.
QString AppLocalizations::runtimeNameUploadedToYourAccount(const QString& name) const { return AccountMessages(*this).runtimeNameUploadedToYourAccount(name); }
QString AppLocalizations::saveCloudProjectAs() const { return AccountMessages(*this).saveCloudProjectAs(); }
QString AppLocalizations::saveTheProjectBeforeUploading() const { return AccountMessages(*this).saveTheProjectBeforeUploading(); }
QString AppLocalizations::saveToCloud() const { return AccountMessages(*this).saveToCloud(); }
// Takes the version that the save has made. It is known after the save and not before, so
// savingToTheCloud() below, which belongs to the time before, has no number.
QString AppLocalizations::savedToTheCloudAsVersionVersion(MessageNumber version) const { return AccountMessages(*this).savedToTheCloudAsVersionVersion(version); }
QString AppLocalizations::savingToTheCloud() const { return AccountMessages(*this).savingToTheCloud(); }
QString AppLocalizations::sendAnErrorReport() const { return AccountMessages(*this).sendAnErrorReport(); }
QString AppLocalizations::sendFeedback() const { return AccountMessages(*this).sendFeedback(); }
QString AppLocalizations::sendReport() const { return AccountMessages(*this).sendReport(); }
QString AppLocalizations::signIn() const { return AccountMessages(*this).signIn(); }
QString AppLocalizations::signInDots() const { return AccountMessages(*this).signInDots(); }
// A sign-in that was refused or timed out has a text without a reason, signInWasDenied() or
// theSignInCodeExpired(). This one is for the errors that come with words.
QString AppLocalizations::signInFailedError(const QString& error) const { return AccountMessages(*this).signInFailedError(error); }
QString AppLocalizations::signInToQuillo() const { return AccountMessages(*this).signInToQuillo(); }
QString AppLocalizations::signInToQuilloSentence() const { return AccountMessages(*this).signInToQuilloSentence(); }
QString AppLocalizations::signInToSendFeedback() const { return AccountMessages(*this).signInToSendFeedback(); }
QString AppLocalizations::signInToTheCloudFirstCloud() const { return AccountMessages(*this).signInToTheCloudFirstCloud(); }
QString AppLocalizations::signInWasDenied() const { return AccountMessages(*this).signInWasDenied(); }
QString AppLocalizations::signedIn() const { return AccountMessages(*this).signedIn(); }
// Needs the handle. Before it is known there is signedInHandleNotKnownYet() below, and an empty
// handle doesn't lead there by itself.
QString AppLocalizations::signedInAsHandle(const QString& handle) const { return AccountMessages(*this).signedInAsHandle(handle); }
QString AppLocalizations::signedInHandleNotKnownYet() const { return AccountMessages(*this).signedInHandleNotKnownYet(); }
QString AppLocalizations::somethingWentWrongSendAReport() const { return AccountMessages(*this).somethingWentWrongSendAReport(); }
QString AppLocalizations::subjectOptional() const { return AccountMessages(*this).subjectOptional(); }
QString AppLocalizations::synced() const { return AccountMessages(*this).synced(); }
// When, version, parts done, parts in all. The time is text and is safe from a swap with the rest,
// but the three numbers aren't: version 7 with 3 of 9 parts is (when, 7, 3, 9).
QString AppLocalizations::syncedWhenVersionVersionDoneTotalParts(const QString& when, MessageNumber version, MessageNumber done, MessageNumber total) const { return AccountMessages(*this).syncedWhenVersionVersionDoneTotalParts(when, version, done, total); }
QString AppLocalizations::syncing() const { return AccountMessages(*this).syncing(); }
QString AppLocalizations::thanksYourFeedbackWasSent() const { return AccountMessages(*this).thanksYourFeedbackWasSent(); }
QString AppLocalizations::theLinkedCloudProjectNoLongerExists() const { return AccountMessages(*this).theLinkedCloudProjectNoLongerExists(); }
QString AppLocalizations::theReportWillBeSentAfterYou() const { return AccountMessages(*this).theReportWillBeSentAfterYou(); }
QString AppLocalizations::theSignInCodeExpired() const { return AccountMessages(*this).theSignInCodeExpired(); }
// uploadedNameToTheCloud and runtimeNameUploadedToYourAccount take the same argument. The second
// is for runtimes, so don't let one stand for both.
QString AppLocalizations::uploadedNameToTheCloud(const QString& name) const { return AccountMessages(*this).uploadedNameToTheCloud(name); }
// The state before the first part is through. It takes the total alone, and uploadingDoneOfTotal
// isn't redirected here for 0, so the caller makes that choice.
QString AppLocalizations::uploadingNoneOfTotal(MessageNumber total) const { return AccountMessages(*this).uploadingNoneOfTotal(total); }
// Done first, total second, as in renderingCurrentTotal. Calling it with (total, done) compiles
// and would show more done than there is.
QString AppLocalizations::uploadingDoneOfTotal(MessageNumber done, MessageNumber total) const { return AccountMessages(*this).uploadingDoneOfTotal(done, total); }
QString AppLocalizations::versionHistory() const { return AccountMessages(*this).versionHistory(); }
QString AppLocalizations::webApp() const { return AccountMessages(*this).webApp(); }
QString AppLocalizations::whatHappenedOrWhatWouldYouLike() const { return AccountMessages(*this).whatHappenedOrWhatWouldYouLike(); }
QString AppLocalizations::whatWereYouDoingOptional() const { return AccountMessages(*this).whatWereYouDoingOptional(); }
// Close to signedInAsHandle, with the same argument, but another entry. The handle is inserted
// without an "@" being added here.
QString AppLocalizations::youAreHandle(const QString& handle) const { return AccountMessages(*this).youAreHandle(handle); }
// The last but one block, HubMessages: files in the cloud, people, groups, messages and polls.
// `kind` is a word put into the sentence and hides kind() of the common topic.
QString AppLocalizations::aKindDeliveryCannotBeForwarded(const QString& kind) const { return HubMessages(*this).aKindDeliveryCannotBeForwarded(kind); }
QString AppLocalizations::acceptRuntimeFrom() const { return HubMessages(*this).acceptRuntimeFrom(); }
QString AppLocalizations::acceptSelected() const { return HubMessages(*this).acceptSelected(); }
QString AppLocalizations::access() const { return HubMessages(*this).access(); }
QString AppLocalizations::accessDots() const { return HubMessages(*this).accessDots(); }
QString AppLocalizations::addClipsToTheProjectLibrary() const { return HubMessages(*this).addClipsToTheProjectLibrary(); }
QString AppLocalizations::addFile() const { return HubMessages(*this).addFile(); }
QString AppLocalizations::admin() const { return HubMessages(*this).admin(); }
QString AppLocalizations::answer() const { return HubMessages(*this).answer(); }
QString AppLocalizations::answerSaved() const { return HubMessages(*this).answerSaved(); }
QString AppLocalizations::answered() const { return HubMessages(*this).answered(); }
QString AppLocalizations::anyone() const { return HubMessages(*this).anyone(); }
QString AppLocalizations::askToConnect() const { return HubMessages(*this).askToConnect(); }
QString AppLocalizations::bio() const { return HubMessages(*this).bio(); }
QString AppLocalizations::businessName() const { return HubMessages(*this).businessName(); }
QString AppLocalizations::by() const { return HubMessages(*this).by(); }
QString AppLocalizations::changeAnswer() const { return HubMessages(*this).changeAnswer(); }
QString AppLocalizations::chooseAMessageOnTheLeft() const { return HubMessages(*this).chooseAMessageOnTheLeft(); }
// The upper limit and not the number chosen so far. The limit itself is enforced where the choice
// is made.
QString AppLocalizations::chooseUpToCount(MessageNumber count) const { return HubMessages(*this).chooseUpToCount(count); }
QString AppLocalizations::closeBusiness() const { return HubMessages(*this).closeBusiness(); }
// Days, hours and minutes until closing are three methods. The caller picks the unit: 30 hours can
// be passed here as 1 or below as 30, and the rounding is the caller's.
QString AppLocalizations::closesInCountDays(MessageNumber count) const { return HubMessages(*this).closesInCountDays(count); }
// For less than a day, if the caller divides it that way. No minutes can be given with the hours,
// so 90 minutes is either 1 or 2 here, or 90 below.
QString AppLocalizations::closesInCountHours(MessageNumber count) const { return HubMessages(*this).closesInCountHours(count); }
// The smallest of the three units. When the time is over thisPollHasClosed() applies; a 0 or a
// negative number isn't turned into it.
QString AppLocalizations::closesInCountMinutes(MessageNumber count) const { return HubMessages(*this).closesInCountMinutes(count); }
QString AppLocalizations::cloud() const { return HubMessages(*this).cloud(); }
QString AppLocalizations::connect() const { return HubMessages(*this).connect(); }
QString AppLocalizations::connectCode() const { return HubMessages(*this).connectCode(); }
QString AppLocalizations::connectWithThem() const { return HubMessages(*this).connectWithThem(); }
QString AppLocalizations::connected() const { return HubMessages(*this).connected(); }
QString AppLocalizations::connections() const { return HubMessages(*this).connections(); }
QString AppLocalizations::copyLink() const { return HubMessages(*this).copyLink(); }
QString AppLocalizations::couldNotChangeTheLink() const { return HubMessages(*this).couldNotChangeTheLink(); }
QString AppLocalizations::couldNotRefreshTheLink() const { return HubMessages(*this).couldNotRefreshTheLink(); }
QString AppLocalizations::couldNotWithdrawAccess() const { return HubMessages(*this).couldNotWithdrawAccess(); }
// A number of versions, not the number of a version. To name one version there are texts such as
// fetchingVersionVersion.
QString AppLocalizations::countVersions(MessageNumber count) const { return HubMessages(*this).countVersions(count); }
// Names what the link leads to. It is the warning before the old link is replaced, so the caller
// has to show it first and make the new link afterwards.
QString AppLocalizations::createANewLinkForNameThe(const QString& name) const { return HubMessages(*this).createANewLinkForNameThe(name); }
QString AppLocalizations::createShareLink() const { return HubMessages(*this).createShareLink(); }
QString AppLocalizations::declineSelected() const { return HubMessages(*this).declineSelected(); }
QString AppLocalizations::deleteAccountDots() const { return HubMessages(*this).deleteAccountDots(); }
// For several items by count. A single one is better served by the methods below that take its
// name, since a count of 1 doesn't lead to them.
QString AppLocalizations::deleteCountItemsFromTheCloud(MessageNumber count) const { return HubMessages(*this).deleteCountItemsFromTheCloud(count); }
QString AppLocalizations::deleteFromCloud() const { return HubMessages(*this).deleteFromCloud(); }
QString AppLocalizations::deleteFromTheCloud() const { return HubMessages(*this).deleteFromTheCloud(); }
QString AppLocalizations::deleteGroup() const { return HubMessages(*this).deleteGroup(); }
// Four texts ask about deleting something by name, and each says something else about the files
// and local copies. They have nearly the same signature, so read the entry before choosing one.
QString AppLocalizations::deleteNameAndAllItsFilesFrom(const QString& name) const { return HubMessages(*this).deleteNameAndAllItsFilesFrom(name); }
// The contents are text made beforehand, as in nameAndItsContents. Name first, contents second,
// with no help from the compiler if they are swapped.
QString AppLocalizations::deleteNameAndItsContentsFromThe(const QString& name, const QString& contents) const { return HubMessages(*this).deleteNameAndItsContentsFromThe(name, contents); }
// Speaks of local copies, where the next one is about a single local thing. The two names differ
// in their last word only.
QString AppLocalizations::deleteNameFromTheCloudLocalCopies(const QString& name) const { return HubMessages(*this).deleteNameFromTheCloudLocalCopies(name); }
// Takes the same argument as the method above and is as easily confused with it. Choose by what
// stays on the user's disk.
QString AppLocalizations::deleteNameFromTheCloudTheLocal(const QString& name) const { return HubMessages(*this).deleteNameFromTheCloudTheLocal(name); }
QString AppLocalizations::deleteYourAccount() const { return HubMessages(*this).deleteYourAccount(); }
QString AppLocalizations::delivered() const { return HubMessages(*this).delivered(); }
QString AppLocalizations::downloadSelected() const { return HubMessages(*this).downloadSelected(); }
QString AppLocalizations::downloads() const { return HubMessages(*this).downloads(); }
QString AppLocalizations::editDetails() const { return HubMessages(*this).editDetails(); }
QString AppLocalizations::email() const { return HubMessages(*this).email(); }
QString AppLocalizations::enterAHandleConnectCodeOrName() const { return HubMessages(*this).enterAHandleConnectCodeOrName(); }
QString AppLocalizations::exportTheRuntimeToYourAccount() const { return HubMessages(*this).exportTheRuntimeToYourAccount(); }
QString AppLocalizations::exportsTheOpenProjectAndSendsIt() const { return HubMessages(*this).exportsTheOpenProjectAndSendsIt(); }
QString AppLocalizations::exportsTheOpenProjectToYourAccount() const { return HubMessages(*this).exportsTheOpenProjectToYourAccount(); }
QString AppLocalizations::files() const { return HubMessages(*this).files(); }
QString AppLocalizations::findPeople() const { return HubMessages(*this).findPeople(); }
QString AppLocalizations::from() const { return HubMessages(*this).from(); }
// The handle of the sender. toHandle is the one for the receiver, and both accept any text, so the
// direction has to be right at the call.
QString AppLocalizations::fromHandle(const QString& handle) const { return HubMessages(*this).fromHandle(handle); }
QString AppLocalizations::giveAConnectionAccess() const { return HubMessages(*this).giveAConnectionAccess(); }
QString AppLocalizations::giveTheRuntimeATitle() const { return HubMessages(*this).giveTheRuntimeATitle(); }
QString AppLocalizations::grantedMembers() const { return HubMessages(*this).grantedMembers(); }
// The permission is a word such as read() or readAndWrite() returns, taken from this object.
// Passing an internal name instead compiles and would be shown untranslated.
QString AppLocalizations::grantedPermission(const QString& permission) const { return HubMessages(*this).grantedPermission(permission); }
QString AppLocalizations::grantsOverrideTheDefaultAdminsCanAccess() const { return HubMessages(*this).grantsOverrideTheDefaultAdminsCanAccess(); }
// For the permission of a group, while grantedPermission is for one that was given singly. Both
// insert the same kind of word.
QString AppLocalizations::groupPermissionPermission(const QString& permission) const { return HubMessages(*this).groupPermissionPermission(permission); }
QString AppLocalizations::groups() const { return HubMessages(*this).groups(); }
QString AppLocalizations::handOver() const { return HubMessages(*this).handOver(); }
QString AppLocalizations::handTheOwnerRoleTo() const { return HubMessages(*this).handTheOwnerRoleTo(); }
// Sets a handle for display through HubMessages. handle() in the account topic is the word itself
// and takes nothing.
QString AppLocalizations::handleText(const QString& handle) const { return HubMessages(*this).handleText(handle); }
// An entry beside enterAHandleConnectCodeOrName(), which is the same list after a verb. Change
// what can be searched for in both.
QString AppLocalizations::handleConnectCodeOrName() const { return HubMessages(*this).handleConnectCodeOrName(); }
QString AppLocalizations::inviteByHandle() const { return HubMessages(*this).inviteByHandle(); }
QString AppLocalizations::invitedWaiting() const { return HubMessages(*this).invitedWaiting(); }
QString AppLocalizations::invites() const { return HubMessages(*this).invites(); }
QString AppLocalizations::joined() const { return HubMessages(*this).joined(); }
QString AppLocalizations::leave() const { return HubMessages(*this).leave(); }
QString AppLocalizations::library() const { return HubMessages(*this).library(); }
QString AppLocalizations::linkSharing() const { return HubMessages(*this).linkSharing(); }
QString AppLocalizations::listedInTheDirectory() const { return HubMessages(*this).listedInTheDirectory(); }
QString AppLocalizations::makeAdmin() const { return HubMessages(*this).makeAdmin(); }
QString AppLocalizations::makeAnotherMemberAnAdminFirst() const { return HubMessages(*this).makeAnotherMemberAnAdminFirst(); }
QString AppLocalizations::makeMember() const { return HubMessages(*this).makeMember(); }
QString AppLocalizations::member() const { return HubMessages(*this).member(); }
QString AppLocalizations::members() const { return HubMessages(*this).members(); }
QString AppLocalizations::membersWithoutAGrant() const { return HubMessages(*this).membersWithoutAGrant(); }
QString AppLocalizations::messages() const { return HubMessages(*this).messages(); }
QString AppLocalizations::missingGroup() const { return HubMessages(*this).missingGroup(); }
QString AppLocalizations::myRuntimes() const { return HubMessages(*this).myRuntimes(); }
// The name is text and the count a number, so the order is checked. The count is of grants, as the
// name has it, and 0 is passed on like the rest.
QString AppLocalizations::nameCountGranted(const QString& name, MessageNumber count) const { return HubMessages(*this).nameCountGranted(name, count); }
// Says what the removal does to the storage, so it belongs before the step and not after it.
QString AppLocalizations::nameLeavesMyRuntimesAndYourStorage(const QString& name) const { return HubMessages(*this).nameLeavesMyRuntimesAndYourStorage(name); }
// Marks a name as the user's own. Comparing the handle with that of the account is done by the
// caller.
QString AppLocalizations::nameYou(const QString& name) const { return HubMessages(*this).nameYou(name); }
QString AppLocalizations::newBusiness() const { return HubMessages(*this).newBusiness(); }
QString AppLocalizations::newConnectCode() const { return HubMessages(*this).newConnectCode(); }
QString AppLocalizations::newGroup() const { return HubMessages(*this).newGroup(); }
QString AppLocalizations::newGroupDots() const { return HubMessages(*this).newGroupDots(); }
QString AppLocalizations::newMessage() const { return HubMessages(*this).newMessage(); }
QString AppLocalizations::noBusinessAccountYet() const { return HubMessages(*this).noBusinessAccountYet(); }
QString AppLocalizations::noConnections() const { return HubMessages(*this).noConnections(); }
QString AppLocalizations::noConnectionsYet() const { return HubMessages(*this).noConnectionsYet(); }
QString AppLocalizations::noFiles() const { return HubMessages(*this).noFiles(); }
QString AppLocalizations::noGroups() const { return HubMessages(*this).noGroups(); }
QString AppLocalizations::noMembers() const { return HubMessages(*this).noMembers(); }
QString AppLocalizations::noMessages() const { return HubMessages(*this).noMessages(); }
QString AppLocalizations::noMocap() const { return HubMessages(*this).noMocap(); }
QString AppLocalizations::noMocapInTheOpenProject() const { return HubMessages(*this).noMocapInTheOpenProject(); }
QString AppLocalizations::noPendingRequests() const { return HubMessages(*this).noPendingRequests(); }
QString AppLocalizations::noProjects() const { return HubMessages(*this).noProjects(); }
QString AppLocalizations::noReceivedRuntimes() const { return HubMessages(*this).noReceivedRuntimes(); }
QString AppLocalizations::noRuntimes() const { return HubMessages(*this).noRuntimes(); }
QString AppLocalizations::noSentRequests() const { return HubMessages(*this).noSentRequests(); }
QString AppLocalizations::noSentRuntimes() const { return HubMessages(*this).noSentRuntimes(); }
QString AppLocalizations::noSubject() const { return HubMessages(*this).noSubject(); }
QString AppLocalizations::noVersionsLower() const { return HubMessages(*this).noVersionsLower(); }
QString AppLocalizations::nobody() const { return HubMessages(*this).nobody(); }
QString AppLocalizations::nobodyYet() const { return HubMessages(*this).nobodyYet(); }
QString AppLocalizations::openAMocapLink() const { return HubMessages(*this).openAMocapLink(); }
QString AppLocalizations::openAProjectToSendItsRuntime() const { return HubMessages(*this).openAProjectToSendItsRuntime(); }
QString AppLocalizations::openedFromALink() const { return HubMessages(*this).openedFromALink(); }
QString AppLocalizations::owner() const { return HubMessages(*this).owner(); }
// Takes the handle so that the user sees which account is meant. typeYourHandleToConfirm() takes
// none, and the comparison with what was typed isn't made here.
QString AppLocalizations::permanentlyCloseHandleAllCloudDataIs(const QString& handle) const { return HubMessages(*this).permanentlyCloseHandleAllCloudDataIs(handle); }
QString AppLocalizations::permanentlyCloseTheAccount() const { return HubMessages(*this).permanentlyCloseTheAccount(); }
QString AppLocalizations::permission() const { return HubMessages(*this).permission(); }
QString AppLocalizations::permissionDots() const { return HubMessages(*this).permissionDots(); }
QString AppLocalizations::person() const { return HubMessages(*this).person(); }
QString AppLocalizations::privacyPolicy() const { return HubMessages(*this).privacyPolicy(); }
QString AppLocalizations::projectLibraryAsAMocapSet() const { return HubMessages(*this).projectLibraryAsAMocapSet(); }
QString AppLocalizations::projects() const { return HubMessages(*this).projects(); }
QString AppLocalizations::projectsMocapAndRuntimesYouUploadStay() const { return HubMessages(*this).projectsMocapAndRuntimesYouUploadStay(); }
QString AppLocalizations::quilloCloud() const { return HubMessages(*this).quilloCloud(); }
QString AppLocalizations::quilloSupport() const { return HubMessages(*this).quilloSupport(); }
// The message is inserted in full. It isn't cut to the length of a notification, so shorten it
// before the call if the place is narrow.
QString AppLocalizations::quilloSupportMessage(const QString& message) const { return HubMessages(*this).quilloSupportMessage(message); }
QString AppLocalizations::quilloSupportReplied() const { return HubMessages(*this).quilloSupportReplied(); }
// The title of the poll goes in unchanged; it comes from outside the tables and so isn't in this
// object's language unless it was written in it.
QString AppLocalizations::quilloWouldLikeYourOpinionTitle(const QString& title) const { return HubMessages(*this).quilloWouldLikeYourOpinionTitle(title); }
QString AppLocalizations::read() const { return HubMessages(*this).read(); }
QString AppLocalizations::readAndWrite() const { return HubMessages(*this).readAndWrite(); }
QString AppLocalizations::readReadAndWriteOrAdmin() const { return HubMessages(*this).readReadAndWriteOrAdmin(); }
QString AppLocalizations::receivedRuntimes() const { return HubMessages(*this).receivedRuntimes(); }
QString AppLocalizations::refreshLink() const { return HubMessages(*this).refreshLink(); }
QString AppLocalizations::refreshTheLink() const { return HubMessages(*this).refreshTheLink(); }
QString AppLocalizations::removeFromMyRuntimes() const { return HubMessages(*this).removeFromMyRuntimes(); }
QString AppLocalizations::removeItFromMyRuntimesAndYour() const { return HubMessages(*this).removeItFromMyRuntimesAndYour(); }
// The item first, then the owner from whose shelf it goes. Both are texts, and a swap would ask
// about removing the person from the item.
QString AppLocalizations::removeItemFromTheShelfOfOwner(const QString& item, const QString& owner) const { return HubMessages(*this).removeItemFromTheShelfOfOwner(item, owner); }
QString AppLocalizations::removeSelected() const { return HubMessages(*this).removeSelected(); }
QString AppLocalizations::renameGroup() const { return HubMessages(*this).renameGroup(); }
QString AppLocalizations::requested() const { return HubMessages(*this).requested(); }
QString AppLocalizations::requests() const { return HubMessages(*this).requests(); }
QString AppLocalizations::resetLink() const { return HubMessages(*this).resetLink(); }
QString AppLocalizations::role() const { return HubMessages(*this).role(); }
QString AppLocalizations::runtime() const { return HubMessages(*this).runtime(); }
QString AppLocalizations::runtimeLower() const { return HubMessages(*this).runtimeLower(); }
// What was sent, then to whom. The handle goes second, as the receiver does in the sentence in
// English; other languages may place it elsewhere, but the arguments keep this order.
QString AppLocalizations::runtimeNameSentToHandle(const QString& name, const QString& handle) const { return HubMessages(*this).runtimeNameSentToHandle(name, handle); }
QString AppLocalizations::runtimesYouReceive() const { return HubMessages(*this).runtimesYouReceive(); }
QString AppLocalizations::searchConnections() const { return HubMessages(*this).searchConnections(); }
QString AppLocalizations::searchGroups() const { return HubMessages(*this).searchGroups(); }
QString AppLocalizations::searchPeople() const { return HubMessages(*this).searchPeople(); }
QString AppLocalizations::searchProjectsMocapAndRuntimes() const { return HubMessages(*this).searchProjectsMocapAndRuntimes(); }
QString AppLocalizations::searchYourConnections() const { return HubMessages(*this).searchYourConnections(); }
QString AppLocalizations::selectAProjectOrMocapSet() const { return HubMessages(*this).selectAProjectOrMocapSet(); }
QString AppLocalizations::sendRuntime() const { return HubMessages(*this).sendRuntime(); }
QString AppLocalizations::sendRuntimeTo() const { return HubMessages(*this).sendRuntimeTo(); }
// sendRuntimeTo() has no handle and suits a heading or a label. This one names the person and so
// needs the choice to have been made.
QString AppLocalizations::sendRuntimeToHandle(const QString& handle) const { return HubMessages(*this).sendRuntimeToHandle(handle); }
QString AppLocalizations::sendTheOpenProject() const { return HubMessages(*this).sendTheOpenProject(); }
QString AppLocalizations::sendTheOpenProjectToAConnection() const { return HubMessages(*this).sendTheOpenProjectToAConnection(); }
QString AppLocalizations::sendThisRuntimeToAConnection() const { return HubMessages(*this).sendThisRuntimeToAConnection(); }
QString AppLocalizations::sendingFailed() const { return HubMessages(*this).sendingFailed(); }
QString AppLocalizations::sent() const { return HubMessages(*this).sent(); }
QString AppLocalizations::sentRequests() const { return HubMessages(*this).sentRequests(); }
QString AppLocalizations::sentRuntimes() const { return HubMessages(*this).sentRuntimes(); }
// The name of what is shared, not of the person it is shared with.
QString AppLocalizations::shareName(const QString& name) const { return HubMessages(*this).shareName(name); }
QString AppLocalizations::shareWith() const { return HubMessages(*this).shareWith(); }
// Separate from shareWith(), like the other pairs whose names end in Dots.
QString AppLocalizations::shareWithDots() const { return HubMessages(*this).shareWithDots(); }
// Counts people. With 0 there is nobodyYet() as a text of its own, which the caller has to pick.
QString AppLocalizations::sharedWithCount(MessageNumber count) const { return HubMessages(*this).sharedWithCount(count); }
QString AppLocalizations::sharing() const { return HubMessages(*this).sharing(); }
QString AppLocalizations::sharingFailed() const { return HubMessages(*this).sharingFailed(); }
QString AppLocalizations::signInToSeeYourConnections() const { return HubMessages(*this).signInToSeeYourConnections(); }
QString AppLocalizations::signInToViewMessages() const { return HubMessages(*this).signInToViewMessages(); }
QString AppLocalizations::since() const { return HubMessages(*this).since(); }
QString AppLocalizations::storage() const { return HubMessages(*this).storage(); }
QString AppLocalizations::support() const { return HubMessages(*this).support(); }
QString AppLocalizations::takeItIntoMyRuntimes() const { return HubMessages(*this).takeItIntoMyRuntimes(); }
QString AppLocalizations::takeTheRequestBack() const { return HubMessages(*this).takeTheRequestBack(); }
QString AppLocalizations::termsOfUse() const { return HubMessages(*this).termsOfUse(); }
QString AppLocalizations::thatGroupIsGone() const { return HubMessages(*this).thatGroupIsGone(); }
QString AppLocalizations::thatLinkDoesNotOpen() const { return HubMessages(*this).thatLinkDoesNotOpen(); }
QString AppLocalizations::theFullTermsOfUseAndPrivacy() const { return HubMessages(*this).theFullTermsOfUseAndPrivacy(); }
QString AppLocalizations::theLinkAndWhoHasAccess() const { return HubMessages(*this).theLinkAndWhoHasAccess(); }
QString AppLocalizations::thisPollHasClosed() const { return HubMessages(*this).thisPollHasClosed(); }
// The receiver's handle, as against fromHandle. A list of deliveries that were sent needs this
// one.
QString AppLocalizations::toHandle(const QString& handle) const { return HubMessages(*this).toHandle(handle); }
QString AppLocalizations::turnTheRequestDown() const { return HubMessages(*this).turnTheRequestDown(); }
QString AppLocalizations::typeYourHandleToConfirm() const { return HubMessages(*this).typeYourHandleToConfirm(); }
QString AppLocalizations::updated() const { return HubMessages(*this).updated(); }
QString AppLocalizations::uploadMocap() const { return HubMessages(*this).uploadMocap(); }
QString AppLocalizations::uploadRuntime() const { return HubMessages(*this).uploadRuntime(); }
QString AppLocalizations::uploadRuntimeToYourAccount() const { return HubMessages(*this).uploadRuntimeToYourAccount(); }
QString AppLocalizations::uploadTheOpenProject() const { return HubMessages(*this).uploadTheOpenProject(); }
QString AppLocalizations::uploadingMocapFailed() const { return HubMessages(*this).uploadingMocapFailed(); }
// Used first and total second, both as formatted texts with their units. Languages may turn the
// order round in the text: "1 GB" and "5 GB" give "5 GB中1 GB使用" in Japanese. So don't swap the
// arguments to suit a language.
QString AppLocalizations::usedOfTotalUsed(const QString& used, const QString& total) const { return HubMessages(*this).usedOfTotalUsed(used, total); }
QString AppLocalizations::users() const { return HubMessages(*this).users(); }
QString AppLocalizations::wantsToConnect() const { return HubMessages(*this).wantsToConnect(); }
QString AppLocalizations::what() const { return HubMessages(*this).what(); }
QString AppLocalizations::where() const { return HubMessages(*this).where(); }
QString AppLocalizations::whileSignedInQuilloRecordsTheCountry() const { return HubMessages(*this).whileSignedInQuilloRecordsTheCountry(); }
QString AppLocalizations::whoMaySendYouARuntime() const { return HubMessages(*this).whoMaySendYouARuntime(); }
QString AppLocalizations::whoSeesIt() const { return HubMessages(*this).whoSeesIt(); }
QString AppLocalizations::withdraw() const { return HubMessages(*this).withdraw(); }
QString AppLocalizations::withdrawAccess() const { return HubMessages(*this).withdrawAccess(); }
QString AppLocalizations::withdrawSelected() const { return HubMessages(*this).withdrawSelected(); }
QString AppLocalizations::withdrawTheConnection() const { return HubMessages(*this).withdrawTheConnection(); }
QString AppLocalizations::write() const { return HubMessages(*this).write(); }
QString AppLocalizations::writeAMessage() const { return HubMessages(*this).writeAMessage(); }
QString AppLocalizations::yourAccountAndUsage() const { return HubMessages(*this).yourAccountAndUsage(); }
QString AppLocalizations::yourAnswer() const { return HubMessages(*this).yourAnswer(); }
QString AppLocalizations::yourFiles() const { return HubMessages(*this).yourFiles(); }
QString AppLocalizations::yourPermission() const { return HubMessages(*this).yourPermission(); }
QString AppLocalizations::yourRole() const { return HubMessages(*this).yourRole(); }
// whoSeesIt() has no name. The name here is the thing that is seen, and it is inserted as given.
QString AppLocalizations::whoSees(const QString& name) const { return HubMessages(*this).whoSees(name); }
// access() and accessDots() are in this topic already; a third text without arguments needs a
// third name.
QString AppLocalizations::accessLabel() const { return HubMessages(*this).accessLabel(); }
QString AppLocalizations::inTheDirectory() const { return HubMessages(*this).inTheDirectory(); }
// SettingsMessages closes the file: resolutions, themes, keys, language and updates.
QString AppLocalizations::halfResolution() const { return SettingsMessages(*this).halfResolution(); }
QString AppLocalizations::quarterResolution() const { return SettingsMessages(*this).quarterResolution(); }
QString AppLocalizations::eighthResolution() const { return SettingsMessages(*this).eighthResolution(); }
QString AppLocalizations::checkForUpdates() const { return SettingsMessages(*this).checkForUpdates(); }
QString AppLocalizations::checkForUpdatesDots() const { return SettingsMessages(*this).checkForUpdatesDots(); }
// The check itself failed. A download that broke off and a file that couldn't be verified have
// texts of their own below.
QString AppLocalizations::couldNotCheckError(const QString& error) const { return SettingsMessages(*this).couldNotCheckError(error); }
// The number of values and then their keys, joined into one text by the caller. The number should
// be that of the keys listed, and nothing here compares the two.
QString AppLocalizations::countValueSInThemeYamlFell(MessageNumber count, const QString& keys) const { return SettingsMessages(*this).countValueSInThemeYamlFell(count, keys); }
QString AppLocalizations::darkColoured() const { return SettingsMessages(*this).darkColoured(); }
QString AppLocalizations::darkMono() const { return SettingsMessages(*this).darkMono(); }
// Bytes as whole numbers, received before total. downloadingReceivedOfTotalMb has the same order
// but takes megabytes as text, so a call can't be changed from one to the other without
// converting.
QString AppLocalizations::downloadStoppedAtReceivedOfTotalBytes(MessageNumber received, MessageNumber total) const { return SettingsMessages(*this).downloadStoppedAtReceivedOfTotalBytes(received, total); }
// Megabytes with their decimals chosen by the caller, for example "12.5" of "80.0". Using the same
// number of decimals for both keeps the text from jumping as it grows.
QString AppLocalizations::downloadingReceivedOfTotalMb(const QString& received, const QString& total) const { return SettingsMessages(*this).downloadingReceivedOfTotalMb(received, total); }
QString AppLocalizations::downloadsPage() const { return SettingsMessages(*this).downloadsPage(); }
// The kind of file as text, then its size as a number. The unit isn't visible in the type, so
// check the entry before passing anything but bytes.
QString AppLocalizations::fileTooSmallToBeKindSize(const QString& kind, MessageNumber size) const { return SettingsMessages(*this).fileTooSmallToBeKindSize(kind, size); }
QString AppLocalizations::general() const { return SettingsMessages(*this).general(); }
// The status is a number such as 404, the address a text. The address is shown whole, so strip
// from it what shouldn't be seen on the screen or in a log.
QString AppLocalizations::httpStatusForUrl(MessageNumber status, const QString& url) const { return SettingsMessages(*this).httpStatusForUrl(status, url); }
QString AppLocalizations::installAndRestart() const { return SettingsMessages(*this).installAndRestart(); }
QString AppLocalizations::installingTheAppRestartsByItself() const { return SettingsMessages(*this).installingTheAppRestartsByItself(); }
QString AppLocalizations::keybindings() const { return SettingsMessages(*this).keybindings(); }
QString AppLocalizations::language() const { return SettingsMessages(*this).language(); }
QString AppLocalizations::lightColoured() const { return SettingsMessages(*this).lightColoured(); }
QString AppLocalizations::lightMono() const { return SettingsMessages(*this).lightMono(); }
QString AppLocalizations::lightNudgeSensitivity() const { return SettingsMessages(*this).lightNudgeSensitivity(); }
QString AppLocalizations::memoryLimit() const { return SettingsMessages(*this).memoryLimit(); }
QString AppLocalizations::openThemeYaml() const { return SettingsMessages(*this).openThemeYaml(); }
QString AppLocalizations::originalResolution() const { return SettingsMessages(*this).originalResolution(); }
QString AppLocalizations::pressAKey() const { return SettingsMessages(*this).pressAKey(); }
QString AppLocalizations::projectsKeptLoaded() const { return SettingsMessages(*this).projectsKeptLoaded(); }
QString AppLocalizations::quilloMocap() const { return SettingsMessages(*this).quilloMocap(); }
QString AppLocalizations::quilloProject() const { return SettingsMessages(*this).quilloProject(); }
QString AppLocalizations::quilloRuntime() const { return SettingsMessages(*this).quilloRuntime(); }
QString AppLocalizations::releaseLower() const { return SettingsMessages(*this).releaseLower(); }
// Two lower-case forms exist beside release() of the pose topic. The same English word can need
// different translations, so don't merge them because their English texts agree.
QString AppLocalizations::releaseLowerOther() const { return SettingsMessages(*this).releaseLowerOther(); }
QString AppLocalizations::resetToDefaultTheme() const { return SettingsMessages(*this).resetToDefaultTheme(); }
QString AppLocalizations::resetToDefaults() const { return SettingsMessages(*this).resetToDefaults(); }
QString AppLocalizations::settings() const { return SettingsMessages(*this).settings(); }
// The hash is text, so the caller has already turned the bytes into digits. It isn't shortened or
// checked for its length here.
QString AppLocalizations::sha256Hash(const QString& hash) const { return SettingsMessages(*this).sha256Hash(hash); }
QString AppLocalizations::system() const { return SettingsMessages(*this).system(); }
QString AppLocalizations::systemLanguage() const { return SettingsMessages(*this).systemLanguage(); }
// Takes the number alone. httpStatusForUrl gives the address as well and suits a report, this one
// a sentence for the user.
QString AppLocalizations::theReleaseSiteAnsweredStatus(MessageNumber status) const { return SettingsMessages(*this).theReleaseSiteAnsweredStatus(status); }
QString AppLocalizations::theUpdateCouldNotBeVerified() const { return SettingsMessages(*this).theUpdateCouldNotBeVerified(); }
QString AppLocalizations::theUpdateFailedVerificationAndWasDiscarded() const { return SettingsMessages(*this).theUpdateFailedVerificationAndWasDiscarded(); }
QString AppLocalizations::theme() const { return SettingsMessages(*this).theme(); }
QString AppLocalizations::thisBuildCannotVerifyUpdatesDownloadThe() const { return SettingsMessages(*this).thisBuildCannotVerifyUpdatesDownloadThe(); }
QString AppLocalizations::thisCopyCannotUpdateItselfDownloadThe() const { return SettingsMessages(*this).thisCopyCannotUpdateItselfDownloadThe(); }
QString AppLocalizations::update() const { return SettingsMessages(*this).update(); }
// The version is text, as it can read "1.10.0", whereas the versions of cloud projects are whole
// numbers. `version` hides the common topic's version() here.
QString AppLocalizations::newVersionIsAvailable(const QString& version) const { return SettingsMessages(*this).newVersionIsAvailable(version); }
QString AppLocalizations::whatsNew() const { return SettingsMessages(*this).whatsNew(); }
QString AppLocalizations::workingResolution() const { return SettingsMessages(*this).workingResolution(); }
QString AppLocalizations::youHaveTheLatestVersion() const { return SettingsMessages(*this).youHaveTheLatestVersion(); }

}  // namespace quillo
