#include "agent_chat/events.h"

#include <cstdio>

#include "base/message.h"

namespace app {

using namespace stage;

Result<ChatEventStore, std::string> open_event_store(const std::string& chat) {
    Database database = TRY(open_agent_chat_db());
    TRY(database.run("PRAGMA synchronous=NORMAL"));  // otherwise every word would wait for the disk
    return ChatEventStore{chat, std::move(database)};
}

void record_chat_event(App& app, ChatEventStore* store, JsonValue::Object payload) {
    if (store) {
        const std::string* run = payload["run_id"].get<std::string>();
        const auto row = store->database.query(
            "INSERT INTO agent_chat_events(chat, run, event) VALUES (?1, ?2, ?3) RETURNING seq",
            {store->chat, run ? SqlValue(*run) : SqlValue(), json_text(payload)});
        if (row && !row->empty()) {
            payload["seq"] = std::get<int64_t>((*row)[0][0]);
        } else {
            std::fputs(fill("[agent] 대화 진행 기록 실패: {}\n", row ? "" : row.error()).c_str(), stderr);
            payload["storage_error"] = true;
        }
    }
    app.events.emit("agent-chat://event", json_text(payload));
}

}  // namespace app
