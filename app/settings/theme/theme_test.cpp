/*
 * Tests how theme files become tokens, how colours are read and written as hex, and how the
 * service and the editor treat the user's file. The reader tests pass YAML straight to
 * readThemeTokens with no bundled theme beneath it, so a missing value shows the reader's own
 * default. Tests on ThemeFiles use a real file in a temporary folder and compare its text, the log
 * and appThemeTokens. That look and the log sink belong to the whole process, so the fixture sets
 * them anew each time.
 */
#include <chrono>
#include <cmath>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/settings/assets/asset_path_testing.h"
#include "app/settings/theme/hex_color.h"
#include "app/settings/theme/theme_editor.h"
#include "app/settings/theme/theme_reader.h"
#include "app/settings/theme/theme_service.h"
#include "app/settings/theme/theme_tokens.h"

using namespace quillo;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Without `problems` the YAML must be free of them: one that the reader finds fails the test and
// prints the text.
ThemeTokens tokensOf(const QByteArray& yaml, QStringList* problems = nullptr) {
    QStringList found;
    const ThemeTokens tokens = readThemeTokens(*parseYaml(yaml), found);
    if (problems)
        *problems = found;
    else
        EXPECT_EQ(found, QStringList()) << yaml.toStdString();
    return tokens;
}

/// An app data folder of its own, and the log's lines.
class ThemeFiles : public testing::Test {
protected:
    ThemeFiles() {
        useSourceAssets();
        qputenv("APPDATA", folder_.path().toUtf8());
        setLogSink([this](const QString& line) { log << line; });
        setAppThemeTokens({});
    }
    // The sink holds `this`, so it must be taken back before `log` is gone.
    ~ThemeFiles() override { setLogSink({}); }

    void write(const QByteArray& text) { writeFileReplacing(ThemeService::userFile(), text); }
    // Needed for a write ahead of startUp, which makes the folder only when it creates the file.
    void makeFolder() { QDir().mkpath(QFileInfo(ThemeService::userFile()).path()); }

    QStringList log;

private:
    QTemporaryDir folder_;
};

// Reading order is the reader's own, not the text's: typography stands before colors here but is
// reported after tool, and label-size before font-family. A palette entry may not refer to
// another, so loop is a problem. The quoted '13.5' counts as a number, and the null bg-bar reports
// nothing.
TEST(ThemeReader, badValuesAreReportedInReadingOrderAndTakeTheirDefaults) {
    QStringList problems;
    const ThemeTokens tokens = tokensOf(
        "palette: {ink: '#112233', loop: '@ink'}\n"
        "typography: {font-family: 12, body-size: '13.5', label-size: true}\n"
        "colors: {bg-canvas: '#123', text-primary: '@ink', border: '@none', bg-hover: '#80010203', bg-bar: null}\n"
        "tool: {outline: {width: wide}}\n"
        "dynamic-card: {heading: Vertical, tools: {pose: {border-color: red}}}\n"
        "phone: {sizes: {icon: big}}\n",
        &problems);
    EXPECT_THAT(
        problems,
        ElementsAre("palette.loop: \"@ink\" is not a color",
                    "colors.bg-canvas: \"#123\" is not a color or known palette ref",
                    "colors.border: \"@none\" is not a color or known palette ref",
                    "tool.outline.width: \"wide\" is not a number", "typography.label-size: \"true\" is not a number",
                    "typography.font-family: \"12\" is not a name",
                    "dynamic-card.heading: \"Vertical\" is not vertical or horizontal",
                    "dynamic-card.tools.pose.border-color: \"red\" is not a color or known palette ref",
                    "phone.sizes.icon: \"big\" is not a number"));
    const QColor ink(0x112233u);
    EXPECT_EQ(tokens.colors.bgCanvas, QColor(0x191919u));
    EXPECT_EQ(tokens.colors.bgHover, QColor::fromRgba(0x80010203u));
    EXPECT_EQ(tokens.colors.textPrimary, ink);
    EXPECT_EQ(tokens.colors.textHeading, ink);
    EXPECT_EQ(tokens.colors.tick, ink);
    EXPECT_EQ(tokens.typography.bodySize, 13.5);
}

TEST(ThemeReader, valuesThatDependOnOthers) {
    // fill-alpha replaces the alpha in fill: 0.5 of 255 is 127.5, rounded to 0x80, and the 0x11 is
    // lost. Without fill-alpha the default 0xBF is used, not 0x11.
    EXPECT_EQ(tokensOf("glass: {fill: '#11223344', fill-alpha: 0.5}").glass.fill.rgba(), 0x80223344u);
    EXPECT_EQ(tokensOf("glass: {fill: '#11223344'}").glass.fill.rgba(), 0xBF223344u);
    EXPECT_EQ(tokensOf("tool: {gizmo: {highlight-color: '#010203'}}").gizmo.hitColor, QColor(0x010203u));

    // A lift moves a heading's fill towards white and keeps its alpha. Lift 2 goes no further than
    // white, so 0x80102030 gives 0x80FFFFFF; text colours stay as given. The card's fill turns
    // white too, though the text names no card section.
    const ThemeTokens lifted = tokensOf(
        "panel: {heading-lift: 2, heading-color: '#80102030', heading-text: '#102030'}\n"
        "dynamic-card: {horizontal-text: '#102030', tools: {pose: {horizontal-color: '#000000'}}}\n");
    EXPECT_EQ(lifted.panel.headingColorLeft.rgba(), 0x80FFFFFFu);
    EXPECT_EQ(lifted.panel.headingText, QColor(0x102030u));
    EXPECT_EQ(lifted.card.headingColor.rgba(), 0xFFFFFFFFu);
    EXPECT_EQ(lifted.dynamicCard.style.horizontal.text, QColor(0x102030u));

    const ThemeTokens half = tokensOf(
        "panel: {heading-lift: 0.5}\n"
        "dynamic-card:\n"
        "  vertical-color: '#000000'\n"
        "  tools: {pose: {heading: horizontal, horizontal-color: '#000000'}}\n");
    const ThemeDynamicCard& cards = half.dynamicCard;
    // Black lifted by 0.5 is 127.5 in each channel, rounded to 0x80. pose gives no vertical-color,
    // so it takes the shared one, already lifted, and must not lift it again.
    const QRgb halfLifted = 0xFF808080u;
    EXPECT_EQ(cards.styleFor("other").vertical.fill.rgba(), halfLifted);
    EXPECT_EQ(cards.styleFor("pose").vertical.fill.rgba(), halfLifted) << "lifted twice";
    EXPECT_EQ(cards.styleFor("pose").heading, HeadingOrientation::horizontal);
    EXPECT_EQ(cards.styleFor("pose").endColor.rgba(), halfLifted) << "the tool's own band";
}

// Relative luminance as in WCAG, from 0 for black to 1 for white. Alpha plays no part.
double luminance(const QColor& color) {
    const auto linear = [](double c) { return c <= 0.03928 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

double contrast(const QColor& a, const QColor& b) {
    // The braces matter: minmax of a list returns values, while minmax of two arguments would
    // return references to temporaries that are gone by the next line. The ratio runs from 1 for
    // equal colours to 1.05 / 0.05 = 21 for black on white.
    const auto [dark, light] = std::minmax({luminance(a), luminance(b)});
    return (light + 0.05) / (dark + 0.05);
}

TEST(ThemePresets, areFreeOfProblemsAndReadable) {
    useSourceAssets();
    for (const QString& preset : themePresets()) {
        SCOPED_TRACE(preset.toStdString());
        const ThemeTokens tokens = tokensOf(loadThemeAsset(preset));
        const ThemeColors& c = tokens.colors;
        for (const QColor& text : {c.textPrimary, c.textSecondary, c.textMuted, c.textHeading})
            for (const QColor& ground :
                 {c.bgPanel, c.bgSurface, c.bgInput, c.bgElevated, c.bgHover, c.bgBar, c.bgCanvas, c.bgDeep,
                  c.bgSelection, tokens.card.headingColor, tokens.panel.headingColorLeft})
                // What is muted stands on a chosen row only beside the row's name.
                EXPECT_GE(contrast(text, ground), text == c.textMuted ? 3.7 : 4.5)
                    << colorToHex(text).toStdString() << " on " << colorToHex(ground).toStdString();
        for (const QColor& text : {c.success, c.warning, c.error}) EXPECT_GE(contrast(text, c.bgPanel), 4.5);
        for (const auto& [tool, style] : tokens.dynamicCard.tools)
            for (const HeadingStyle& band : {style.vertical, style.horizontal})
                EXPECT_GE(contrast(band.text, band.fill), 4.5) << tool.toStdString();
        // The colour of a tool also marks things on its own ground: the points of a pad, the curves of a graph.
        for (const auto& [tool, style] : tokens.dynamicCard.tools)
            EXPECT_GE(contrast(style.vertical.text, c.bgSurface), 4.5) << tool.toStdString();
    }
}

// Spaces around and a missing # are accepted. Three digits are doubled, a1F to AA11FF, and alpha
// comes first when there are eight. The theme reader is stricter: it reports "#123" as a problem.
TEST(HexColor, takesWhatPeopleType) {
    EXPECT_EQ(parseHexColor(" #a1F ")->rgba(), 0xFFAA11FFu);
    EXPECT_EQ(parseHexColor("80102030")->rgba(), 0x80102030u);
    // "+12345" and "0x1234" have six characters, so a check of length alone would not keep out the
    // sign or the prefix.
    for (const char* text : {"", "#12345", "##123456", "+12345", "0x1234", "red"})
        EXPECT_FALSE(parseHexColor(text)) << text;
    EXPECT_EQ(colorToHex(QColor::fromRgba(0x80ABCDEFu)), "#80ABCDEF");
    EXPECT_EQ(colorToHex(QColor(0xABCDEFu)), "#ABCDEF");
}

TEST_F(ThemeFiles, firstStartCopiesTheDefaultTheme) {
    ThemeService service;
    service.startUp();
    EXPECT_EQ(readFile(ThemeService::userFile()), loadThemeAsset("default"));
    // A single log line also means that the bundled theme gave no problem on either reading.
    EXPECT_THAT(log, ElementsAre("ThemeService: created " + ThemeService::userFile() + " from bundled default"));
    EXPECT_EQ(appThemeTokens(), tokensOf(loadThemeAsset("default")));
}

TEST_F(ThemeFiles, aFileNeedsOnlyWhatDiffersFromTheDefaultTheme) {
    makeFolder();
    write("colors: { bg-panel: \"#010203\" }\n");
    ThemeService service;
    service.startUp();
    ThemeTokens expected = tokensOf(loadThemeAsset("default"));
    expected.colors.bgPanel = QColor(0x010203u);
    EXPECT_EQ(appThemeTokens(), expected);
}

TEST_F(ThemeFiles, aBrokenFileKeepsTheLookAndTellsWhy) {
    makeFolder();
    write("colors: [\n");
    ThemeService service;
    service.startUp();
    EXPECT_EQ(appThemeTokens(), tokensOf(loadThemeAsset("default")));
    ASSERT_EQ(service.problems().size(), 1);
    EXPECT_TRUE(service.problems().first().startsWith("theme.yaml is not valid YAML: line "));
    EXPECT_EQ(log.last(), "ThemeService: " + service.problems().first() + " — keeping current style");

    // Empty text has no map at its root. Its message replaces the earlier one instead of joining
    // it.
    service.applyYamlText("");
    EXPECT_EQ(service.problems(), QStringList("theme.yaml is not valid YAML: root is not a map"));
}

TEST_F(ThemeFiles, savingTheFileIsAppliedOnceHoweverItIsSaved) {
    ThemeService service;
    service.startUp();
    int changes = 0;
    const Subscription subscription = service.listen([&changes] { ++changes; });
    const auto panelBecomes = [&](QRgb color) {
        // qWaitFor runs the event loop, without which neither the watcher nor the reload timer
        // would fire.
        return QTest::qWaitFor([&] { return appThemeTokens().colors.bgPanel == QColor(color); }, 5000);
    };

    // Renamed into place three times in a row, as many editors do.
    for (const char* color : {"#000001", "#000002", "#000003"})
        write(QByteArray("colors: { bg-panel: \"") + color + "\" }\n");
    EXPECT_TRUE(panelBecomes(0x000003));
    // Longer than the reload delay of 200 ms, so a second reload would have come by now.
    QTest::qWait(300);
    EXPECT_EQ(changes, 1);

    // Written in place, which the folder tells nothing of; the file watched now is another one.
    QFile file(ThemeService::userFile());
    // WriteOnly empties and refills the same file, so the signal must come from the watch that was
    // set again after the renames.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("colors: { bg-panel: \"#000004\" }\n");
    file.close();
    EXPECT_TRUE(panelBecomes(0x000004));

    // Removed and made again.
    ASSERT_TRUE(file.remove());
    QTest::qWait(300);
    EXPECT_EQ(appThemeTokens().colors.bgPanel, QColor(0x000004u));
    // The removed file has no watch left, so only the folder can tell of the new one.
    write("colors: { bg-panel: \"#000005\" }\n");
    EXPECT_TRUE(panelBecomes(0x000005));
}

TEST_F(ThemeFiles, editingOneColorKeepsTheRestOfTheFile) {
    ThemeService service;
    service.startUp();
    ThemeEditor editor(service);
    makeFolder();

    const QByteArray mine = "# mine\ncolors:\n    bg-panel: '@x'   # dark\n\n    border: \"#123456\"\n";
    write(mine);
    // write() does not tell the service, so the editor must work on the text now in the file.
    // Comments, the blank line and the indent stay, and the absent tick is added at the end of the
    // map.
    editor.setColor("bg-panel", QColor::fromRgba(0x80ABCDEFu));
    editor.setColor("tick", QColor(0x010203u));
    EXPECT_EQ(
        readFile(ThemeService::userFile()),
        "# mine\ncolors:\n    bg-panel: \"#80ABCDEF\"   # dark\n\n    border: \"#123456\"\n    tick: \"#010203\"\n");
    // No event loop has run since the edit, so setColor must bring the new look into force itself.
    EXPECT_EQ(appThemeTokens().colors.bgPanel.rgba(), 0x80ABCDEFu);

    write("sizes: { row: 30 }\n");
    editor.setColor("tick", Qt::red);
    EXPECT_EQ(readFile(ThemeService::userFile()), "sizes: { row: 30 }\ncolors: { tick: \"#FF0000\" }\n");

    write("colors: [\n");
    EXPECT_THROW(editor.setColor("tick", Qt::red), YamlError);
    EXPECT_EQ(readFile(ThemeService::userFile()), "colors: [\n");

    // With no file to edit, the bundled default is written first, then changed.
    ASSERT_TRUE(QFile::remove(ThemeService::userFile()));
    editor.setColor("tick", Qt::red);
    EXPECT_EQ(appThemeTokens().colors.tick, QColor(Qt::red));
    EXPECT_THAT(log, testing::Contains("ThemeEditor: wrote bundled theme \"default\" to " + ThemeService::userFile()));
}

TEST_F(ThemeFiles, presetsReplaceTheFile) {
    ThemeService service;
    service.startUp();
    ThemeEditor editor(service);
    editor.applyPreset("light");
    EXPECT_EQ(readFile(ThemeService::userFile()), loadThemeAsset("light"));
    const ThemeTokens light = appThemeTokens();
    EXPECT_GT(luminance(light.colors.bgPanel), 0.7);
    // An id that is no preset is refused, and the look stays.
    EXPECT_THROW(editor.applyPreset("../light"), std::invalid_argument);
    EXPECT_EQ(appThemeTokens(), light);
}

}  // namespace
