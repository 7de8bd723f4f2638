// Reads one JSON request per line and answers each with one line. For tests, benchmarks and bug reports.
#pragma once

#include <condition_variable>
#include <deque>

#include "base/json/value.h"
#include "shell/app.h"

namespace app {

class Driver {
  public:
    // Starts to record what is sent to pages.
    explicit Driver(App& app);

    // {"ok": …} or {"error": …}
    std::string answer(std::string_view line);

  private:
    using Done = stage::Result<std::string, std::string>;  // JSON texts

    Done carry_out(const stage::JsonValue& request);
    Done call(const stage::JsonValue& request);
    Done events(const stage::JsonValue& request);
    Done dialog(const stage::JsonValue& request);
    Done script(const stage::JsonValue& request);
    Done key(const stage::JsonValue& request);
    Done pointer(const stage::JsonValue& request);
    Done copy(const stage::JsonValue& request);
    Done unplug(const stage::JsonValue& request);
    Done picture(const stage::JsonValue& request);
    Done agent_run(const stage::JsonValue& request);
    Done quit(const stage::JsonValue& request);
    Done info(const stage::JsonValue& request);
    Done measure(const stage::JsonValue& request);
    Done shown(const stage::JsonValue& request);

    App& app_;
    std::mutex lock_;
    std::condition_variable heard_;
    std::deque<PageMessage> messages_;  // not yet requested
    size_t pictures_ = 0;               // how many of the messages have pictures
    bool keeps_messages_ = true;
};

}  // namespace app
