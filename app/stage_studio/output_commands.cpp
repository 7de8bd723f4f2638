// Starts exports for pages, and manages their folders.
#include "base/message.h"
#include "files/project_files.h"
#include "platform/platform.h"
#include "stage_output/options.h"
#include "stage_session/errors.h"
#include "stage_studio/commands.h"
#include "stage_studio/export_folder.h"
#include "stage_studio/render_queue.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

struct ExportArgs {
    std::string folder;  // as shown in the dialog
    JsonValue args;      // arguments for stage_render
};
constexpr auto json_record(ExportArgs*) {
    return json_members("ExportArgs", json_member<&ExportArgs::folder>("folder", Required),
                        json_member<&ExportArgs::args>("args", Required));
}

struct OutputArgs {
    std::string action;
    std::optional<uint64_t> job;
    std::optional<std::string> name;
};
constexpr auto json_record(OutputArgs*) {
    return json_members("OutputArgs", json_member<&OutputArgs::action>("action", Required),
                        json_member<&OutputArgs::job>("jobId", Always),
                        json_member<&OutputArgs::name>("name", Always));
}

ToolResult<std::shared_ptr<StageSession>> session_of(const Caller& caller) {
    if (auto session = caller.find<StageSession>()) return session;
    return fail(no_session_error());
}

ToolResult<void> require(bool holds, std::string_view message) {
    if (holds) return {};
    return fail(shape_error(message));
}

ToolResult<JsonValue> start_export(Caller& caller, const ExportArgs& args) {
    const auto session = TRY(session_of(caller));
    const ExportFolder folder = TRY(current_export_folder(session->projects()));
    if (folder.custom) TRY(check_custom_export_folder(folder.path));
    TRY(require(is_same_folder(folder.path, args.folder),
                "저장 위치가 바뀌었습니다. 내보내기 창을 다시 열어 주세요."));
    TRY(require(is_folder_writable(folder.path), "저장 폴더에 쓸 수 없습니다. 다른 위치를 선택하세요."));
    return stage_render(caller.app, *session, args.args, folder.path);
}

// ---- The file manager

ToolResult<JsonValue> show_in_file_manager(const Caller& caller, const fs::path& path, bool select) {
    std::error_code error;
    if (select) {
        TRY(require(fs::is_regular_file(fs::symlink_status(path, error)),
                    "파일을 찾을 수 없습니다. 이동하거나 삭제했는지 확인하세요."));
    } else {
        TRY(require(fs::is_directory(path, error), "폴더를 찾을 수 없습니다. 저장 위치를 확인하세요."));
    }
    const auto platform = caller.find<Platform>();
    const bool shown = platform && (select ? platform->reveal(path) : platform->open_external(path.string()));
    TRY(require(shown, "파일 관리자에서 저장 위치를 열 수 없습니다."));
    return JsonValue();
}

ToolResult<JsonValue> reveal_export(const Caller& caller, const std::optional<uint64_t>& job) {
    TRY(require(job.has_value(), "작업 번호가 없습니다."));
    const auto entry = render_queue(caller.app)->find(*job);
    TRY(require(entry.has_value(), "내보내기 기록을 찾을 수 없습니다."));
    fs::path file;
    {
        std::lock_guard guard(entry->status->lock);
        TRY(require(entry->status->state == OutputState::Completed, "완료된 영상만 표시할 수 있습니다."));
        file = entry->status->folder / entry->status->name;
    }
    return show_in_file_manager(caller, file, true);
}

ToolResult<JsonValue> open_project_folder(const Caller& caller, const fs::path& projects) {
    std::error_code error;
    fs::create_directories(projects, error);
    TRY(require(!error, io_error_text(error)));
    return show_in_file_manager(caller, projects, false);
}

// ---- The folder for exports

ToolResult<void> check_video_name(const std::string& name) {
    TRY(check_project_relative_path(name));
    const size_t dot = name.rfind('.');
    TRY(require(dot != std::string::npos, "파일 확장자를 확인하세요."));
    const std::string extension = name.substr(dot);
    const bool known = extension == ".mp4" || extension == ".mov" || extension == ".gif" ||
                       extension == ".webm" || extension == ".m4a" || extension == ".wav" ||
                       extension == ".png" || extension == ".html";
    return require(known && is_output_name(name, extension), "짧은 영상 이름을 지정하세요.");
}

ToolResult<bool> export_name_taken(const fs::path& folder, const std::string& name) {
    std::error_code error;
    const fs::file_status status = fs::symlink_status(folder / name, error);
    TRY(require(!error || status.type() == fs::file_type::not_found, io_error_text(error)));
    return fs::exists(status);
}

// Returns the first free name, such as "clip (2).mp4", or null if the given one is free.
ToolResult<JsonValue> suggest_name(const fs::path& folder, const std::string& name) {
    TRY(check_video_name(name));
    if (!TRY(export_name_taken(folder, name))) return JsonValue();
    const size_t dot = name.rfind('.');
    for (int number = 2; number <= 10000; ++number) {
        const std::string ending = fill(" ({}){}", number, std::string_view(name).substr(dot));
        // The names of exports have a limited length in bytes.
        size_t end = std::min(dot, max_output_name - ending.size());
        while ((name[end] & 0xC0) == 0x80) --end;  // not within a character
        const std::string other = name.substr(0, end) + ending;
        if (!TRY(export_name_taken(folder, other))) return other;
    }
    return fail(shape_error("다른 파일 이름을 지정하세요."));
}

ToolResult<JsonValue> folder_info(const fs::path& projects, const std::optional<std::string>& name) {
    const ExportFolder folder = TRY(current_export_folder(projects));
    const bool unavailable = folder.custom && !check_custom_export_folder(folder.path);
    JsonValue suggestion;
    if (name && !unavailable) suggestion = TRY(suggest_name(folder.path, *name));
    return JsonValue::Object{
        {"custom", folder.custom},      {"folder", folder.path.native()},
        {"project", projects.native()}, {"suggestion", std::move(suggestion)},
        {"unavailable", unavailable},
    };
}

// Returns false if the user cancelled.
ToolResult<bool> choose_folder(const Caller& caller, const fs::path& setting) {
    FileQuestion question = {
        .title = "영상 내보내기 폴더 선택", .kind = FileQuestion::Folder, .window = caller.window};
    std::error_code error;
    if (auto custom = read_export_folder_setting(setting); custom && fs::is_directory(*custom, error)) {
        question.folder = *custom;
    }
    const auto platform = caller.find<Platform>();
    const std::vector<fs::path> chosen =
        platform ? platform->ask_for_files(question) : std::vector<fs::path>();
    if (chosen.empty()) return false;
    const fs::path folder = fs::canonical(chosen.front(), error);
    TRY(require(!error, io_error_text(error)));
    TRY(check_custom_export_folder(folder));
    TRY(require(is_folder_writable(folder), "선택한 폴더에 쓸 수 없습니다."));
    TRY(write_export_folder_setting(setting, folder));
    return true;
}

ToolResult<JsonValue> act_on_output(const Caller& caller, const OutputArgs& args) {
    const fs::path projects = TRY(session_of(caller))->projects();
    if (args.action == "reveal") return reveal_export(caller, args.job);
    if (args.action == "project") return open_project_folder(caller, projects);
    const fs::path setting = TRY(export_folder_setting_path());
    if (args.action == "open")
        return show_in_file_manager(caller, TRY(current_export_folder(projects)).path, false);
    if (args.action == "choose" && !TRY(choose_folder(caller, setting))) return JsonValue();
    if (args.action == "reset") TRY(write_export_folder_setting(setting, {}));
    TRY(require(args.action == "info" || args.action == "choose" || args.action == "reset",
                "알 수 없는 폴더 작업입니다."));
    return folder_info(projects, args.name);
}

Answer<JsonText> stage_export(Caller& caller, const ExportArgs& args) {
    return JsonText{json_text(TRY(start_export(caller, args)))};
}

Answer<JsonText> stage_output(Caller& caller, const OutputArgs& args) {
    return JsonText{json_text(TRY(act_on_output(caller, args)))};
}

constexpr CommandRow rows[] = {
    row<stage_export>("stage_export"),
    row<stage_output>("stage_output"),
};

}  // namespace

const std::span<const CommandRow> stage_output_commands = rows;

}  // namespace app
