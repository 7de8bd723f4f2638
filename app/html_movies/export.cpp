/*
 * Before an export, draws the final film of each draft that the document uses and puts its path in
 * place of the draft's. Each draft's record is loaded and compared with its noted approval, then a
 * key made from its content decides whether a film in the cache can be reused. A new film is drawn
 * in a temporary folder, and moved into the cache together with its digest. The paths change in a
 * copy of the document, which replaces the job's snapshot only after all drafts have succeeded.
 * Cancellation is checked between steps, frames and pieces of files.
 */
#include "html_movies/export.h"

#include <unistd.h>

#include "base/files.h"
#include "base/message.h"
#include "base/sha256.h"
#include "files/project_files.h"
#include "html_movies/movie.h"
#include "stage-media/temp_dir.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view draft_begin = "assets/html-draft-", draft_end = ".mov";
// Also the most that is read between two checks for cancellation.
constexpr size_t hashed_piece = 256 << 10;

// A draft's path has exactly 18 + 32 + 4 = 54 characters, with the identifier from position 18.
// Media that nothing in the document uses don't count, so no time is spent on their films.
bool is_draft(const DocMedia& media, const DocIndex& index) {
    const std::string_view path = media.path;
    return path.starts_with(draft_begin) && path.ends_with(draft_end) &&
           path.size() == draft_begin.size() + 32 + draft_end.size() &&
           is_component_id(path.substr(draft_begin.size(), 32)) && count_users(index, media.id) > 0;
}

// A draft that is being turned into its final film.
struct Draft {
    App& app;
    StageOutputJob& job;
    fs::path projects, cache;
    std::string id;
    Component component;

    HtmlResult<void> check_cancelled() const {
        return job.cancelled() ? fail(std::string(html_cancelled)) : HtmlResult<void>();
    }
    HtmlResult<void> check_approved() const;
    HtmlResult<std::string> digest_of(const OpenFile& file) const;
    HtmlResult<std::string> cache_key() const;
    HtmlResult<bool> is_cached(const std::string& key) const;
    HtmlResult<void> render(const std::string& key) const;
    void report(const std::function<void(HtmlProgress&)>& change) const;
};

// The approval is the digest that was noted when the draft was saved. A missing or unreadable note
// leaves the text empty, which equals no digest, so both end in the same message as a changed
// record.
HtmlResult<void> Draft::check_approved() const {
    const auto note = open_project_file_nofollow(TRY(html_approvals_folder()) / id);
    if (!note) return fail(note.error().text());
    std::string text;
    // Drops a part that was read before an error.
    if (*note && !read_pieces(**note, [&](std::string_view piece) { text += piece; })) text.clear();
    if (text == component_digest(component)) return {};
    return fail(
        fill("‘{}’ 원본을 확인할 수 없습니다. HTML 편집기에서 코드를 확인하고 변경 적용을 눌러 주세요.",
             component.name));
}

// Reads at explicit offsets, so it doesn't depend on the file's current position. An empty file
// gives the digest of no bytes.
HtmlResult<std::string> Draft::digest_of(const OpenFile& file) const {
    Sha256 digest;
    std::string piece(hashed_piece, '\0');
    for (off_t at = 0;;) {
        TRY(check_cancelled());
        const ssize_t got = pread(file.number(), piece.data(), piece.size(), at);
        if (got < 0) return fail(io_error_text(last_file_error()));
        if (got == 0) return digest_hex(digest.finish());
        digest.add({piece.data(), size_t(got)});
        at += got;
    }
}

// The picture depends on the video's content but not on the component's name.
HtmlResult<std::string> Draft::cache_key() const {
    // A copy, because the component's real name is still needed for its approval and for messages.
    Component unnamed = component;
    unnamed.name.clear();
    // The text in front belongs to the key: changing it makes all films in the cache count as
    // missing. Everything else in the record counts as well, including events and mode.
    std::string text = "html-final-v1/0.1.0" + write_html_component_json(unnamed);
    if (component.video) {
        const auto video = open_project_asset(projects, *component.video, AssetKind::Video);
        if (!video) return fail(video.error().text());
        // The record holds only the video's path, so a new video under the same path would go
        // unnoticed without this.
        text += TRY(digest_of(video->handle));
    }
    return digest_hex(sha256(text));
}

// The film is hashed again on each use and must match the digest beside it exactly. If an export
// stops after moving the film but before writing the digest, the pair doesn't match and the film
// is drawn again.
HtmlResult<bool> Draft::is_cached(const std::string& key) const {
    const auto movie = open_project_file_nofollow(cache / (key + ".mov"));
    const auto digest = open_project_file_nofollow(cache / (key + ".sha256"));
    if (!movie || !digest || !*movie || !*digest) return false;
    std::string noted;
    if (!read_pieces(**digest, [&](std::string_view piece) { noted += piece; })) return false;
    return noted == TRY(digest_of(**movie));
}

HtmlResult<void> Draft::render(const std::string& key) const {
    const auto drawn = std::make_shared<HtmlRenderJob>();
    drawn->label = "html-export-" + id;
    // All moments of the shutter, whereas the draft was drawn with only one.
    drawn->samples = component.sample_times();
    drawn->component = component;
    // Shared with the job, so cancelling the export also stops the drawing.
    drawn->cancel = job.cancel;
    const auto folder = make_temp_media_name(cache / key);
    if (!folder) return fail(fmt_media_error(folder.error()));
    const fs::path movie = folder->path() / "render.mov";
    {
        const HtmlRender render = TRY(HtmlRender::open(app, drawn));
        // An error returned from here ends the writing, which makes each frame a point where the
        // export can be cancelled.
        TRY(write_html_movie(render, movie, [&](uint32_t frames) {
            report([&](HtmlProgress& html) { html.frame = frames; });
            return check_cancelled();
        }));
    }
    // The video may have been replaced while the film was drawn. Keeping the film would then file
    // it under the key of different content. The component itself is held in memory and can't
    // change.
    if (component.video && TRY(cache_key()) != key) {
        return fail(std::string("HTML 내부 영상이 바뀌었습니다. 내보내기를 다시 시작하세요."));
    }
    const auto file = open_project_file_nofollow(movie);
    if (!file || !*file) return fail(std::string("투명 MOV 검증에 실패했습니다"));
    const std::string digest = TRY(digest_of(**file));
    std::error_code error;
    // The film goes first and its digest second, so a matching digest stands for a film that is
    // completely in place.
    fs::rename(movie, cache / (key + ".mov"), error);
    if (error) return fail(fill("failed to persist temporary file path: {}", io_error_text(error)));
    const auto noted = write_file(cache / (key + ".sha256"), digest);
    return noted ? HtmlResult<void>()
                 : fail(fill("failed to persist temporary file path: {}", noted.error()));
}

// Does nothing if the export has been cancelled.
void Draft::report(const std::function<void(HtmlProgress&)>& change) const {
    // The change runs while the lock is held, so it should only set values.
    std::lock_guard guard(job.status->lock);
    if (job.status->state != OutputState::Queued || !job.status->html) return;
    change(*job.status->html);
}

// The order matters: the record must be loaded before it is compared with its approval, and
// nothing is hashed or drawn without approval. The result is a path relative to the projects
// folder.
HtmlResult<std::string> finish_draft(Draft& draft, size_t index, size_t count) {
    TRY(draft.check_cancelled());
    draft.component = TRY(load_html_component(draft.projects, draft.id));
    TRY(draft.check_approved());
    const uint32_t frames = draft.component.frames;
    draft.report([&](HtmlProgress& html) {
        // The right side is built completely before it is assigned, so the old hits are carried
        // over from the drafts before.
        html = {.index = index + 1,
                .count = count,
                .samples = draft.component.sample_times().size(),
                .hits = html.hits,
                .frame = 0,
                .frames = frames};
    });
    const std::string key = TRY(draft.cache_key());
    // If two media show the same component, the second one finds the film that the first one has
    // just added.
    if (!TRY(draft.is_cached(key))) TRY(draft.render(key));
    draft.report([&](HtmlProgress& html) { html.frame = frames, html.hits += frames; });
    return "html-cache/" + key + ".mov";
}

}  // namespace

Result<void, std::string> prepare_html_for_export(App& app, StageOutputJob& job) {
    // Indices also fit the copy made below, which has the same media in the same order.
    std::vector<size_t> drafts;  // indices in the document's media
    const Project& project = job.snapshot->document();
    for (size_t i = 0; i < project.media.size(); ++i) {
        if (is_draft(project.media[i], job.snapshot->version->index)) drafts.push_back(i);
    }
    if (drafts.empty()) return {};
    const fs::path projects = job.snapshot->folder();
    const auto cache = stage_project_write_path(projects, "html-cache");
    if (!cache) return fail(cache.error().text());
    {
        // Checking the state and setting the progress under one lock leaves no gap in which a
        // cancellation could be overlooked. The number of frames is 1 until the first record has
        // been loaded.
        std::lock_guard guard(job.status->lock);
        if (job.status->state != OutputState::Queued) return fail(std::string(html_cancelled));
        job.status->preparing = true;
        job.status->html = HtmlProgress{.index = 1, .count = drafts.size(), .frames = 1};
    }
    auto version = std::make_shared<DocVersion>(*job.snapshot->version);
    for (size_t i = 0; i < drafts.size(); ++i) {
        // Refers to the copy. The identifier is taken from the old path before the new one is
        // assigned.
        std::string& path = version->project.media[drafts[i]].path;
        Draft draft = {app, job, projects, *cache, path.substr(draft_begin.size(), 32), {}};
        path = TRY(finish_draft(draft, i, drafts.size()));
    }
    auto snapshot = std::make_shared<DocumentSnapshot>(*job.snapshot);
    snapshot->version = std::move(version);
    // Reached only if every draft succeeded. After an error the job keeps its old snapshot, with
    // all its draft paths.
    job.snapshot = std::move(snapshot);
    return {};
}

}  // namespace app
