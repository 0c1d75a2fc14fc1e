/*
 * Runs the whole program inside a test and drives it as a user would, with drops, keys and
 * buttons. Studio's constructor starts the hosted app in a real window and its destructor ends it,
 * so each Studio is one complete run. Most helpers reach the program through the service locator
 * and the current tab, so a document has to be there before they are used. What happens later in
 * the event loop is met by polling with waitFor.
 */
#pragma once

// The whole studio in a test, in the program's own window and with its own dialogs.

#include <QApplication>
#include <QDropEvent>
#include <QFileDialog>
#include <QMimeData>
#include <QTest>
#include <QUrl>
#include <QWindow>
#include <gtest/gtest.h>

#include "app/document/project/document_file_state.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/model/mesh_store.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/screen/canvas_host.h"
#include "app/shell/service_locator.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/overlay.h"
#include "platform/host/hosted_app.h"
#include "runner/host_window.h"

extern "C" quillo::platform::HostedApp* quilloApp();

namespace quillo {

// Keeps handling events while it polls, so the awaited work can go on. Gives false after 30
// seconds.
inline bool waitFor(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 30000); }

/// One run of the studio, from its start to its end.
class Studio {
public:
    explicit Studio(const QStringList& arguments = {})
        : window_(std::make_unique<HostWindow>(arguments, std::chrono::steady_clock::now())) {
        window_->run(*quilloApp());
        // EXPECT, because gtest's ASSERT macros return from the function and can't be used in a
        // constructor.
        EXPECT_TRUE(waitFor([&] { return window_->isVisible() && canvas(); }));
    }
    ~Studio() {
        // The window is cleared before the app finishes; the window object itself goes only after
        // this body, with the member.
        window_->clear();
        EXPECT_TRUE(quilloApp()->finish());
    }

    void drop(const QString& path) {
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(path)});
        QDropEvent event(QPointF(300, 300), Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
        // Sent, not posted: the event is handled before this returns, while the mime data on the
        // stack still lives.
        QCoreApplication::sendEvent(window_->windowHandle(), &event);
    }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::ControlModifier) {
        QTest::keyClick(window_->windowHandle(), key, modifiers);
    }
    /// Answers the dialog that comes up.
    template <class Dialog>
    void answer(const std::function<void(Dialog&)>& reply) {
        Dialog* dialog = nullptr;
        // The cast gives null for a dialog of another type, so the wait goes on until the right
        // one is in front.
        ASSERT_TRUE(waitFor([&] { return (dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget())); }));
        reply(*dialog);
    }
    void chooseFile(const QString& path) {
        answer<QFileDialog>([&](QFileDialog& dialog) {
            dialog.selectFile(path);
            // accept() is protected in QFileDialog, but as a slot it can be called by name.
            QMetaObject::invokeMethod(&dialog, "accept");
        });
    }
    /// Presses a button of the dialog that comes up in the window.
    void click(const QString& label) {
        ASSERT_TRUE(waitFor([&] { return button(label); })) << "no button " << label.toStdString();
        button(label)->press();
    }
    // Looks only in open overlays and gives null when no button has the label, which lets callers
    // poll with it.
    KButton* button(const QString& label) const {
        for (const KOverlay* dialog : window_->findChildren<KOverlay*>())
            for (KButton* each : dialog->findChildren<KButton*>())
                if (dialog->isOpen() && each->info().label == label) return each;
        return nullptr;
    }

    TabManager& tabs() { return services().get<TabManager>(); }
    EditorController& editor() { return *tabs().current(); }
    DocumentState& document() { return editor().context().document; }
    DocumentFileState& file() { return document().part<DocumentFileState>(); }
    void awaitDocument() {
        ASSERT_TRUE(waitFor([&] { return document().layers.document() && !editor().isLoading() && editor().rig().model(); }));
        QTest::qWait(500);  // the second, calm rebuild of the live model
    }
    // Gives -1 when no layer has the name; among several of the same name, the last one visited
    // wins.
    int idOf(const char* name) {
        int id = -1;
        forEachLayer(document().layers.document()->rootLayers, [&](const LayerNode& layer) {
            if (layer.name == QLatin1String(name)) id = layer.id;
        });
        return id;
    }

    /// A cage of four corners around the layer, wide enough for all of its mesh.
    void addCage(const char* layer) {
        const LayerNode& node = *document().layers.layerNodeById(idOf(layer));
        constexpr double kMargin = 20;
        // For a layer of 100 by 60 the corners run from (-20, -20) to (120, 80). They are numbered
        // from the top left by way of the top right, so point 2 is the bottom right and point 3
        // the bottom left.
        const double left = -kMargin, top = -kMargin, right = node.width + kMargin, bottom = node.height + kMargin;
        editor().context().commands.push(std::make_unique<AddCageCommand>(
            document(), Cage(QStringLiteral("walk"), node.id, {{left, top}, {right, top}, {right, bottom}, {left, bottom}},
                             {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, {0, 1, 2, 3}, {})));
    }
    void moveCagePoint(int point, QPointF by) {
        const std::vector<QPointF> before = document().part<MeshStore>().cageById(QStringLiteral("walk"))->controlDeltas();
        std::vector<QPointF> after = before;
        // Adds to the offset the point already has: moving it twice by (70, 90) leaves it at (140,
        // 180).
        after[std::size_t(point)] += by;
        editor().context().commands.push(
            std::make_unique<SetCageDeltasCommand>(document(), QStringLiteral("walk"), before, after));
    }

    /// The canvas as it stands once it has come to rest.
    QImage picture() {
        QImage last;
        EXPECT_TRUE(waitFor([&] {
            QTest::qWait(450);  // longer than between two paints of pictures that arrive
            const QImage now = canvas()->grabFramebuffer();
            // Compares with the grab before and keeps the new one in a single step. `last` starts
            // out null, so a picture counts only when a second one equals it.
            return now == std::exchange(last, now);
        }));
        return last;
    }

private:
    CanvasHost* canvas() { return window_->findChild<CanvasHost*>(); }

    std::unique_ptr<HostWindow> window_;
};

}  // namespace quillo
