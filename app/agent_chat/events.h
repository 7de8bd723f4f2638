// The events that make up an answer. Each is stored before it is shown, so that nothing a person has seen is
// lost when the page or the program ends.
#pragma once

#include "agent_chat/store.h"
#include "base/json/value.h"
#include "command/command.h"

namespace app {

struct ChatEventStore {
    std::string chat;
    Database database;
};
stage::Result<ChatEventStore, std::string> open_event_store(const std::string& chat);

// The payload has "run_id" and "kind". Pages get it with "seq", its number in the order of events, or with
// "storage_error". `store` may be null.
void record_chat_event(App& app, ChatEventStore* store, stage::JsonValue::Object payload);

}  // namespace app
