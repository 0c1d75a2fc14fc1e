/*
 * Loads and saves the stage through a file picker and reports the outcome in a list dialog. Both
 * actions are coroutines: they wait for a path, stop when it is empty, do the work inside
 * `failureOf`, then show either the lines about what was left out or the error text, not both.
 * With nothing to report `showItemListDialog` returns at once, so a complete success opens no
 * dialog. The scene is held by reference across the waits and must outlive them, while the owner
 * is a `QPointer` that may turn null.
 */
#include "app/stage/panels/items/scene_actions.h"

#include <QFileInfo>

#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/json.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/stage/scene/scene_file.h"
#include "app/stage/scene/stage_scene.h"
#include "app/ui/dialogs/file_picker.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

const QString kExtension = QStringLiteral("vscene");

class ItemListDialog final : public DialogPanel {
public:
    ItemListDialog(QString title, QStringList lines) : title_(std::move(title)), lines_(std::move(lines)) {}

private:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        return view<KSheetDialog>(
            {.title = title_,
             .content = scrolling(column({.gap = theme.spacing.xs}, {each(lines_,
                                                                          [](const QString& line) {
                                                                              return view<KText>({.text = line,
                                                                                                  .style = &TextStyleSet::bodySecondary,
                                                                                                  .maxLines = 0});
                                                                          })})),
             .contentWidth = 400,
             .actions = {view<KButton>({.label = commonMessages().close(),
                                        .variant = KButtonVariant::subtle,
                                        .onTap = [this] { cancel(); }})
                             .focus(close_)}});
    }

    const QString title_;
    const QStringList lines_;
    FocusNode close_ = focusAtOnce();
};

/// What went wrong; empty when nothing did.
template <class Work>
QString failureOf(Work work) {
    // Turns an exception into text so that the callers can carry on to their dialog.
    // `currentErrorText` reads the exception being handled, so it has to be called inside the
    // `catch`.
    try {
        work();
        return {};
    } catch (...) {
        return currentErrorText();
    }
}

SceneFile readScene(const QString& path) {
    // Stands outside the `try`: a file that cannot be read keeps its own error, and the general
    // message replaces JSON errors alone.
    const QByteArray text = readFile(path);
    try {
        return sceneFromJson(parseJson(text));
    } catch (const JsonError&) {
        // Logged before the throw below, whose message no longer holds the details of the JSON
        // error.
        logCurrentError("openScene");
        throw std::runtime_error(commonMessages().theFileIsDamagedOrOfAnotherKind().toStdString());
    }
}

}  // namespace

Task<> showItemListDialog(QPointer<QWidget> owner, QString title, QStringList lines) {
    // The owner may have gone while a caller waited for the picker.
    if (lines.isEmpty() || !owner) co_return;
    co_await runDialog(owner, new ItemListDialog(std::move(title), std::move(lines)));
}

Task<> openScene(StageScene& scene, QPointer<QWidget> owner) {
    const QStringList extensions{kExtension};
    const QString title = stageMessages().loadScene();
    const QString path = co_await pickFile(extensions, title);
    if (path.isEmpty()) co_return;
    QStringList lines;
    QString heading = stageMessages().notOpenSkipped();
    // The file is read before `replaceWith` is entered, so a damaged file leaves the stage as it
    // was.
    const QString failure = failureOf([&] { lines = scene.replaceWith(readScene(path)); });
    if (!failure.isEmpty()) {
        heading = stageMessages().loadScene();
        lines = {commonMessages().couldNotLoadNameError(QFileInfo(path).fileName(), failure)};
    }
    co_await showItemListDialog(owner, heading, lines);
}

Task<> saveScene(StageScene& scene, QPointer<QWidget> owner) {
    const QString title = stageMessages().saveSceneTitle();
    const QString folder, name = QStringLiteral("scene.vscene");
    const QString path = co_await pickFileToSave(title, folder, name, kExtension);
    if (path.isEmpty()) co_return;
    QString heading = stageMessages().notInTheFileNoProjectPath();
    // Asked for before the write; if the write fails, the error takes the place of this list.
    QStringList lines = scene.unsavedItems();
    const QString failure = failureOf([&] { writeFileReplacing(path, jsonText(sceneToJson(scene.toFile()))); });
    if (!failure.isEmpty()) {
        heading = title;
        lines = {failure};
    }
    co_await showItemListDialog(owner, heading, lines);
}

}  // namespace quillo
