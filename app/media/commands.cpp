// Commands with which pages use the media library.
#include <algorithm>
#include <atomic>
#include <thread>

#include "base/files.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "files/asset_use.h"
#include "media/derived.h"
#include "media/frames.h"
#include "media/kinds.h"
#include "media/library.h"
#include "media/server.h"
#include "media/stills.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// The parameter only selects the type and is never read. A field that is added to the struct must
// be listed here too, or pages won't get it.
constexpr auto json_record(EditorMediaEntry*) {
    return json_members("EditorMediaEntry", json_member<&EditorMediaEntry::id>("id", Required),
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
                        json_member<&EditorMediaEntry::play_url>("play_url", Required));
}

namespace {

// What became of files that were imported together.
struct FailedImport {
    std::string path = {}, message = {};
    bool operator==(const FailedImport&) const = default;
};
constexpr auto json_record(FailedImport*) {
    return json_members("FailedImport", json_member<&FailedImport::path>("path", Required),
                        json_member<&FailedImport::message>("message", Required));
}
// Each path ends up in exactly one of the two lists, and both keep the order of the paths.
struct ImportedMedia {
    std::vector<EditorMediaEntry> items = {};
    std::vector<FailedImport> failed = {};
};
constexpr auto json_record(ImportedMedia*) {
    return json_members("ImportedMedia", json_member<&ImportedMedia::items>("items", Required),
                        json_member<&ImportedMedia::failed>("failed", Required));
}

using Entries = std::vector<EditorMediaEntry>;

// The name goes to pages as JSON, which must be UTF-8. A path such as "/films/" ends in an empty
// name, so it gets the replacement as well.
std::string file_name(const fs::path& path, std::string_view otherwise) {
    const std::string name = path.filename();
    return name.empty() || name == "." || name == ".." || !is_utf8(name) ? std::string(otherwise) : name;
}

Answer<std::string> editor_media_origin(Caller&) {
    return fill("http://127.0.0.1:{}", TRY(media_server_ensure()).port);
}
// Where the films' `play_url` leads.
Answer<std::string> editor_playing_origin(Caller&) {
    // Both ports come from the same server result, so the two origins differ only in their port.
    return fill("http://127.0.0.1:{}", TRY(media_server_ensure()).playing_port);
}

Answer<Entries> editor_media_list(Caller& caller, const std::string& project) {
    return TRY(list_editor_media(caller.app, project));
}

// Also finds files that were taken out of their project since, because earlier versions still show them.
Answer<Entries> editor_media_find(Caller&, const std::vector<std::string>& ids) {
    // Unknown ids are skipped without an error, so the result can be shorter than `ids` and must
    // be matched by id, not by position.
    Entries entries;
    for (const std::string& id : ids) {
        if (auto entry = load_editor_media(id)) entries.push_back(*std::move(entry));
    }
    return entries;
}

// What became of each path, in their order.
std::vector<MediaAnswer<EditorMediaEntry>> import_files(App& app, const std::string& project,
                                                        const std::vector<std::string>& paths) {
    // All files of one import share this time, and their index keeps the ids apart: m<time>_0,
    // m<time>_1 and so on.
    uint64_t time = unique_ms();
    while (load_editor_media(fill("m{}_0", time))) time = unique_ms();  // needed if the clock was set back
    std::vector<MediaAnswer<EditorMediaEntry>> results(paths.size(), fail(std::string("가져오지 못했어요")));
    // Each worker takes the next index in one atomic step, so no two workers write to the same
    // result and the vector needs no lock.
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i; (i = next++) < results.size();) {
            const fs::path path = paths[i];
            // An exception that left a thread's function would end the whole program, so it must
            // be caught for each file. The worker then goes on with the next one.
            try {
                results[i] = import_editor_media_file(app, project, fill("m{}_{}", time, i),
                                                      file_name(path, "파일"), path);
            } catch (const std::exception&) {
                // The result already says that the import failed.
            }
        }
    };
    {
        // The threads are joined when this block ends, so the results are complete and may be read
        // after it. Three paths get three workers, a hundred get eight, and an empty list gets
        // none.
        std::vector<std::jthread> workers;
        for (size_t i = 0; i < std::min<size_t>(results.size(), 8); ++i) workers.emplace_back(work);
    }
    Entries entries;
    for (const auto& result : results) {
        if (result) entries.push_back(*result);
    }
    // The workers finish in any order, so the entries are passed on in the order of the paths. If
    // this fails, the files stay imported.
    if (entries.size() > 1) (void)order_editor_media(entries);
    return results;
}

// Leaves out files that can't be imported, unless none can.
Answer<Entries> editor_media_import(Caller& caller, const std::string& project,
                                    const std::vector<std::string>& paths) {
    Entries entries;
    const auto results = import_files(caller.app, project, paths);
    for (const auto& result : results) {
        if (result) entries.push_back(*result);
    }
    // An empty list of paths gives an empty list and no error. If every file failed, the message
    // of the first one stands for all.
    if (entries.empty() && !results.empty()) return fail(Refusal(results[0].error()));
    return entries;
}
Answer<ImportedMedia> editor_media_import_each(Caller& caller, const std::string& project,
                                               const std::vector<std::string>& paths) {
    ImportedMedia all;
    auto results = import_files(caller.app, project, paths);
    // import_files returns exactly one result for each path, so the same index is valid in both
    // vectors.
    for (size_t i = 0; i < paths.size(); ++i) {
        if (results[i])
            all.items.push_back(*std::move(results[i]));
        else
            all.failed.push_back({.path = paths[i], .message = results[i].error()});
    }
    return all;
}

Answer<void> editor_media_remove(Caller&, const std::string& id) {
    TRY(hide_editor_media_item(id));
    return {};
}

Answer<EditorMediaEntry> editor_media_relink(Caller& caller, const std::string& id, const std::string& path) {
    const EditorMediaEntry old = TRY(load_editor_media(id));
    // The id stays the same, so what belongs to the old file must go before the import. Otherwise
    // stored files or open streams of the old one could be served for the new one.
    forget_media_job(id, TRY(editor_cache_dir()));
    drop_frame_streams(id);
    auto entry = import_editor_media_file(caller.app, old.project_id, id, file_name(path, old.name), path);
    if (!entry) (void)load_editor_media(id);  // makes the old addresses work again
    // The caller gets the error of the import, whatever came of loading the old entry again.
    return TRY(std::move(entry));
}

Answer<PageBytes> editor_media_peaks(Caller&, const std::string& id) {
    const EditorMediaEntry entry = TRY(load_editor_media(id));
    // A film without sound isn't an error. The page gets no bytes and has nothing to draw.
    if (!entry.has_audio) return PageBytes();
    const MediaJobPtr job = lookup_media_cache_job(id);
    if (!job) return fail(Refusal("미디어를 찾지 못했어요"));
    auto peaks = TRY(media_peaks_cached(*job, TRY(editor_cache_dir())));
    return PageBytes{.head = std::move(peaks)};
}

// Returns a photo as an address that contains it, for frames that can't load files. Large ones become
// smaller.
Answer<std::string> editor_picture_data(Caller&, const std::string& path) {
    // In pixels. A photo of 4000 x 3000 becomes 1280 x 960, while one of 800 x 600 keeps its size.
    constexpr double largest_side = 1280;
    const auto address = [](std::string_view type, std::string_view bytes) {
        return fill("data:{};base64,{}", type, base64_text(bytes));
    };
    const std::string name = file_name(path, "그림");
    if (media_kind(path) != "image") return fail(Refusal(fill("지원하지 않는 파일이에요: {}", name)));
    if (is_animation(path)) return fail(Refusal(fill("움직이는 그림은 여기에 넣을 수 없어요: {}", name)));
    // Drawings are passed on unchanged, which keeps them sharp at any size. If the file can't be
    // read here, it is tried as an ordinary picture below.
    if (const std::string_view type = media_mime_type(path); type == "image/svg+xml") {
        const auto drawing = read_file(path, 8 << 20);
        if (drawing) return address(type, *drawing);
    }
    // Held until the function returns, so that decoding counts towards the same limit as the runs
    // of ffmpeg.
    const RunLimiter::Place place = ffmpeg_extract_limiter().take();
    if (const auto png = make_image_thumbnail_png(path, largest_side)) return address("image/png", *png);
    return fail(Refusal(is_too_large_picture(path) ? fill("{}: {}", name, too_large_picture)
                                                   : fill("읽을 수 없는 파일이에요: {}", name)));
}

// Each row ties the name that pages use to a function. The texts in angle brackets name its
// parameters after `Caller&`, in their order, so a change of parameters must be repeated here.
constexpr CommandRow rows[] = {
    row<editor_media_origin>("editor_media_origin"),
    row<editor_playing_origin>("editor_playing_origin"),
    row<editor_media_list, "projectId">("editor_media_list"),
    row<editor_media_find, "ids">("editor_media_find"),
    row<editor_media_import, "projectId", "paths">("editor_media_import"),
    row<editor_media_import_each, "projectId", "paths">("editor_media_import_each"),
    row<editor_media_remove, "id">("editor_media_remove"),
    row<editor_media_relink, "id", "path">("editor_media_relink"),
    row<editor_media_peaks, "id">("editor_media_peaks"),
    row<editor_picture_data, "path">("editor_picture_data"),
};

}  // namespace

// `rows` is local to this file but exists for the whole run, so the span stays valid.
const std::span<const CommandRow> editor_media_commands = rows;

}  // namespace app
