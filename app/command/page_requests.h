// What the program asks of its pages: they answer each "editor-mcp://rpc" with one command.
#pragma once

#include <chrono>
#include <condition_variable>

#include "command/command.h"

namespace app {

using PageReply = stage::Result<stage::JsonValue, std::string>;

// One value or failure, for the thread that waits for it.
class RpcReplySlot {
  public:
    void put(PageReply reply);
    std::optional<PageReply> wait(std::chrono::seconds time);

  private:
    std::mutex lock_;
    std::condition_variable filled_;
    std::optional<PageReply> reply_;
};

// The requests that wait, by their ids. Whoever takes one out answers it or gives it up.
class RpcPendingTable {
  public:
    std::string add(std::shared_ptr<RpcReplySlot> slot);
    std::shared_ptr<RpcReplySlot> take(const std::string& id);

  private:
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<RpcReplySlot>> slots_;
};

// Waits for the page that is open, so never on the main thread.
PageReply editor_mcp_rpc(App& app, std::string_view action, stage::JsonValue params,
                         std::chrono::seconds time);

extern const std::span<const CommandRow> page_reply_commands;

// Milliseconds since 1970; 0 before that.
uint64_t unix_time_ms();
// The same, but never one time twice: for what is named after it.
uint64_t unique_ms();

}  // namespace app
