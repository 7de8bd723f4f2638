// Requests from the program to its pages. Pages answer each event "editor-mcp://rpc" with a command.
#pragma once

#include <chrono>
#include <condition_variable>

#include "command/command.h"

namespace app {

using PageReply = stage::Result<stage::JsonValue, std::string>;

// Hands one answer or failure to the thread that waits for it.
class RpcReplySlot {
  public:
    void put(PageReply reply);
    std::optional<PageReply> wait(std::chrono::seconds time);

  private:
    std::mutex lock_;
    std::condition_variable filled_;
    std::optional<PageReply> reply_;
};

// The waiting requests by id. Whoever takes one out must answer it or give it up.
class RpcPendingTable {
  public:
    std::string add(std::shared_ptr<RpcReplySlot> slot);
    std::shared_ptr<RpcReplySlot> take(const std::string& id);

  private:
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<RpcReplySlot>> slots_;
};

// Waits for the open page, so it must never be called on the main thread.
PageReply editor_mcp_rpc(App& app, std::string_view action, stage::JsonValue params,
                         std::chrono::seconds time);

extern const std::span<const CommandRow> page_reply_commands;

// Milliseconds since 1970, or 0 if the clock is set before that.
uint64_t unix_time_ms();
// Like unix_time_ms, but never returns the same number twice, for things that are named after it.
uint64_t unique_ms();

}  // namespace app
