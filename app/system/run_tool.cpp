#include "system/run_tool.h"

#include <vector>

#include "base/message.h"
#include "base/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_lines = 8;

std::string last_lines(std::string_view text) {
    std::vector<std::string_view> lines;
    for (size_t at = 0; at < text.size();) {
        std::string_view line = text.substr(at, text.find('\n', at) - at);
        at += line.size() + 1;
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (!is_all_white_space(line)) lines.push_back(line);
    }
    std::string last;
    for (size_t i = lines.size() - std::min(lines.size(), max_lines); i < lines.size(); ++i) {
        last += (last.empty() ? "" : "\n") + std::string(lines[i]);
    }
    return last;
}

}  // namespace

Result<std::string, std::string> run_tool_capture(ChildCommand command, std::string_view label) {
    command.output = true;
    const auto run = run_child(std::move(command));
    if (!run) return fail(fill("{}을(를) 실행하지 못했어요: {}", label, run.error().message()));
    if (run->exit.succeeded()) return to_utf8(run->output);
    return fail(fill("{} 실패\n{}", label, last_lines(to_utf8(run->exit.error_text))));
}

}  // namespace app
