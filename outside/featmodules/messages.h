// The way of messages out of the plug-ins. Their callback has no argument for a context, so there
// is one receiver in the process.

#pragma once

#include <functional>

using MessageReceiver = std::function<void(const char* featureId, const char* json, bool visible)>;

// The callback of every plug-in (FeatMessageCallback).
void PushMessage(const char* featureId, const char* json, bool visible);

// Replaces the receiver; empty: none. Returns when the earlier one runs no more.
void ReceiveMessages(MessageReceiver receiver);
