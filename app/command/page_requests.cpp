/*
 * Turns an event for the pages and the command that answers it into one blocking call.
 * editor_mcp_rpc files a slot under a new id, emits the event with that id and sleeps on the slot,
 * until the page's command takes the slot out by its id and fills it.
 */
#include "command/page_requests.h"

#include <atomic>

#include "base/message.h"

namespace app {

using namespace stage;

uint64_t unix_time_ms() {
    using namespace std::chrono;
    // Negative times are raised to 0 before the cast, which would turn them into huge numbers.
    return uint64_t(
        std::max<int64_t>(0, duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count()));
}

uint64_t unique_ms() {
    static std::atomic<uint64_t> last = 0;
    uint64_t before = last, now;
    // If the last number was 1000 and the clock still says 1000, this gives 1001. When another
    // thread was quicker, the exchange reloads `before` and the number is worked out again.
    do now = std::max(unix_time_ms(), before + 1);
    while (!last.compare_exchange_weak(before, now));
    return now;
}

void RpcReplySlot::put(PageReply reply) {
    std::lock_guard guard(lock_);
    reply_ = std::move(reply);
    filled_.notify_all();
}

std::optional<PageReply> RpcReplySlot::wait(std::chrono::seconds time) {
    std::unique_lock guard(lock_);
    // The condition is checked before sleeping too, so a reply that was put before the wait isn't
    // missed.
    filled_.wait_for(guard, time, [&] { return reply_.has_value(); });
    return std::move(reply_);
}

std::string RpcPendingTable::add(std::shared_ptr<RpcReplySlot> slot) {
    // The counter keeps ids apart that are made within the same millisecond.
    static std::atomic<uint64_t> rpc_request_counter = 1;
    std::string id = fill("mcp_rpc_{}_{}", unix_time_ms(), rpc_request_counter++);
    std::lock_guard guard(lock_);
    slots_[id] = std::move(slot);
    return id;
}

std::shared_ptr<RpcReplySlot> RpcPendingTable::take(const std::string& id) {
    std::lock_guard guard(lock_);
    // Found and removed in one step, so only one caller can get the slot.
    auto node = slots_.extract(id);
    return node ? std::move(node.mapped()) : nullptr;
}

namespace {

std::shared_ptr<RpcPendingTable> pending_table(App& app) {
    if (auto table = app.state.find<RpcPendingTable>()) return table;
    app.state.manage(std::make_shared<RpcPendingTable>());
    // Looked up again because another thread may have added its table first, and then that one
    // counts.
    return app.state.find<RpcPendingTable>();
}

// Answers that come late or twice are ignored.
Answer<void> editor_mcp_rpc_reply(Caller& caller, std::string id, bool ok, std::optional<JsonValue> data,
                                  std::optional<std::string> error) {
    const auto slot = pending_table(caller.app)->take(id);
    if (!slot) return {};
    if (ok) {
        slot->put(data ? *std::move(data) : JsonValue(JsonValue::Object()));
    } else {
        slot->put(fail(error.value_or("프론트엔드 에디터 실행 오류")));
    }
    return {};
}

constexpr CommandRow rows[] = {
    row<editor_mcp_rpc_reply, "reqId", "ok", "data", "error">("editor_mcp_rpc_reply")};

}  // namespace

const std::span<const CommandRow> page_reply_commands = rows;

PageReply editor_mcp_rpc(App& app, std::string_view action, JsonValue params, std::chrono::seconds time) {
    const auto table = pending_table(app);
    const auto slot = std::make_shared<RpcReplySlot>();
    const std::string id = table->add(slot);  // added first, since the answer may be quick
    app.events.emit(
        "editor-mcp://rpc",
        json_text(JsonValue::Object{{"action", action}, {"params", std::move(params)}, {"req_id", id}}));
    if (auto reply = slot->wait(time)) return *std::move(reply);
    // Removes the entry of a request that nobody waits for any more, so a later answer finds no
    // slot.
    table->take(id);
    return fail(std::string(
        "Mivex 데스크탑 에디터 창에서 응답 시간이 초과되었어요. 앱 창이 열려 있는지 확인해 주세요."));
}

}  // namespace app
