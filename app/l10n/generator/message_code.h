#pragma once

#include <string>

#include "app/l10n/generator/message_files.h"

namespace quillo {

/// "PoseMessages" for the topic "pose".
std::string messageClassName(const MessageTopic& topic);

/// The header with the topic's class, a function for each message.
std::string messageHeader(const MessageTopic& topic);

/// The source file with the topic's MessageTable.
std::string messageTableSource(const MessageTopic& topic);

}  // namespace quillo
