#include <sys/stat.h>

#include <cmath>
#include <future>

#include "base/files.h"
#include "base/json/record.h"
#include "files/asset_probe.h"
#include "files/asset_use.h"
#include "files/folder_lists.h"
#include "files/project_files.h"
#include "platform/platform.h"
#include "stage-doc/command/read.h"
#include "stage_mcp/step_names.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/arguments.h"
#include "stage_mcp/tools/check_edit.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

std::string joined(std::string_view folder, const std::string& name) {
    return folder.empty() ? name : std::string(folder) + "/" + name;
}

bool has_length(const ListedAsset& asset) {
    return asset.kind == AssetKind::Video || asset.kind == AssetKind::Audio;
}

// Also opens films and sounds, to find out their length or what is wrong with them.
JsonValue describe_asset(const fs::path& projects, std::string_view folder, const ListedAsset& asset) {
    const std::string path = joined(folder, asset.name);
    JsonValue::Object entry = {{"kind", asset.kind ? asset_kind_names[size_t(*asset.kind)] : "folder"},
                               {"path", path},
                               {"size_bytes", asset.size ? JsonValue(*asset.size) : JsonValue()},
                               {"duration", nullptr}};
    if (!has_length(asset)) return entry;
    auto check = [&]() -> ToolResult<std::optional<double>> {
        return verify_asset_content(TRY(resolve_project_asset_path(projects, path, *asset.kind)),
                                    *asset.kind);
    };
    if (auto duration = check(); !duration) {
        entry["problem"] = std::move(duration).error().json;
    } else if (*duration && std::isfinite(**duration)) {
        entry["duration"] = **duration;
    }
    return entry;
}

ToolResult<std::string> read_folder(const JsonValue* folder) {
    if (!folder) return std::string();
    if (const std::string* text = folder->get<std::string>()) return *text;
    return fail(unsafe_folder_error());
}

ToolResult<JsonValue> stage_assets(ToolCall& call) {
    const Paging paging = TRY(read_paging(call.args));
    const std::string folder = TRY(read_folder(call.arg("folder")));
    const fs::path& projects = call.session.projects();
    const std::vector<ListedAsset> assets = TRY(list_project_assets(projects, folder));
    const size_t begin = std::min<uint64_t>(paging.offset, assets.size());
    const size_t end = std::min<uint64_t>(paging.end(), assets.size());
    // ffmpeg reads several files at once, as many as its limiter allows.
    std::vector<std::future<JsonValue>> entries;
    for (size_t at = begin; at < end; ++at) {
        entries.push_back(std::async(has_length(assets[at]) ? std::launch::async : std::launch::deferred,
                                     [&, at] { return describe_asset(projects, folder, assets[at]); }));
    }
    JsonValue::Array files;
    for (std::future<JsonValue>& entry : entries) files.push_back(entry.get());
    return JsonValue::Object{{"files", std::move(files)},
                             {"total", assets.size()},
                             {"next_offset", next_offset(end, assets.size())}};
}

struct ImportInput {
    uint64_t base_revision = 0;
    std::optional<std::string> path, family, id, name;
    bool pick = false;
};
constexpr auto& text_or_none = or_null<json_form<std::string>>;
constexpr auto json_record(ImportInput*) {
    return json_members("Input", json_member<&ImportInput::base_revision>("base_revision", Required),
                        json_member<&ImportInput::path>("path", Sparse, text_or_none),
                        json_member<&ImportInput::family>("family", Sparse, text_or_none),
                        json_member<&ImportInput::id>("id", Sparse, text_or_none),
                        json_member<&ImportInput::name>("name", Sparse, text_or_none),
                        json_member<&ImportInput::pick>("pick", Sparse));
}

// The file to be registered. If it comes from outside, this is its copy.
struct Source {
    std::string path;  // within the folder of films
    AssetKind kind = {};
    fs::path file = {};  // where it is at the moment
    std::optional<StagedFile> copy = {};
};

ToolError choice_error() {
    return shape_error("path 또는 pick=true 중 하나만 지정하세요. name은 pick에만 씁니다.");
}

ToolResult<Source> find_source(const fs::path& projects, const std::string& path) {
    const std::optional<AssetKind> kind = asset_kind_for_extension(path);
    if (!kind) return fail(shape_error("stage_assets에서 지원하는 원본을 고르세요."));
    const fs::path file = TRY(resolve_project_asset_path(projects, path, *kind));
    if (auto checked = verify_asset_content(file, *kind); !checked)
        return fail(about_file(path, std::move(checked.error())));
    return Source{path, *kind, file};
}

std::string_view extension_of(std::string_view name) {
    const size_t dot = name.rfind('.');
    return dot == name.npos ? std::string_view() : name.substr(dot);
}

ToolResult<std::string> name_of_copy(const fs::path& chosen, const std::optional<std::string>& wanted) {
    const std::string own = chosen.filename().native();
    TRY(check_project_relative_path(wanted.value_or(own)));
    if (!wanted) return own;
    if (extension_of(*wanted) != extension_of(own)) return fail(shape_error("원본의 확장자를 유지하세요."));
    return *wanted;
}

ToolResult<OpenFile> open_chosen(const fs::path& chosen) {
    struct stat info;
    if (::lstat(chosen.c_str(), &info) < 0) return fail(stage_file_error(last_file_error()));
    if (!S_ISREG(info.st_mode) || info.st_nlink != 1) return fail(unsafe_folder_error());
    std::optional<OpenFile> file = TRY(open_project_file_nofollow(chosen));
    if (!file) return fail(unsafe_folder_error());
    return *std::move(file);
}

FileResult<TemporaryFile> copy_into(const fs::path& folder, const OpenFile& from, std::string_view suffix) {
    TemporaryFile copy = TRY(TemporaryFile::create(folder, ".tmp", suffix));
    FileResult<void> written;
    TRY(read_pieces(from, [&](std::string_view piece) {
        if (written) written = copy.write(piece);
    }));
    TRY(written);
    return copy;
}

// Lets the person choose the file, so that an agent can't name any outside the film's folder.
ToolResult<Source> pick_source(App& app, const fs::path& projects, const std::optional<std::string>& wanted) {
    const std::shared_ptr<Platform> platform = app.state.find<Platform>();
    const std::vector<fs::path> chosen =
        platform ? platform->ask_for_files({.title = "새 무대 프로젝트로 복사할 원본 선택"})
                 : std::vector<fs::path>();
    if (chosen.empty()) {
        return fail(
            tool_error("cancelled", "파일 선택이 취소되었습니다.", "사용자가 요청하면 다시 선택하세요."));
    }
    const std::string name = TRY(name_of_copy(chosen.front(), wanted));
    const std::optional<AssetKind> kind = asset_kind_for_extension(name);
    if (!kind) return fail(shape_error("지원하는 글꼴·그림·영상·소리 확장자를 선택하세요."));
    const OpenFile from = TRY(open_chosen(chosen.front()));
    const fs::path folder = TRY(stage_project_write_path(projects, "assets"));
    auto copy = copy_into(folder, from, extension_of(name));
    if (!copy) return fail(stage_file_error(copy.error()));
    if (auto checked = verify_asset_content(copy->path(), *kind); !checked)
        return fail(about_file(name, std::move(checked.error())));
    const fs::path file = copy->path();
    return Source{"assets/" + name, *kind, file, StagedFile{*std::move(copy), folder / name}};
}

ToolResult<Source> choose_source(ToolCall& call, const ImportInput& input) {
    if (input.pick == input.path.has_value() || (!input.pick && input.name)) return fail(choice_error());
    const fs::path& projects = call.session.projects();
    return input.pick ? pick_source(call.app, projects, input.name) : find_source(projects, *input.path);
}

ToolResult<Request> registering(const ImportInput& input, const Source& source) {
    const bool is_font = source.kind == AssetKind::Font;
    if (is_font ? input.id.has_value() : input.family.has_value()) {
        return fail(shape_error("family는 글꼴에, id는 그림·영상·소리에만 씁니다."));
    }
    if (is_font && !input.family) return fail(shape_error("글꼴 이름 family를 지정하세요."));
    JsonValue::Object command = {{"op", is_font ? "add_font" : "add_media"}, {"path", source.path}};
    if (auto checked = check_asset_use(source.file, source.kind); !checked)
        return fail(about_file(source.path, std::move(checked.error())));
    if (is_font) {
        const auto bytes = read_file(source.file);
        if (!bytes) return fail(stage_file_error(bytes.error()));
        command["family"] = TRY(family_in_font(*bytes, *input.family));
    }
    if (!is_font) command["kind"] = asset_kind_names[size_t(source.kind)];
    if (input.id) command["id"] = *input.id;
    const JsonValue::Array commands = {std::move(command)};
    auto request = parse_command_request(
        json_text(JsonValue::Object{{"label", step_name(commands)}, {"commands", commands}}));
    if (!request) return fail(stage_doc_error_reply(request.error(), false));
    return *std::move(request);
}

ToolResult<JsonValue> stage_import(ToolCall& call) {
    const std::string text = json_text(call.args);
    auto read = read_json(*scan_json(text), 0, JsonDialect::Command, json_form<ImportInput>);
    if (!read) return fail(shape_error(read.error().message));
    const ImportInput& input = *read;
    if (const uint64_t current = call.session.snapshot()->revision; current != input.base_revision) {
        return fail(stage_edit_error_json(edit_error::StaleRevision{input.base_revision, current}));
    }
    Source source = TRY(choose_source(call, input));
    Request request = TRY(registering(input, source));
    SessionRequest change;
    if (source.copy) {
        change = session_request::Import{std::move(request), *std::move(source.copy), condition_for(call)};
    } else {
        change = session_request::Edit{std::move(request), condition_for(call)};
    }
    JsonValue reply =
        TRY(stage_session_request(call.app, call.session, input.base_revision, std::move(change)));
    JsonValue::Object asset = {{"kind", asset_kind_names[size_t(source.kind)]},
                               {"path", source.path},
                               {"registered", true},
                               {"copied", input.pick}};
    auto& members = *reply.get<JsonValue::Object>();
    members["asset"] = std::move(asset);
    if (source.kind == AssetKind::Audio) {
        members["hint"] =
            "등록한 소리 ID로 media 레이어를 추가하세요. 전체 프로젝트에 한 번 재생하려면 대신 set_project의 "
            "soundtrack을 사용하세요.";
    }
    return reply;
}

constexpr ToolRow rows[] = {
    {.name = "stage_assets", .run = stage_assets, .too_long = TooLong::NextPage},
    edit_tool("stage_import", stage_import),
};

}  // namespace

const std::span<const ToolRow> stage_asset_tools = rows;

}  // namespace app
