// What pages ask of the media library.
#include <algorithm>
#include <atomic>
#include <thread>

#include "base/message.h"
#include "base/unicode.h"
#include "command/page_requests.h"
#include "media/derived.h"
#include "media/frames.h"
#include "media/library.h"
#include "media/server.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

struct MediaProjectArgs {
    std::string project;
};
constexpr JsonMember media_project_members[] = {
    json_member<&MediaProjectArgs::project>("projectId", Required)};
constexpr JsonRecord media_project_record = {"MediaProjectArgs", media_project_members};
constexpr const JsonRecord& json_record(MediaProjectArgs*) {
    return media_project_record;
}

struct MediaImportArgs {
    std::string project;
    std::vector<std::string> paths;
};
constexpr JsonMember media_import_members[] = {json_member<&MediaImportArgs::project>("projectId", Required),
                                               json_member<&MediaImportArgs::paths>("paths", Required)};
constexpr JsonRecord media_import_record = {"MediaImportArgs", media_import_members};
constexpr const JsonRecord& json_record(MediaImportArgs*) {
    return media_import_record;
}

struct MediaItemArgs {
    std::string id;
};
constexpr JsonMember media_item_members[] = {json_member<&MediaItemArgs::id>("id", Required)};
constexpr JsonRecord media_item_record = {"MediaItemArgs", media_item_members};
constexpr const JsonRecord& json_record(MediaItemArgs*) {
    return media_item_record;
}

struct MediaRelinkArgs {
    std::string id, path;
};
constexpr JsonMember media_relink_members[] = {json_member<&MediaRelinkArgs::id>("id", Required),
                                               json_member<&MediaRelinkArgs::path>("path", Required)};
constexpr JsonRecord media_relink_record = {"MediaRelinkArgs", media_relink_members};
constexpr const JsonRecord& json_record(MediaRelinkArgs*) {
    return media_relink_record;
}

constexpr JsonMember media_entry_members[] = {
    json_member<&EditorMediaEntry::id>("id", Required),
    json_member<&EditorMediaEntry::project_id>("project_id", Required),
    json_member<&EditorMediaEntry::kind>("kind", Required),
    json_member<&EditorMediaEntry::name>("name", Required),
    json_member<&EditorMediaEntry::path>("path", Required),
    json_member<&EditorMediaEntry::duration>("duration", Required),
    json_member<&EditorMediaEntry::width>("width", Required),
    json_member<&EditorMediaEntry::height>("height", Required),
    json_member<&EditorMediaEntry::fps>("fps", Required),
    json_member<&EditorMediaEntry::has_audio>("has_audio", Required),
    json_member<&EditorMediaEntry::missing>("missing", Required),
    json_member<&EditorMediaEntry::url>("url", Required),
    json_member<&EditorMediaEntry::strip_url>("strip_url", Required),
};
constexpr JsonRecord media_entry_record = {"EditorMediaEntry", media_entry_members};
constexpr const JsonRecord& json_record(EditorMediaEntry*) {
    return media_entry_record;
}

namespace {

using Entries = std::vector<EditorMediaEntry>;

std::string file_name(const fs::path& path, std::string_view otherwise) {
    const std::string name = path.filename();
    return name.empty() || name == "." || name == ".." || !is_utf8(name) ? std::string(otherwise) : name;
}

// The time of the call, but never twice: items are named after it.
uint64_t unique_ms() {
    static std::atomic<uint64_t> last = 0;
    uint64_t before = last, now;
    do now = std::max(unix_time_ms(), before + 1);
    while (!last.compare_exchange_weak(before, now));
    return now;
}

Answer<std::string> editor_media_origin(Caller&) {
    return fill("http://127.0.0.1:{}", TRY(media_server_ensure()).port);
}

Answer<Entries> editor_media_list(Caller& caller, const MediaProjectArgs& args) {
    return TRY(list_editor_media(caller.app, args.project));
}

Answer<Entries> editor_media_import(Caller& caller, const MediaImportArgs& args) {
    const uint64_t time = unique_ms();
    std::vector<MediaAnswer<EditorMediaEntry>> results(args.paths.size(),
                                                       fail(std::string("가져오지 못했어요")));
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i; (i = next++) < results.size();) {
            const fs::path path = args.paths[i];
            try {
                results[i] = import_editor_media_file(caller.app, args.project, fill("m{}_{}", time, i),
                                                      file_name(path, "파일"), path);
            } catch (const std::exception&) {
                // Stands as not imported.
            }
        }
    };
    {
        std::vector<std::jthread> workers;
        for (size_t i = 0; i < std::min<size_t>(results.size(), 8); ++i) workers.emplace_back(work);
    }
    Entries entries;
    for (auto& result : results) {
        if (result) entries.push_back(*std::move(result));
    }
    if (entries.empty() && !results.empty()) return fail(Refusal(results[0].error()));
    return entries;
}

Answer<void> editor_media_remove(Caller&, const MediaItemArgs& args) {
    TRY(remove_editor_media_item(args.id));
    return {};
}

Answer<EditorMediaEntry> editor_media_relink(Caller& caller, const MediaRelinkArgs& args) {
    const EditorMediaEntry old = TRY(load_editor_media(args.id));
    forget_media_job(args.id, TRY(editor_cache_dir()));
    drop_frame_streams(args.id);
    auto entry = import_editor_media_file(caller.app, old.project_id, args.id, file_name(args.path, old.name),
                                          args.path);
    if (!entry) (void)load_editor_media(args.id);  // the item stays as it was, and so do its addresses
    return TRY(std::move(entry));
}

Answer<PageBytes> editor_media_peaks(Caller&, const MediaItemArgs& args) {
    const EditorMediaEntry entry = TRY(load_editor_media(args.id));
    if (!entry.has_audio) return PageBytes();
    const MediaJobPtr job = lookup_media_cache_job(args.id);
    if (!job) return fail(Refusal("미디어를 찾지 못했어요"));
    return PageBytes{.head = TRY(media_peaks_cached(*job, TRY(editor_cache_dir())))};
}

constexpr CommandRow rows[] = {
    row<editor_media_origin>("editor_media_origin"), row<editor_media_list>("editor_media_list"),
    row<editor_media_import>("editor_media_import"), row<editor_media_remove>("editor_media_remove"),
    row<editor_media_relink>("editor_media_relink"), row<editor_media_peaks>("editor_media_peaks"),
};

}  // namespace

const std::span<const CommandRow> editor_media_commands = rows;

}  // namespace app
