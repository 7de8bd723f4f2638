// A service on the loopback interface for tests, which gives prepared answers and records all requests.
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <mutex>

#include "base/message.h"
#include "base/text/number_text.h"
#include "system/loopback.h"

namespace app {

struct StandInAnswer {
    int status = 200;
    std::string body = {};
    std::string headers = {};  // each ends with a line end
    size_t missing = 0;        // bytes that are announced but never sent
};

class StandInService {
  public:
    StandInService() {
        auto started = LoopbackServer::start(0, [this](HttpConnection& peer) { serve(peer); });
        EXPECT_TRUE(started);
        server_ = *std::move(started);
    }
    std::string address() const { return stage::fill("http://127.0.0.1:{}", server_->port()); }

    // Sets the answer for "METHOD /path". All other requests get 404.
    void answer(const std::string& request, StandInAnswer answer) {
        std::lock_guard guard(lock_);
        answers_[request] = std::move(answer);
    }
    struct Asked {
        std::string request;  // "METHOD /path"
        HttpHead head;
        std::string body;
        std::string header(std::string_view name) const {
            const std::string* value = head.find(name);
            return value ? *value : "";
        }
    };
    // Returns the requests since the last call.
    std::vector<Asked> asked() {
        std::lock_guard guard(lock_);
        return std::exchange(asked_, {});
    }
    std::vector<std::string> requests() {
        std::vector<std::string> requests;
        for (const Asked& each : asked()) requests.push_back(each.request);
        return requests;
    }

  private:
    void serve(HttpConnection& peer) {
        const auto head = peer.read_head(65536, std::chrono::seconds(5));
        if (!head) return;
        const std::string* length = head->find("content-length");
        const auto body = peer.read(length ? size_t(stage::parse_integer(*length).value_or(0)) : 0);
        const std::string request = head->method + " " + head->target;
        StandInAnswer answer{.status = 404};
        {
            std::lock_guard guard(lock_);
            asked_.push_back({request, *head, body.value_or("")});
            if (const auto at = answers_.find(request); at != answers_.end()) answer = at->second;
        }
        peer.write(stage::fill("HTTP/1.1 {} -\r\nContent-Length: {}\r\nConnection: close\r\n{}\r\n{}",
                               answer.status, answer.body.size() + answer.missing, answer.headers,
                               answer.body));
    }

    std::mutex lock_;
    std::map<std::string, StandInAnswer> answers_;
    std::vector<Asked> asked_;
    std::unique_ptr<LoopbackServer> server_;  // must be destroyed first
};

}  // namespace app
