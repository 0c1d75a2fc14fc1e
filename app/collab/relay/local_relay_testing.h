/*
 * Runs the turnserver program on the loopback address for as long as the object lives. The
 * constructor picks a port and starts the process, and the destructor ends it. A test has to look
 * at isRunning before it uses port, as the program may not be installed.
 */
#pragma once

// A real TURN server on this machine.

#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUdpSocket>

namespace quillo {

/// Runs as long as it lives. Lets the user "mira" in with "secret".
class LocalRelay {
public:
    LocalRelay() {
        {
            // Port 0 lets the system choose a free one. The inner block closes the socket again,
            // so that the server can bind the same port.
            QUdpSocket free;
            free.bind(QHostAddress::LocalHost, 0);
            port = free.localPort();
        }
        // With folders given, the search keeps to them and leaves PATH out. If nothing is found
        // the name is empty, the start fails and isRunning stays false.
        const QString program =
            QStandardPaths::findExecutable("turnserver", {"/usr/bin", "/usr/sbin", "/usr/local/bin"});
        server_.setProcessChannelMode(QProcess::MergedChannels);
        server_.setStandardOutputFile(QProcess::nullDevice());
        server_.start(program, {"-n",
                                "--no-cli",
                                "--no-tls",
                                "--no-dtls",
                                "--allow-loopback-peers",
                                "--lt-cred-mech",
                                "--listening-ip",
                                "127.0.0.1",
                                "--relay-ip",
                                "127.0.0.1",
                                "--listening-port",
                                QString::number(port),
                                "--realm",
                                "quillo",
                                "--user",
                                "mira:secret",
                                "-b",
                                folder_.filePath("users"),
                                "--pidfile",
                                folder_.filePath("pid"),
                                "--log-file",
                                "stdout",
                                "--simple-log"});
        // Tells that the process has started, not that it listens already.
        isRunning = server_.waitForStarted();
    }
    ~LocalRelay() {
        // Asks it to stop, and kills it if it hasn't within three seconds. The last wait collects
        // the killed process before QProcess is destroyed.
        server_.terminate();
        if (!server_.waitForFinished(3000)) server_.kill();
        server_.waitForFinished(1000);
    }

    quint16 port = 0;
    bool isRunning = false;

private:
    // Stands before server_ so that it is destroyed after it: the server keeps its user and pid
    // files here.
    QTemporaryDir folder_;
    QProcess server_;
};

}  // namespace quillo
