/*
 * Answers "dropped" calls on a channel by opening the paths they carry, leaving out empty ones.
 * The reply does not wait for the opening, and the handler keeps a reference to the documents,
 * which must outlive it.
 */
#include "app/shell/file_drop_service.h"

#include "app/shell/documents/document_actions.h"

namespace quillo {

FileDropService::FileDropService(platform::Messenger& messenger, DocumentActions& documents, QObject* parent)
    : QObject(parent), channel_(messenger, QStringLiteral("vantor/drop")) {
    channel_.setHandler([&documents](const platform::MethodCall& call) {
        if (call.method != QLatin1String("dropped")) return platform::MethodReply::notImplemented();
        QStringList paths = call.argument.toStringList();
        paths.removeAll(QString());
        if (!paths.isEmpty()) spawn(documents.openPaths(paths), "FileDropService");
        return platform::MethodReply::success();
    });
}

}  // namespace quillo
