// What an answer is made of, one event after another. Each is kept before it is shown, so that nothing that a
// person has seen is lost when the page or the program ends.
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

// The payload has "run_id" and "kind". Pages get it with its number in the order of events, "seq", or with
// "storage_error". `store` may be nullptr.
void record_chat_event(App& app, ChatEventStore* store, stage::JsonValue::Object payload);

}  // namespace app
