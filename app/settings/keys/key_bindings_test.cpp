/*
 * Checks how key bindings in YAML are read, rewritten and merged with new defaults. Parsing is
 * judged by the tables it fills, by the path it gives for each chord and by what it logs.
 * Rewriting and merging are judged by the entire text that comes out, as comments, indentation and
 * the style of lists and maps have to survive. The paths that sourceOf() gives have the same form
 * as those that rewriteBinding() takes.
 */
#include "app/settings/keys/key_bindings.h"

#include <gmock/gmock.h>

#include "app/base/log.h"
#include "app/settings/keys/key_binding_text.h"
#include "app/settings/yaml/yaml_node.h"

using namespace quillo;
using testing::ElementsAre;
using testing::Pair;

namespace {

TEST(KeyBindings, readsActionsGesturesAndWorkspaces) {
    QStringList log;
    // The sink holds a reference to the local list, so it has to be replaced before the test ends.
    setLogSink([&log](const QString& line) { log << line; });
    const KeyBindings bindings = parseKeyBindings(R"(
view: &view
  view_pan_up: {input: key_down, key: W}
actions:
  undo: {input: key_down, key: z, modifiers: [ctrl, hyper]}
  redo: {input: key_down, key: numpad_1}
  cancel: {input: none, key: escape}
  Undo: {input: key_down, key: q}
  tool_move: 5
  pan_canvas: {input: drag, modifiers: [alt]}
  move_layer: {input: click, button: right}
modes:
  Rig: *view
  Stage:
    - *view
    - light_move_up: {input: key_down, key: w, modifiers: [shift]}
      pan_canvas: {input: drag}
  Cloud: {pan_canvas: {input: drag}}
)");
    setLogSink({});
    // The unknown modifier "hyper" is dropped and Ctrl stays. An unknown key label still leaves an
    // entry, with a chord that matches nothing. An input of "none", an action name in the wrong
    // letter case and a plain number leave no entry.
    EXPECT_THAT(bindings.global,
                ElementsAre(Pair(AppAction::undo, KeyChord{Qt::Key_Z, true}), Pair(AppAction::redo, KeyChord{})));
    EXPECT_THAT(log, ElementsAre("InputMappingService: Warning - Unknown key label 'numpad_1'"));
    // Only the gestures under "actions" arrive here, not those in Stage and Cloud. Without a named
    // button it is the left one.
    EXPECT_THAT(bindings.pointer, ElementsAre(PointerBinding{AppAction::panCanvas, {"alt"}, Qt::LeftButton},
                                              PointerBinding{AppAction::moveLayer, {}, Qt::RightButton}));
    const std::pair viewUp(AppAction::viewPanUp, KeyChord{Qt::Key_W});
    // Stage is a list of maps, joined in their order. Cloud holds nothing but a gesture and so
    // gets no table at all.
    EXPECT_THAT(bindings.modes,
                ElementsAre(Pair(QString("Rig"), ElementsAre(viewUp)),
                            Pair(QString("Stage"),
                                 ElementsAre(viewUp, Pair(AppAction::lightMoveUp, KeyChord{Qt::Key_W, false, true})))));
    EXPECT_EQ(bindings.sourceOf({}, AppAction::undo), (QStringList{"actions", "undo"}));
    // An aliased entry is traced to the place where it is written, not to the mode that refers to
    // it.
    EXPECT_EQ(bindings.sourceOf("Rig", AppAction::viewPanUp), (QStringList{"view", "view_pan_up"}));
    // A place in a list is given as its index from zero, in text: "1" is Stage's second item.
    EXPECT_EQ(bindings.sourceOf("Stage", AppAction::lightMoveUp),
              (QStringList{"modes", "Stage", "1", "light_move_up"}));
    EXPECT_EQ(bindings.sourceOf("Cloud", AppAction::viewPanUp), std::nullopt);

    // The third text is sound YAML, but without "actions" it is refused like the others.
    for (const char* bad : {"", "actions: [1]", "modes: {}", "actions: {"})
        EXPECT_THROW(parseKeyBindings(bad), YamlError);
}

struct RewriteCase {
    const char* before;
    QStringList path;
    const char* key;
    QStringList modifiers;
    const char* after;
};

// In turn: a digit is quoted, as a plain 1 would be a number in YAML; missing modifiers are added
// below the key, at its indentation; empty modifiers take their whole block list away but not the
// comment after it; a map in braces stays in braces; and a path can lead through a list's index.
TEST(RewriteBinding, changesOneEntryWhateverItsIndentation) {
    const QStringList undo{"actions", "undo"};
    const RewriteCase cases[] = {
        {"actions:\n  undo:\n    input: key_down\n    key: z  # back\n    modifiers: [ctrl]\n  redo: 1\n",
         undo,
         "1",
         {"ctrl", "shift"},
         "actions:\n  undo:\n    input: key_down\n    key: \"1\"  # back\n    modifiers: [ctrl, shift]\n  redo: 1\n"},
        {"actions:\n     undo:\n          key: z  # back\n          input: key_down\n",
         undo,
         "q",
         {"alt"},
         "actions:\n     undo:\n          key: q  # back\n          modifiers: [alt]\n          input: key_down\n"},
        {"actions:\n undo:\n  key: \"1\"\n  modifiers:\n  - ctrl\n  - alt\n  # mine\n  input: key_down\n",
         undo,
         "q",
         {},
         "actions:\n undo:\n  key: q\n  # mine\n  input: key_down\n"},
        {"actions: {undo: {key: z}, redo: {key: z}}",
         undo,
         "f1",
         {"ctrl"},
         "actions: {undo: {key: f1, modifiers: [ctrl]}, redo: {key: z}}"},
        {"modes:\n  Rig:\n  - a: 1\n  -   undo: {key: z, modifiers: [ctrl]}\n",
         {"modes", "Rig", "1", "undo"},
         "y",
         {},
         "modes:\n  Rig:\n  - a: 1\n  -   undo: {key: y}\n"},
    };
    for (const RewriteCase& c : cases) EXPECT_EQ(rewriteBinding(c.before, c.path, c.key, c.modifiers), c.after);

    // An entry that isn't there is an error; it is not added.
    for (const QStringList& nowhere : {QStringList{"actions", "redo"}, QStringList{"modes"}, QStringList{}})
        EXPECT_THROW(rewriteBinding("actions: {undo: {key: z}}", nowhere, "q", {}), YamlError);
}

TEST(MergeNewDefaults, addsWhatIsMissingAndFree) {
    const QByteArray defaults =
        "actions:\n"
        "  undo: {input: key_down, key: z, modifiers: [ctrl, shift]}\n"
        "  # Panels\n"
        "  redo:\n"
        "    input: key_down\n"
        "    # the right one\n"
        "    key: y\n"
        "\n"
        "  # Tools\n"
        "  tool_move: {input: key_down, key: v}\n"
        "  pan_canvas: {input: drag}\n"
        "notes: {a: 1}\n"
        "modes:\n"
        "  Rig: {undo: {input: key_down, key: z}}\n"
        "  Stage:\n"
        "    redo: {input: key_down, key: z}\n";
    const QByteArray mine =
        "actions:  # mine\n"
        "      # keep\n"
        "      layer_up: {input: key_down, key: Z, modifiers: [shift, ctrl]}\n"
        "      pan_canvas: {input: none}\n"
        "notes: {b: 1}\n"
        "modes:\n"
        "    Rig: {}\n";
    // Undo is left out because layer_up already has Ctrl+Shift+Z, whatever the letter case and the
    // order of modifiers. The user's pan_canvas stays switched off. What is added stands before
    // the user's entries and takes over their indentation, six spaces here, with the comment
    // inside redo but without the headings "Panels" and "Tools". Notes are not merged.
    const QByteArray merged =
        "actions:  # mine\n"
        "      redo:\n"
        "        input: key_down\n"
        "        # the right one\n"
        "        key: y\n"
        "\n"
        "      tool_move: {input: key_down, key: v}\n"
        "\n"
        "      # keep\n"
        "      layer_up: {input: key_down, key: Z, modifiers: [shift, ctrl]}\n"
        "      pan_canvas: {input: none}\n"
        "notes: {b: 1}\n"
        "modes:\n"
        "    Stage:\n"
        "      redo: {input: key_down, key: z}\n"
        "\n"
        "    Rig: {}\n";
    EXPECT_EQ(mergeNewDefaults(mine, defaults), merged);
    // A second merge must add nothing, or the text would grow each time.
    EXPECT_EQ(mergeNewDefaults(merged, defaults), merged);
    // Actions in braces, broken YAML, a list and an empty text come back as they are, without an
    // exception.
    for (const char* untouched : {"actions: {undo: {input: none}}", "actions: [", "- 1", ""})
        EXPECT_EQ(mergeNewDefaults(untouched, defaults), untouched);
}

}  // namespace
