// Antigravity prints each step of its work several times while it makes progress. It saves pictures from its
// tools as files and prints only their names.
#include "agent_chat/lines/parts.h"
#include "base/files.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view picture_folder = "/.gemini/antigravity-cli/brain/";
// 20 * 1024 * 1024 = 20,971,520 bytes, passed to read_file as the limit for one picture.
constexpr uint64_t max_picture = 20 << 20;

// The agent's own notes aren't shown.
bool is_hidden(std::string_view path) {
    return path.contains("/mcp/mivex-editor/") || path.contains(picture_folder);
}

// Gives an empty type for other endings, which read_picture takes as a refusal. The comparison is
// case-sensitive, so ".PNG" isn't accepted.
std::string_view picture_type(const fs::path& file) {
    const std::string ending = file.extension();
    return ending == ".png"                        ? "image/png"
           : ending == ".jpg" || ending == ".jpeg" ? "image/jpeg"
           : ending == ".webp"                     ? "image/webp"
                                                   : "";
}

// A tool's text may name any file. Only pictures within the agent's own folder are shown, even if links lead
// elsewhere.
std::optional<std::string> read_picture(std::string_view path, const fs::path& home) {
    const std::string_view type = picture_type(fs::path(path));
    // These checks need only the text of the path, so most names are turned down before the disk
    // is touched.
    if (type.empty() || !path.contains(picture_folder) || path.contains("..")) return {};
    std::error_code error, home_error;
    // Resolves links on both sides, so that the comparison below sees where the file really is. It
    // fails for a file that doesn't exist.
    const fs::path file = fs::canonical(path, error), own = fs::canonical(home, home_error);
    // Compares whole path components: the file is below home only if every component of home was
    // matched. So /home/ab/x.png isn't taken to be inside /home/a, as a comparison of plain text
    // would have it.
    if (error || home_error || std::ranges::mismatch(own, file).in1 != own.end()) return {};
    const auto bytes = read_file(file, max_picture);
    if (!bytes) return {};
    return fill("data:{};base64,{}", type, base64_text(*bytes));
}

// Removes lines that name pictures from the text, and loads these pictures.
void take_pictures(ToolContent& content, const fs::path& home) {
    constexpr std::string_view begin = "[Resource offloaded to file://", end = "]";
    std::string kept;
    bool is_first = true;
    for (std::string_view rest = content.text; !rest.empty();) {
        const size_t line_end = rest.find('\n');
        std::string_view line = rest.substr(0, line_end);
        // The last line may have no line break. Without the check, npos + 1 would wrap to 0,
        // nothing would be removed and the loop would never end.
        rest.remove_prefix(line_end == rest.npos ? rest.size() : line_end + 1);
        if (line.ends_with('\r')) line.remove_suffix(1);
        std::string_view name = trim_white_space(line);
        // Being longer than the opening guarantees that the closing bracket isn't part of it, so
        // both can be cut off.
        if (name.size() > begin.size() && name.starts_with(begin) && name.ends_with(end)) {
            name.remove_prefix(begin.size());
            name.remove_suffix(end.size());
            if (auto picture = read_picture(name, home)) content.images.push_back(*std::move(picture));
            // The line is dropped even if its picture couldn't be loaded, so the person never sees
            // the bare file name.
            continue;
        }
        // Line breaks go between kept lines only: "a", a picture line and "b" become "a\nb". A
        // flag is used because a first line that is empty must still be followed by a break.
        if (!std::exchange(is_first, false)) kept += '\n';
        kept += line;
    }
    // Assigned only now, as rest, line and name are views into the old text.
    content.text = std::move(kept);
}

// Sends a tool event for each printed stage of a step that isn't hidden, but tool_done only once
// the state is ERROR or DONE.
void read_tool(AgentStreamState& state, const JsonValue& step) {
    const JsonValue& info = json_at(step, {"tool_info"});
    std::string_view name = text_at(info, {"name"}, text_at(step, {"tool_name"}, "tool"));
    const JsonValue* args = &json_at(info, {"parameters"});
    if (name == "call_mcp_tool") {
        // The real tool and its arguments are nested in the parameters of this general call. The
        // name has to be read before args moves on to the inner arguments.
        name = text_at(*args, {"ToolName"}, name);
        args = &json_at(*args, {"Arguments"});
    } else if (is_hidden(text_at(*args, {"Path"}))) {
        return;
    }
    // Stays the same while a step is printed again, so its events can be matched: conversation "c"
    // and step 3 give "c:3".
    const std::string id =
        fill("{}:{}", text_at(step, {"conversation_id"}), json_text(json_at(step, {"step_index"})));
    emit_tool_call(state, id, name, *args);
    const std::string_view progress = text_at(step, {"state"});
    if (progress == "ERROR") {
        const auto text = text_at(info, {"error", "message"}, text_at(info, {"output"}, tool_failed));
        emit_tool_done(state, id, false, {std::string(text), {}});
    } else if (progress == "DONE") {
        ToolContent content = tool_result_content(json_at(info, {"output"}));
        take_pictures(content, state.home);
        emit_tool_done(state, id, true, std::move(content));
    }
}

void read_text(AgentStreamState& state, const JsonValue& step) {
    const std::string_view text = text_at(step, {"text_delta"});
    if (text.empty()) return;
    const auto* index = json_at<uint64_t>(step, {"step_index"});
    const std::optional<uint64_t> at = index ? std::optional(*index) : std::nullopt;
    // Deltas of one step share a single text_start: steps 4, 4, 5 start two texts. A delta without
    // an index equals the initial empty text_step, so it starts none if no numbered step came
    // before.
    if (at != state.text_step) {
        state.text_step = at;
        state.emit("text_start", {});
    }
    emit_text_delta(state, text);
}

void read_result(AgentStreamState& state, const JsonValue& result) {
    state.finished = true;
    keep_usage(state, json_at(result, {"usage"}), "cache_read_tokens");
    if (text_at(result, {"status"}) == "SUCCESS") return;
    // The response is used only if there is no error text at all. An error of "" is still a text,
    // so it leads to the general message below.
    const auto text = text_at(result, {"error"}, text_at(result, {"response"}));
    state.error = text.empty() ? "Antigravity CLI 실행에 실패했어요" : text;
}

}  // namespace

void read_agy_line(AgentStreamState& state, const JsonValue& line) {
    const std::string_view event = text_at(line, {"event"});
    const JsonValue& step = json_at(line, {"step_update"});
    // Stays empty for other events, so neither step reader runs for them.
    const std::string_view type = event == "step_update" ? text_at(step, {"step_type"}) : "";
    if (event == "init") state.session_id = text_at(line, {"conversation_id"});
    if (type == "tool") read_tool(state, step);
    if (type == "agent_response") read_text(state, step);
    if (event == "result") read_result(state, json_at(line, {"result"}));
}

}  // namespace app
