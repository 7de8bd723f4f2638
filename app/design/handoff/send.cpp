/*
 * Unpacks a body that holds a manifest and file bytes, and puts the files and edits into the film
 * as one request. open_parcel checks sizes and counts and cuts the body into views, gather_files
 * loads what comes from fonts or design assets, and send_to_stage stages the files and submits
 * them with the commands. The views point into the caller's body or into `loaded`, so both must
 * last until the files are staged. The revision is checked before loading, to fail early, and
 * again afterwards.
 */
#include <deque>

#include "base/message.h"
#include "design/handoff/film.h"
#include "design/handoff/handoff.h"
#include "design/store/assets.h"
#include "stage_mcp/tools/check_edit.h"
#include "stage_session/batch.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;

namespace {

// A file to add. Its bytes are in the body or come from one of three other sources.
struct SendFile {
    std::string path;
    std::optional<uint64_t> size;
    std::optional<std::string> font_id, bundled, design_asset;

    // Counts the sources that are present, whatever their value, so a size of 0 counts as one.
    int sources() const {
        return size.has_value() + font_id.has_value() + bundled.has_value() + design_asset.has_value();
    }
    bool operator==(const SendFile&) const = default;
};
struct SendManifest {
    uint64_t base_revision = 0;
    std::optional<std::string> label;
    std::vector<SendFile> files;
    WrittenCommands commands;
};

// Only the path is required at this stage. Null leaves a source unset, just as leaving it out
// does; cut_files checks that exactly one is set.
constexpr JsonMember file_members[] = {
    json_member<&SendFile::path>("path", Required),
    json_member<&SendFile::size>("size", Always, or_null<json_form<uint64_t>>),
    json_member<&SendFile::font_id>("fontId", Always, or_null<json_form<std::string>>),
    json_member<&SendFile::bundled>("bundled", Always, or_null<json_form<std::string>>),
    json_member<&SendFile::design_asset>("designAsset", Always, or_null<json_form<std::string>>),
};
constexpr JsonRecord file_record = {"SendFile", file_members};
constexpr JsonForm<SendFile> file_form = record_or_array_form<SendFile>(file_record);
constexpr JsonMember manifest_members[] = {
    json_member<&SendManifest::base_revision>("baseRevision", Required),
    json_member<&SendManifest::label>("label", Always, or_null<json_form<std::string>>),
    json_member<&SendManifest::files>("files", Always, list_of<file_form>),
    json_member<&SendManifest::commands>("commands", Always, written_commands_form),
};
constexpr JsonRecord manifest_record = {"SendManifest", manifest_members};
constexpr JsonForm<SendManifest> manifest_form = record_or_array_form<SendManifest>(manifest_record);

DesignResult<SendManifest> read_manifest(std::string_view text) {
    // `end` is where reading stopped in the text; the message turns it into a place that the
    // sender can look up.
    const auto refuse = [&](std::string_view message, size_t end) {
        return fail(DesignError("bad_args", fill("보내기 manifest가 잘못됐습니다: {}",
                                                 message_at(message, json_place(text, end)))));
    };
    const auto tree = scan_json(text);
    if (!tree) return refuse(tree.error().message, tree.error().end);
    auto manifest = read_json(*tree, 0, JsonDialect::Command, manifest_form);
    if (!manifest) return refuse(manifest.error().message, manifest.error().end);
    return *std::move(manifest);
}

// Returns each file's bytes from the body, or nothing for files from other sources.
DesignResult<std::vector<std::string_view>> cut_files(const SendManifest& manifest, std::string_view rest) {
    std::vector<std::string_view> contents;
    for (const SendFile& file : manifest.files) {
        if (file.sources() != 1) {
            return fail(DesignError("bad_args", file.path + ": 파일 출처를 하나만 지정하세요."));
        }
        // A file from another source takes no bytes but still gets an empty view. gather_files
        // relies on this, as it uses one index for both lists.
        const uint64_t size = file.size.value_or(0);
        // Must come before substr, which would return fewer bytes without complaint.
        if (size > rest.size())
            return fail(DesignError("bad_body", file.path + ": 본문 바이트가 모자랍니다."));
        contents.push_back(rest.substr(0, size));
        rest.remove_prefix(size);
    }
    // Two files of size 3 use up 6 bytes, so a body with a seventh is refused here.
    if (!rest.empty()) return fail(DesignError("bad_body", "본문에 남는 바이트가 있습니다."));
    return contents;
}

struct Parcel {
    SendManifest manifest;
    std::vector<std::string_view> contents;
};
DesignResult<Parcel> open_parcel(std::string_view body) {
    // manifest_length needs these four bytes, so this check has to come first.
    if (body.size() < 4) {
        return fail(DesignError("bad_body", "본문 앞 4바이트에 manifest 길이가 필요합니다."));
    }
    const uint64_t length = manifest_length(body);
    body.remove_prefix(4);
    if (length > max_manifest_bytes) {
        return fail(DesignError("too_large", "보내기 명령의 크기 제한을 초과했습니다."));
    }
    // The four length bytes are already off the body, so the two numbers compare directly.
    if (length > body.size()) return fail(DesignError("bad_body", "manifest가 본문보다 깁니다."));
    SendManifest manifest = TRY(read_manifest(body.substr(0, length)));
    if (manifest.files.size() > max_batch_files || manifest.commands.count > max_import_commands) {
        return fail(DesignError("too_large", "한 번에 보낼 수 있는 파일 또는 명령 수를 초과했습니다."));
    }
    body.remove_prefix(length);
    // Covers only the bytes sent along; gather_files checks the total again with the loaded ones.
    if (body.size() > max_batch_bytes) return fail(send_too_large_error());
    auto contents = TRY(cut_files(manifest, body));
    // The views point into the body and not into the manifest, so moving the manifest leaves them
    // valid.
    return Parcel{std::move(manifest), std::move(contents)};
}

// ---- What comes from elsewhere

DesignResult<std::string> load_content(const SendFile& file) {
    if (file.design_asset) return find_asset_by_hash(TRY(design_root()), *file.design_asset);
    // Files with a size don't get here and cut_files allowed just one source, so what remains is a
    // font.
    return TRY(load_font({file.font_id, file.bundled})).bytes;
}

// `loaded` keeps the bytes that the result points to.
DesignResult<std::vector<NewFile>> gather_files(const Parcel& parcel, std::deque<std::string>& loaded) {
    std::vector<NewFile> files;
    uint64_t size = 0;
    for (size_t i = 0; i < parcel.contents.size(); ++i) {
        const SendFile& file = parcel.manifest.files[i];
        std::string_view bytes = parcel.contents[i];
        // A deque leaves its elements in place when it grows at the end. A vector would move them,
        // and the views of short strings, whose bytes lie inside the string object, would dangle.
        if (!file.size) bytes = loaded.emplace_back(TRY(load_content(file)));
        // Counts sent and loaded bytes together, since a short ID can bring in a large file.
        // Checking after each file stops the loading at the first one that goes over.
        if ((size += bytes.size()) > max_batch_bytes) {
            return fail(DesignError("too_large", "글꼴과 자산을 포함한 파일 용량 제한을 초과했습니다."));
        }
        files.push_back({file.path, bytes});
    }
    return files;
}

}  // namespace

DesignError send_too_large_error() {
    return {"too_large", "보내는 파일의 용량 제한을 초과했습니다."};
}

DesignResult<JsonValue> send_to_stage(App& app, StageSession& session, std::string_view body) {
    const Parcel parcel = TRY(open_parcel(body));
    const SendManifest& manifest = parcel.manifest;
    const uint64_t base = manifest.base_revision;
    // Only the check is wanted here, so that a stale parcel is refused before anything is loaded.
    TRY(film_at(session, base));
    std::deque<std::string> loaded;
    const std::vector<NewFile> files = TRY(gather_files(parcel, loaded));

    // Loading fonts and pictures took time, so the film may have changed.
    const SnapshotPtr film = session.snapshot();
    if (film->revision != base) {
        return fail(DesignError(stage_edit_error_json(edit_error::StaleRevision{base, film->revision})));
    }
    std::optional<Request> request = TRY(read_batch_request(manifest.commands, manifest.label));
    std::vector<BatchFile> staged = TRY(stage_files(session, film->document(), files));
    // The film could change once more after the comparison above, so `base` goes along with the
    // request.
    return TRY(stage_session_request(
        app, session, base,
        session_request::ImportBatch{std::move(request), std::move(staged), stays_drawable(session)}));
}

}  // namespace app
