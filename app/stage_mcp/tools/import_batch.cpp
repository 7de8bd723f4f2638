/*
 * Takes an upload that carries commands and files in one body and sends it to the session as a
 * single request. The body is a 4-byte length, a JSON manifest of that length, and then the files'
 * bytes back to back in manifest order. Sizes, limits and the base revision are checked before
 * fonts are named and files are staged. The cut files are views into the body, so its bytes must
 * stay in place until staging is done.
 */
#include "stage_mcp/tools/import_batch.h"

#include <algorithm>

#include "base/message.h"
#include "files/asset_use.h"
#include "stage_mcp/default_font.h"
#include "stage_mcp/tools/check_edit.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;

namespace {

// ---- The manifest

struct FileEntry {
    std::string path;
    // The only record of where the file lies in the body: its start follows from the sizes of the
    // entries before it.
    uint64_t size = 0;
    bool operator==(const FileEntry&) const = default;
};
struct Manifest {
    uint64_t base_revision = 0;
    std::optional<std::string> label;
    std::optional<bool> snap;
    WrittenCommands commands;
    std::vector<FileEntry> files;
};

// The unnamed pointer carries no data; its type just selects the overload.
constexpr auto json_record(FileEntry*) {
    return json_members("FileEntry", json_member<&FileEntry::path>("path", Required),
                        json_member<&FileEntry::size>("size", Required));
}
constexpr auto json_record(Manifest*) {
    return json_members("Manifest", json_member<&Manifest::base_revision>("base_revision", Required),
                        json_member<&Manifest::label>("label", Sparse, or_null<json_form<std::string>>),
                        json_member<&Manifest::snap>("snap", Sparse, or_null<json_form<bool>>),
                        json_member<&Manifest::commands>("commands", Sparse, written_commands_form),
                        json_member<&Manifest::files>("files", Required));
}

ToolResult<Manifest> read_manifest(std::string_view text) {
    // Broken JSON and a wrong structure both report an offset into the text, which is turned into
    // a place the sender can find.
    auto refuse = [&](std::string_view message, size_t end) {
        return fail(shape_error("manifest를 읽지 못했습니다: " + message_at(message, json_place(text, end))));
    };
    auto tree = scan_json(text);
    if (!tree) return refuse(tree.error().message, tree.error().end);
    auto manifest = read_json(*tree, 0, JsonDialect::Command, json_form<Manifest>);
    if (!manifest) return refuse(manifest.error().message, manifest.error().end);
    return *std::move(manifest);
}

ToolError too_large(std::string_view pattern, uint64_t limit) {
    return tool_error("too_large", fill(pattern, limit),
                      "요청을 나누지 말고 파일 크기를 줄이세요. 나누면 실행 취소가 여러 단계가 됩니다.");
}

// ---- The body

ToolResult<std::vector<NewFile>> cut_files(const Manifest& manifest, std::string_view rest) {
    std::vector<NewFile> files;
    for (const FileEntry& entry : manifest.files) {
        // Compared with what remains, so huge sizes can't overflow a running sum. With 10 bytes
        // left, sizes 4 and 6 fit, 4 and 7 fail at the second file, and 4 and 5 leave a byte over,
        // which is refused below.
        if (entry.size > rest.size()) return fail(shape_error(entry.path + ": size가 남은 본문보다 큽니다."));
        files.push_back({entry.path, rest.substr(0, entry.size)});
        rest.remove_prefix(entry.size);
    }
    if (!rest.empty()) return fail(shape_error("본문 끝에 manifest.files에 없는 바이트가 남았습니다."));
    return files;
}

// all_bytes is the length of the body behind the manifest. It equals the sum of the listed sizes
// because cut_files has already run.
ToolResult<void> check_limits(const Manifest& manifest, uint64_t all_bytes) {
    if (manifest.files.size() > max_batch_files)
        return fail(too_large("파일은 한 번에 {}개까지입니다.", max_batch_files));
    if (all_bytes > max_batch_bytes) return fail(batch_too_large_error());
    if (manifest.commands.count > max_import_commands) {
        return fail(too_large("명령은 한 번에 {}개까지입니다.", max_import_commands));
    }
    return {};
}

// The sender may know a font only by its file's name.
ToolResult<void> name_fonts(Request& request, std::span<const NewFile> files) {
    for (Command& each : request.commands) {
        auto* font = std::get_if<command::AddFont>(&each);
        if (!font) continue;
        const auto file = std::ranges::find(files, font->path, &NewFile::path);
        // A font whose path matches no uploaded file keeps the family it was sent with.
        if (file != files.end()) font->family = TRY(family_in_font(file->bytes, font->family));
    }
    return {};
}

}  // namespace

ToolError batch_too_large_error() {
    return too_large("파일 합계는 {}바이트까지입니다.", max_batch_bytes);
}

ToolResult<JsonValue> import_batch(App& app, StageSession& session, std::string_view body) {
    // Has to come first: it keeps `body.size() - 4` below from wrapping around.
    if (body.size() < 4) {
        return fail(shape_error("본문 앞 4바이트에 manifest 길이(u32 LE)가 필요합니다."));
    }
    const uint64_t length = manifest_length(body);
    if (length > max_manifest_bytes)
        return fail(too_large("manifest는 {}바이트까지입니다.", max_manifest_bytes));
    // Subtracts from the body's size instead of adding to the length, so the comparison holds for
    // any length that was sent.
    if (length > body.size() - 4) return fail(shape_error("manifest 길이가 본문보다 깁니다."));
    const Manifest manifest = TRY(read_manifest(body.substr(4, length)));
    const std::string_view rest = body.substr(4 + length);
    const std::vector<NewFile> contents = TRY(cut_files(manifest, rest));
    TRY(check_limits(manifest, rest.size()));

    const SnapshotPtr snapshot = session.snapshot();
    // Comes before the steps that use the session, so a stale upload stages no files.
    if (manifest.base_revision != snapshot->revision) {
        return fail(
            stage_edit_error_json(edit_error::StaleRevision{manifest.base_revision, snapshot->revision}));
    }
    std::optional<Request> request =
        TRY(read_batch_request(manifest.commands, manifest.label, manifest.snap));
    // Without a request, the files still go on alone and the font steps are skipped.
    if (request) {
        // Runs before bring_font, so that bring_font gets the request with the family names
        // already settled.
        TRY(name_fonts(*request, contents));
        TRY(bring_font(session, *request));
    }
    // Uses the document of the snapshot whose revision was compared above, and the same revision
    // goes along with the request.
    std::vector<BatchFile> files = TRY(stage_files(session, snapshot->document(), contents));
    return stage_session_request(
        app, session, manifest.base_revision,
        session_request::ImportBatch{std::move(request), std::move(files), stays_drawable(session)});
}

}  // namespace app
