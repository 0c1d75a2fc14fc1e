#pragma once

#include <memory>

#include <QStringList>
#include <QWidget>

#include "platform/channels/messenger.h"
#include "platform/host/app_host.h"

namespace quillo {

namespace platform {
class HostedApp;
}

class FileDrop;
class LayerTextureChannels;
class MultiViewManager;
class ViewWidget;

/// Where the main window opens: four fifths of the screen's width and height, centred.
QRect mainWindowBounds(const QRect& screen);

/// The main window, and with it all that the host gives to the app. It is hidden until the app has
/// put its root widget into it; the program ends when it closes.
class HostWindow : public QWidget, public platform::AppHost {
    Q_OBJECT

public:
    /// The arguments and the start time are those that the app gets.
    HostWindow(QStringList arguments, std::chrono::steady_clock::time_point startTime);
    ~HostWindow() override;

    /// Starts the app in this window.
    void run(platform::HostedApp& app);
    /// Ends everything that the app shows, before the app itself ends: it still speaks to the host then.
    void clear();

    const QStringList& arguments() const override { return arguments_; }
    std::chrono::steady_clock::time_point startTime() const override { return startTime_; }
    platform::Messenger& messenger() override { return line_.app(); }
    qint64 engineId() const override { return kEngineId; }
    QWindow& mainWindow() override { return *windowHandle(); }
    bool setRootWidget(qint64 viewId, QWidget* root) override;
    void fail(const QString& reason) override;

private:
    static constexpr qint64 kEngineId = 1;

    void dressWindow();
    void changeEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

    // In the order of creation. Files can be dropped on every view, so they are served longest.
    QStringList arguments_;
    std::chrono::steady_clock::time_point startTime_;
    platform::MessengerPair line_;
    std::unique_ptr<FileDrop> fileDrop_;
    std::unique_ptr<ViewWidget> view_;
    std::unique_ptr<MultiViewManager> panels_;
    std::unique_ptr<LayerTextureChannels> textures_;
    bool failed_ = false;
};

}  // namespace quillo
