#pragma once

#include <QObject>

#include "platform/channels/method_channel.h"

namespace quillo {

class DocumentActions;

/// Opens the files and folders that the user drops on a window of the app.
class FileDropService final : public QObject {
public:
    /// Its parent must end before the messenger.
    FileDropService(platform::Messenger& messenger, DocumentActions& documents, QObject* parent);

private:
    platform::MethodChannel channel_;
};

}  // namespace quillo
