/*
 * Assembles the text for one turn in a fixed order: guidelines, earlier turns, the guide for the
 * surface, then the question. agent_prompt_with_guidelines wraps what agent_prompt_body returns. A
 * resumed agent gets neither guidelines nor earlier turns, as its own conversation holds them.
 * Each optional part brings the blank line behind it, so leaving one out leaves no gap.
 */
#include "agent_chat/prompt.h"

#include "base/message.h"
#include "base/text/unicode.h"
#include "system/embedded.h"

EMBEDDED_FILE(stage_hints, "agent_chat/guide/stage.md")
EMBEDDED_FILE(design_tools, "agent_chat/guide/design.md")
EMBEDDED_FILE(html_component, "agent_chat/guide/html.md")

namespace app {

using namespace stage;

namespace {

std::string_view surface_guide(ChatSurface surface, bool is_resumed) {
    switch (surface) {
        case ChatSurface::App:
            return "";
        case ChatSurface::Stage:
            return embedded::stage_hints();
        case ChatSurface::Design:
            return embedded::design_tools();
        case ChatSurface::Html:
            // Html gets its guide only when a conversation begins, while Stage and Design get
            // theirs again on each turn.
            return is_resumed ? "" : embedded::html_component();
    }
    return "";
}

}  // namespace

std::string agent_image_instruction(const SendRequest& request) {
    if (request.images.empty()) return "";
    std::string list;
    for (const std::string& image : request.images)
        list += stage::fill("{}- {}", list.empty() ? "" : "\n", image);
    return fill("먼저 파일 읽기 도구로 첨부 이미지를 열어 본 다음 답해라.\n{}\n\n", list);
}

std::string agent_prompt_body(const SendRequest& request, bool is_resumed) {
    const std::string_view history = trim_white_space(request.history);
    std::string text;
    if (!is_resumed && !history.empty()) text = fill("<지난_대화>\n{}\n</지난_대화>\n\n", history);
    const std::string_view guide = trim_white_space(surface_guide(request.surface, is_resumed));
    // A guide of nothing but white space counts as none.
    if (!guide.empty()) text += fill("{}\n\n", guide);
    return text + request.prompt;
}

std::string agent_prompt_with_guidelines(const SendRequest& request, bool is_resumed) {
    const std::string body = agent_prompt_body(request, is_resumed);
    return is_resumed ? body : fill("<지침>\n{}\n</지침>\n\n{}", trim_white_space(request.system), body);
}

}  // namespace app
