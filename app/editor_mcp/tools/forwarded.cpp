// Tools that the editor's page carries out, in the same way as its buttons.
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/output.h"
#include "editor_mcp/tools/tools.h"
#include "files/chosen_files.h"
#include "stage_session/session.h"

namespace app {

using namespace stage;

namespace {

// which actions store a version first: none, only those listed, or all others
enum class Version : uint8_t { Never, Only, Except };
// How one tool is passed on: its time limit and the rule by which it stores a version first.
struct Forwarded {
    std::string_view name;
    int seconds;  // how long the page may take
    Version version;
    // Read according to version: with Only these are the actions that store one, with Except those
    // that don't.
    std::initializer_list<std::string_view> actions = {};

    // Stores a version if being listed agrees with the rule. For make_versions, "resize" is listed
    // and the rule is Only, so it does. For manage_sound, "list" is listed but the rule is Except,
    // so it doesn't, while an action that isn't listed does.
    bool keeps_version(std::string_view action) const {
        return version != Version::Never &&
               (std::ranges::count(actions, action) > 0) == (version == Version::Only);
    }
};
// Reading actions are the exceptions here, so an action new to an Except tool stores a version
// until it is listed. The empty name for run_command covers a call without a command.
const Forwarded tools[] = {
    {"edit_timeline", 60, Version::Except, {"lanes", "transitions"}},
    {"edit_module_code", 60, Version::Only, {"save"}},
    {"make_versions", 300, Version::Only, {"resize"}},
    {"manage_brand", 60, Version::Only, {"apply"}},
    {"manage_captions", 600, Version::Except, {"find_cuts", "transcript"}},
    {"manage_media", 300, Version::Except, {"list"}},
    {"manage_project", 60, Version::Only, {"settings", "build_from_video"}},
    {"manage_sound",
     600,
     Version::Except,
     {"list", "cues", "beats", "voices", "recipes", "favorite", "generate", "save_recipe"}},
    {"render_video", 60, Version::Never},
    {"run_command", 60, Version::Except, {""}},
    {"use_template", 600, Version::Never},
};
// Replaces the 60 seconds of manage_project for build_from_video alone.
constexpr int building_seconds = 600;

std::string action_of(const JsonValue& args) {
    return std::string(text_at(args, {"action"}, text_at(args, {"command"})));
}

// Derives the accepted extensions from the action and format. A still is settled first, so its
// format isn't looked at. "audio" isn't an extension itself and becomes m4a or wav; other formats
// are used as they are.
OutputRule output_rule(const JsonValue& args, std::string_view action) {
    if (action == "still") return {.extension = "png", .alternatives = {"jpg", "jpeg"}};
    const std::string_view format = text_at(args, {"format"}, "mp4");
    // A cover needs both the flag and a frame to take it from, and below it counts for mp4 only.
    const bool has_cover = flag_at(args, {"cover_file"}) && json_at(args, {"cover_frame"}) != JsonValue();
    if (format == "audio") return {.extension = "m4a", .alternatives = {"wav"}};
    return {.extension = format, .has_cover = format == "mp4" && has_cover};
}

// Chooses the output file, to which the page may then write.
EditorToolAnswer<void> settle_output(App& app, JsonValue& args, std::string_view action) {
    const OutputRule rule = output_rule(args, action);
    const OpenScene open = TRY(open_scene(app));
    const auto file = TRY(checked_output_path(args, rule, *open.composition));
    // The page gets the checked path in place of the given one, so it writes to the same file that
    // is noted here.
    if (const auto chosen = app.state.find<ChosenFiles>()) chosen->add(file);
    (*args.get<JsonValue::Object>())["path"] = file.string();
    return {};
}

// Exports several films into one folder. The page gets the names that exist there, so that it replaces
// nothing.
EditorToolAnswer<void> settle_folder(JsonValue& args) {
    const std::filesystem::path folder(text_at(args, {"folder"}));
    // A relative path would depend on the folder the app was started from.
    if (!folder.is_absolute()) return fail(std::string("folder 는 절대 경로여야 해요"));
    JsonValue::Array taken;
    std::error_code error;
    // The error_code forms report a failure instead of throwing, and the loop stops at the first
    // one. Names that aren't UTF-8 are left out, as JSON text can't hold them.
    for (std::filesystem::directory_iterator at(folder, error), end; !error && at != end; at.increment(error))
        if (std::string name = at->path().filename(); is_utf8(name)) taken.push_back(std::move(name));
    // A folder that doesn't exist yet is fine and simply has no names taken.
    if (error && error != std::errc::no_such_file_or_directory)
        return fail(fill("폴더를 열지 못했어요: {}", error.message()));
    (*args.get<JsonValue::Object>())["taken"] = std::move(taken);
    return {};
}

// The tools for layered films name files from their folder on, such as "exports/intro.mp4".
void settle_media(App& app, JsonValue& args) {
    const auto session = app.state.find<StageSession>();
    // Without a session the text stays as it is. An absolute path stays too, since joining it to a
    // folder yields the path itself.
    const auto settle = [&](JsonValue& path) {
        const auto* text = path.get<std::string>();
        if (session && text && !text->empty()) path = (session->projects() / *text).string();
    };
    JsonValue::Object& members = *args.get<JsonValue::Object>();
    if (JsonValue* path = members.get("path")) settle(*path);
    // Entries that aren't text are passed on unchanged.
    if (JsonValue* paths = members.get("paths"); paths && paths->get<JsonValue::Array>())
        for (JsonValue& path : *paths->get<JsonValue::Array>()) settle(path);
}

}  // namespace

// The views point to literals in the table, so they stay valid.
std::vector<std::string_view> forwarded_tool_names() {
    std::vector<std::string_view> names;
    for (const Forwarded& tool : tools) names.push_back(tool.name);
    return names;
}

// Takes args by value because the settle functions rewrite them for the page. They run before a
// version is stored, so a refused path leaves no needless version behind.
EditorToolReply forward_editor_tool(App& app, std::string_view name, JsonValue args) {
    const auto* tool = std::ranges::find(tools, name, &Forwarded::name);
    if (tool == std::end(tools)) return fail(fill("{} 도구를 실행할 수 없어요", name));
    // A copy of its own: args are moved into the request, and the summary still needs the action
    // afterwards.
    const std::string action = action_of(args);
    if (name == "render_video" && (action == "start" || action == "still"))
        TRY(settle_output(app, args, action));
    if (name == "make_versions" && action == "export") TRY(settle_folder(args));
    if (name == "manage_media") settle_media(app, args);
    // For this tool the command counts, not the action.
    const std::string_view versioned =
        name == "run_command" ? text_at(args, {"command"}) : std::string_view(action);
    if (tool->keeps_version(versioned)) {
        const OpenScene open = TRY(open_scene(app));
        // Stored before the request, while the scene is still without the page's changes.
        if (!open.is_blank) snapshot_before_ai_edit(app, open.view.active_job_id, open.composition.get());
    }
    const bool builds = name == "manage_project" && action == "build_from_video";
    const int seconds = builds ? building_seconds : tool->seconds;
    const JsonValue answer =
        TRY(editor_mcp_rpc(app, "editor_tool", JsonValue::Object{{"tool", name}, {"args", std::move(args)}},
                           std::chrono::seconds(seconds)));
    return editor_tool_text_result(answer,
                                   action.empty() ? std::string(name) : fill("{} · {}", name, action));
}

}  // namespace app
