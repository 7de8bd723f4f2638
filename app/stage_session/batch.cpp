/*
 * Reads the edits and files of one import and gets them ready without changing the document. The
 * edits stay JSON text with a count until read_batch_request() wraps them in a request and parses
 * it. stage_files() checks each file and writes it under a temporary name into its target's
 * folder; place_batch() can then move it to its final name.
 */
#include "stage_session/batch.h"

#include <map>

#include "base/text/ascii.h"
#include "files/asset_probe.h"
#include "files/batch_files.h"
#include "files/private_file.h"
#include "stage-doc/command/read.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// Starts at the highest byte, so the bytes 02 01 00 00 give 1 << 8 | 2 = 258. The body must have
// at least four bytes. Without the cast, a byte above 127 could be negative and set all higher
// bits.
uint64_t manifest_length(std::string_view body) {
    uint64_t length = 0;
    for (int i = 3; i >= 0; --i) length = length << 8 | uint8_t(body[i]);
    return length;
}

// ---- Edits

bool read_written_commands(JsonReader& in, uint32_t node, WrittenCommands& commands) {
    if (in.tree[node].kind != JsonKind::Array) return in.wrong_type(node, "a sequence");
    commands = {std::string(in.tree.source(node)), in.tree.count(node)};
    return true;
}
void write_written_commands(JsonWriter&, const WrittenCommands&) {}  // never written: manifests are only read

ToolResult<std::optional<Request>> read_batch_request(const WrittenCommands& commands,
                                                      const std::optional<std::string>& label,
                                                      std::optional<bool> snap) {
    if (commands.count == 0) return std::nullopt;
    // The edits are inserted as they were written, and json_text() quotes the label. One with the
    // label "a" gives {"commands":[…],"label":"a"}.
    std::string text = R"({"commands":)" + commands.text;
    if (label) text += R"(,"label":)" + json_text(*label);
    if (snap) text += R"(,"snap":)" + json_text(*snap);
    auto request = parse_command_request(text + "}");
    if (!request) return fail(stage_doc_error_reply(request.error(), false));
    return *std::move(request);
}

// ---- Files

namespace {

// Ignores the case of ASCII letters, so Intro.png and intro.PNG count as the same name.
bool is_named(const Project& project, std::string_view path) {
    const std::string wanted = ascii_lower(path);
    auto is_it = [&](const auto& file) { return ascii_lower(file.path) == wanted; };
    return std::ranges::any_of(project.fonts, is_it) || std::ranges::any_of(project.media, is_it);
}

ToolResult<BatchFile> stage_file(const StageSession& session, const Project& project, const std::string& path,
                                 AssetKind kind, std::string_view bytes, const Sha256Digest& digest) {
    // The bytes are inspected before the folder is made or anything is written, so a refused file
    // leaves nothing behind.
    JsonValue::Object info = TRY(inspect_batch_asset(path, kind, bytes));
    const fs::path folder = TRY(ensure_batch_folder(session.projects(), path));
    const fs::path target = folder / path.substr(path.rfind('/') + 1);
    // A new file here would suddenly appear wherever the document already uses that name. If the
    // target exists, place_batch() compares the contents later.
    if (is_named(project, path) && !is_there(target)) {
        return fail(tool_error("path_in_use", path + ": 문서가 가리키는 이름인데 파일이 없습니다.",
                               "내용 해시를 넣은 새 이름을 쓰세요."));
    }
    // The temporary file keeps the extension from the last dot on. The path must contain a dot, or
    // substr() throws.
    auto staged = write_private_file(folder, bytes, path.substr(path.rfind('.')));
    if (!staged) return fail(stage_file_error(staged.error()));
    if (kind == AssetKind::Video || kind == AssetKind::Audio) {
        auto duration = TRY(verify_asset_content(staged->path(), kind));
        if (duration) info["duration"] = *duration;
    }
    return BatchFile{{*std::move(staged), target}, path, digest, std::move(info)};
}

}  // namespace

ToolResult<std::vector<BatchFile>> stage_files(const StageSession& session, const Project& project,
                                               std::span<const NewFile> files) {
    std::vector<BatchFile> staged;
    // The keys are views of the paths in the caller's files, which outlive this map.
    std::map<std::string_view, Sha256Digest> seen;
    for (const auto& [path, bytes] : files) {
        const AssetKind kind = TRY(check_batch_file_path(path));
        const Sha256Digest digest = sha256(bytes);
        const auto [before, is_new] = seen.emplace(path, digest);
        // The same path with the same digest is skipped, so sending a file twice yields one entry.
        if (!is_new && before->second != digest) {
            return fail(shape_error(path + ": 같은 경로에 다른 내용을 두 번 보냈습니다."));
        }
        if (is_new) staged.push_back(TRY(stage_file(session, project, path, kind, bytes, digest)));
    }
    return staged;
}

}  // namespace app
