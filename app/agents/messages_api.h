// Questions to a model's own service, without an agent in between.
#pragma once

#include <functional>

#include "agents/one_shot.h"

namespace app {

struct HttpReply {
    int status = 0;
    std::string reason;  // the status in words
    std::string body;
};
struct MessagesApi {
    std::string key;
    // Sends a body to "/v1/messages"; the error is the system's text.
    using Headers = std::vector<std::pair<std::string, std::string>>;
    std::function<stage::Result<HttpReply, std::string>(const Headers& headers, const std::string& body)>
        post;
};

AgentAnswer ask_messages_api(const MessagesApi& api, const OneShotJob& job, AiUsage& usage);

}  // namespace app
