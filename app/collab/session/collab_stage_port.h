#pragma once

#include <vector>

#include <QByteArray>

#include "app/base/task.h"
#include "app/collab/transport/collab_service.h"

namespace quillo {

/// What a live session needs of the open documents and of the stage.
class CollabStagePort {
public:
    virtual ~CollabStagePort() = default;

    struct Lent {
        QString delivery{};
        std::vector<QString> props{};  // deliveries, too
        RigFrameSource frames{};
    };
    /// Sends the project to bring, with its props, to another user. Throws CollabError.
    virtual Task<Lent> lend(QString recipient) = 0;
    /// The live state of that project; empty while there is none to bring.
    virtual RigFrameSource liveState() = 0;

    /// Puts a runtime model on the stage and gives its item. Throws what is wrong with it.
    virtual Task<qint64> show(QByteArray runtime, QString name) = 0;
    virtual void remove(qint64 item) = 0;
    /// Has an item that was just shown play those of the clips that loop: they run since before it came.
    virtual void beginLoops(qint64 item, const std::vector<ClipRequest>& started) = 0;
    /// Nothing for an item that the artist took away.
    virtual void drive(qint64 item, const LiveDriveRequest& request) = 0;
};

/// Why a step of a live session wasn't possible, in words for the artist.
class CollabError : public std::runtime_error {
public:
    explicit CollabError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

}  // namespace quillo
