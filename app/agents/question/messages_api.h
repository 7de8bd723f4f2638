// Sends questions directly to a model's service, without an agent.
#pragma once

#include <functional>

#include "agents/question/one_shot.h"
#include "backend/http.h"

namespace app {

// Sends a body to "/v1/messages". The error is the system's text.
stage::Result<HttpReply, std::string> post_message(const HttpHeaders& headers, const std::string& body);

struct MessagesApi {
    std::string key;
    std::function<stage::Result<HttpReply, std::string>(const HttpHeaders& headers, const std::string& body)>
        post = post_message;
};

AgentAnswer ask_messages_api(const MessagesApi& api, const OneShotJob& job, AiUsage& usage);

}  // namespace app
