#include "stage_mcp/import_batch.h"

#include <map>

#include "base/json/record.h"
#include "base/message.h"
#include "files/asset_probe.h"
#include "files/batch_files.h"
#include "stage-doc/command/read.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_files = 256, max_commands = 16384;

// ---- The manifest

struct FileEntry {
    std::string path;
    uint64_t size = 0;
    bool operator==(const FileEntry&) const = default;
};
// Edits as they are written: their own reader reads them.
struct WrittenCommands {
    std::string text = "[]";
    size_t count = 0;
    bool operator==(const WrittenCommands&) const = default;
};
struct Manifest {
    uint64_t base_revision = 0;
    std::optional<std::string> label;
    std::optional<bool> snap;
    WrittenCommands commands;
    std::vector<FileEntry> files;
};

bool read_commands(JsonReader& in, uint32_t node, WrittenCommands& commands) {
    if (in.tree[node].kind != JsonKind::Array) return in.wrong_type(node, "a sequence");
    commands = {std::string(in.tree.source(node)), in.tree.count(node)};
    return true;
}
void write_commands(JsonWriter&, const WrittenCommands&) {}  // manifests are only read

constexpr JsonMember file_members[] = {
    json_member<&FileEntry::path>("path", Required),
    json_member<&FileEntry::size>("size", Required),
};
constexpr JsonRecord file_record = {"FileEntry", file_members};
constexpr JsonForm<FileEntry> file_form = record_form<FileEntry>(file_record);
constexpr JsonForm<WrittenCommands> commands_form =
    custom_form<WrittenCommands, read_commands, write_commands>;
constexpr JsonMember manifest_members[] = {
    json_member<&Manifest::base_revision>("base_revision", Required),
    json_member<&Manifest::label>("label", Sparse, or_null<json_form<std::string>>),
    json_member<&Manifest::snap>("snap", Sparse, or_null<json_form<bool>>),
    json_member<&Manifest::commands>("commands", Sparse, commands_form),
    json_member<&Manifest::files>("files", Required, list_of<file_form>),
};
constexpr JsonRecord manifest_record = {"Manifest", manifest_members};
constexpr JsonForm<Manifest> manifest_form = record_form<Manifest>(manifest_record);

ToolResult<Manifest> read_manifest(std::string_view text) {
    auto refuse = [&](std::string_view message, size_t end) {
        return fail(shape_error("manifest를 읽지 못했습니다: " + message_at(message, json_place(text, end))));
    };
    auto tree = scan_json(text);
    if (!tree) return refuse(tree.error().message, tree.error().end);
    auto manifest = read_json(*tree, 0, JsonDialect::Command, manifest_form);
    if (!manifest) return refuse(manifest.error().message, manifest.error().end);
    return *std::move(manifest);
}

ToolError too_large(std::string_view pattern, uint64_t limit) {
    return tool_error("too_large", fill(pattern, limit),
                      "요청을 나누지 말고 파일 크기를 줄이세요. 나누면 실행 취소가 여러 단계가 됩니다.");
}

// ---- The body

// A page that can't send bytes sends them as a list of numbers. As a length its first four characters are
// beyond any manifest.
ToolResult<std::string> bytes_of_list(std::string body) {
    auto json = parse_json(body);
    if (!json) return body;
    const auto* list = json->get<JsonValue::Array>();
    if (!list) return fail(shape_error("본문은 바이트(ArrayBuffer · Uint8Array)여야 합니다."));
    std::string bytes;
    for (const JsonValue& element : *list) {
        const uint64_t* number = element.get<uint64_t>();
        if (!number || *number > 255) return fail(shape_error("본문은 바이트 배열이어야 합니다."));
        bytes += char(*number);
    }
    return bytes;
}

uint64_t manifest_length(std::string_view body) {
    uint64_t length = 0;
    for (int i = 3; i >= 0; --i) length = length << 8 | uint8_t(body[i]);
    return length;
}

ToolResult<std::vector<std::string_view>> cut_files(const Manifest& manifest, std::string_view rest) {
    std::vector<std::string_view> files;
    for (const FileEntry& entry : manifest.files) {
        if (entry.size > rest.size()) return fail(shape_error(entry.path + ": size가 남은 본문보다 큽니다."));
        files.push_back(rest.substr(0, entry.size));
        rest.remove_prefix(entry.size);
    }
    if (!rest.empty()) return fail(shape_error("본문 끝에 manifest.files에 없는 바이트가 남았습니다."));
    return files;
}

ToolResult<void> check_limits(const Manifest& manifest, uint64_t all_bytes) {
    if (manifest.files.size() > max_files)
        return fail(too_large("파일은 한 번에 {}개까지입니다.", max_files));
    if (all_bytes > max_batch_bytes) return fail(batch_too_large_error());
    if (manifest.commands.count > max_commands) {
        return fail(too_large("명령은 한 번에 {}개까지입니다.", max_commands));
    }
    return {};
}

ToolResult<std::optional<Request>> read_request(const Manifest& manifest) {
    if (manifest.commands.count == 0) return std::nullopt;
    std::string text = R"({"commands":)" + manifest.commands.text;
    if (manifest.label) text += R"(,"label":)" + json_text(*manifest.label);
    if (manifest.snap) text += R"(,"snap":)" + json_text(*manifest.snap);
    auto request = parse_command_request(text + "}");
    if (!request) return fail(stage_doc_error_reply(request.error(), false));
    return *std::move(request);
}

// ---- The files

bool same_ignoring_case(std::string_view a, std::string_view b) {
    auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    return std::ranges::equal(a, b, {}, lower, lower);
}

bool is_named(const Project& project, std::string_view path) {
    auto is_it = [&](const auto& file) { return same_ignoring_case(file.path, path); };
    return std::ranges::any_of(project.fonts, is_it) || std::ranges::any_of(project.media, is_it);
}

FileResult<TemporaryFile> write_staged(const fs::path& folder, std::string_view path,
                                       std::string_view bytes) {
    TemporaryFile file = TRY(TemporaryFile::create(folder, ".tmp-", path.substr(path.rfind('.'))));
    TRY(file.write(bytes));
    TRY(file.sync());
    return file;
}

ToolResult<BatchFile> stage_file(const StageSession& session, const Project& project, const std::string& path,
                                 AssetKind kind, std::string_view bytes, const Sha256Digest& digest) {
    JsonValue::Object info = TRY(inspect_batch_asset(path, kind, bytes));
    const fs::path folder = TRY(ensure_batch_folder(session.projects(), path));
    const fs::path target = folder / path.substr(path.rfind('/') + 1);
    if (is_named(project, path) && !is_there(target)) {
        return fail(tool_error("path_in_use", path + ": 문서가 가리키는 이름인데 파일이 없습니다.",
                               "내용 해시를 넣은 새 이름을 쓰세요."));
    }
    auto staged = write_staged(folder, path, bytes);
    if (!staged) return fail(stage_file_error(staged.error()));
    if (kind == AssetKind::Video || kind == AssetKind::Audio) {
        auto duration = TRY(verify_asset_content(staged->path(), kind));
        if (duration) info["duration"] = *duration;
    }
    return BatchFile{{*std::move(staged), target}, path, digest, std::move(info)};
}

ToolResult<std::vector<BatchFile>> stage_files(const StageSession& session, const Project& project,
                                               const Manifest& manifest,
                                               std::span<const std::string_view> contents) {
    std::vector<BatchFile> files;
    std::map<std::string_view, Sha256Digest> seen;
    for (size_t i = 0; i < contents.size(); ++i) {
        const std::string& path = manifest.files[i].path;
        const AssetKind kind = TRY(check_batch_file_path(path));
        const Sha256Digest digest = sha256(contents[i]);
        auto [before, is_new] = seen.emplace(path, digest);
        if (!is_new && before->second != digest) {
            return fail(shape_error(path + ": 같은 경로에 다른 내용을 두 번 보냈습니다."));
        }
        if (is_new) files.push_back(TRY(stage_file(session, project, path, kind, contents[i], digest)));
    }
    return files;
}

}  // namespace

ToolError batch_too_large_error() {
    return too_large("파일 합계는 {}바이트까지입니다.", max_batch_bytes);
}

ToolResult<JsonValue> import_batch(App& app, StageSession& session, std::string body) {
    if (body.size() < 4 || manifest_length(body) > max_manifest_bytes)
        body = TRY(bytes_of_list(std::move(body)));
    if (body.size() < 4) {
        return fail(shape_error("본문 앞 4바이트에 manifest 길이(u32 LE)가 필요합니다."));
    }
    const uint64_t length = manifest_length(body);
    if (length > max_manifest_bytes)
        return fail(too_large("manifest는 {}바이트까지입니다.", max_manifest_bytes));
    if (length > body.size() - 4) return fail(shape_error("manifest 길이가 본문보다 깁니다."));
    const Manifest manifest = TRY(read_manifest(std::string_view(body).substr(4, length)));
    const std::string_view rest = std::string_view(body).substr(4 + length);
    const std::vector<std::string_view> contents = TRY(cut_files(manifest, rest));
    TRY(check_limits(manifest, rest.size()));

    const SnapshotPtr snapshot = session.snapshot();
    if (manifest.base_revision != snapshot->revision) {
        return fail(
            stage_edit_error_json(edit_error::StaleRevision{manifest.base_revision, snapshot->revision}));
    }
    std::optional<Request> request = TRY(read_request(manifest));
    std::vector<BatchFile> files = TRY(stage_files(session, snapshot->document(), manifest, contents));
    return stage_session_request(app, session, manifest.base_revision,
                                 session_request::ImportBatch{std::move(request), std::move(files)});
}

}  // namespace app
