/*
 * Brings the stored chunks and vectors in line with what is known about the videos now. A job is
 * first compared with its stored rows in one transaction: unchanged texts keep their vectors,
 * vanished ones are deleted, and the rest wait in a LocalBuild. The waiting texts then go to the
 * vector tool in groups, and each group is saved in its own transaction. A video's row in
 * `local_videos` is written once no vector is missing. After these commits the video is dropped
 * from the index in memory, so that the next search reads it again.
 */
#include "video_chat/index/build.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

#include "base/json/record.h"
#include "base/message.h"
#include "base/sha256.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_chat/index/indexed_videos.h"
#include "video_store/jobs.h"
#include "video_store/library/job_list.h"
#include "video_text/chunk_document.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t texts_at_once = 1500;  // the most that has to be repeated after an interrupted run

struct PendingChunk {
    std::string job;
    VideoChunk chunk;
};
struct PendingVideo {
    VideoChunkDocument document = {};  // without its chunks
    int64_t read_at = 0;
    size_t missing = 0;  // chunks that have no vector yet
};

// Filled by compare_video and worked off by make_vectors. `chunks` is one flat list over all jobs,
// so a group may end in the middle of a video. `videos` has an entry for each job with chunks in
// that list, which store_group relies on.
struct LocalBuild {
    App& app;
    LocalBuildReport report = {};
    std::vector<PendingChunk> chunks = {};
    std::map<std::string, PendingVideo> videos = {};

    void tell(const std::string& label) const { emit_video_label(app, "video-local-progress", label); }
};

// Used to notice whether a text has changed since its vector was made.
std::string chunk_text_hash(std::string_view text) {
    // Sixteen hex digits are 64 bits of the digest. Only the text goes in, so a new kind or label
    // needs no new vector. Changing this calculation would make stored texts look changed and send
    // them to the model again.
    return digest_hex(sha256(text)).substr(0, 16);
}

// A row in `local_videos` means that all of the video's chunks have vectors. Its time is when the video was
// read, because anything learned while the model was working isn't included.
VideoAnswer<void> upsert_local_video(Database& database, const std::string& job,
                                     const VideoChunkDocument& document, int64_t read_at) {
    int64_t chunks = 0;
    // Counted from the table because kept and new chunks both belong to the video, so its chunks
    // must be written before this is called. COUNT(*) gives a row even when there are no chunks,
    // so front() is valid.
    const auto rows =
        TRY(query_videos(database, "SELECT COUNT(*) FROM local_chunks WHERE job_id = ?1", {job}));
    TRY(read_row(rows.front(), chunks));
    JsonWriter tags;
    write_json(tags, document.tags);
    TRY(query_videos(
        database,
        "INSERT INTO local_videos (job_id, title, channel, domain, category, ad, summary, tags, model, dims, "
        "chunks, built_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12) "
        "ON CONFLICT(job_id) DO UPDATE SET title = excluded.title, channel = excluded.channel, domain = "
        "excluded.domain, category = excluded.category, ad = excluded.ad, summary = excluded.summary, tags = "
        "excluded.tags, model = excluded.model, dims = excluded.dims, chunks = excluded.chunks, built_at = "
        "excluded.built_at",
        {job, document.title, document.channel, document.domain, document.category, int64_t(document.ad),
         document.summary, tags.take(), std::string(text_vector_model), int64_t(text_vector_size), chunks,
         read_at}));
    return {};
}

// ---- Finding changes

VideoAnswer<std::vector<std::string>> jobs_to_build(const std::optional<std::vector<std::string>>& ids) {
    std::vector<std::string> jobs;
    if (!ids) {
        Database database = TRY(open_main_db());
        for (const VideoJobEntry& job : TRY(query_video_job_list(database)))
            if (job.enrich_state == "done") jobs.push_back(job.id);
        return jobs;
    }
    std::unordered_set<std::string> seen;
    for (const std::string& id : *ids) {
        // An ID that is refused here fails the whole build before any row was changed.
        TRY(video_job_dir(id));
        // A repeated ID would queue its chunks twice, while compare_video's emplace keeps only the
        // first count. With 3 chunks queued as 6, `missing` would reach 0 at the third and wrap
        // around at the fourth.
        if (seen.insert(id).second) jobs.push_back(id);
    }
    return jobs;
}

VideoAnswer<std::unordered_map<std::string, std::string>> load_hashes(Database& database,
                                                                      const std::string& job) {
    std::unordered_map<std::string, std::string> hashes;
    for (const SqlRow& row :
         TRY(query_videos(database, "SELECT chunk_id, hash FROM local_chunks WHERE job_id = ?1", {job}))) {
        std::string id, hash;
        TRY(read_row(row, id, hash));
        hashes.emplace(std::move(id), std::move(hash));
    }
    return hashes;
}

// Keeps the vectors of unchanged texts and counts those that need one.
VideoAnswer<void> compare_chunks(Database& database, LocalBuild& build, const std::string& job,
                                 PendingVideo& video) {
    // Starts with all stored chunks of the job. The loop takes out those that the document still
    // has, so what remains is to be deleted.
    auto gone = TRY(load_hashes(database, job));
    for (VideoChunk& chunk : std::exchange(video.document.chunks, {})) {
        // A chunk skipped here stays in `gone`, so a text that became blank loses its old row
        // below.
        if (chunk.id.empty() || is_all_white_space(chunk.text)) continue;
        const auto stored = gone.extract(chunk.id);
        if (stored && stored.mapped() == chunk_text_hash(chunk.text)) {
            // Only writes rows that changed, since their vectors would be written again too.
            TRY(query_videos(database,
                             "UPDATE local_chunks SET kind = ?3, label = ?4 WHERE job_id = ?1 AND chunk_id = "
                             "?2 AND (kind <> ?3 OR label <> ?4)",
                             {job, chunk.id, chunk.kind, chunk.label}));
        } else {
            // A changed text keeps its old row until store_chunk overwrites it, so it doesn't
            // count as removed. If f0 and f1 are stored and the document has only a different f0,
            // that gives one pending chunk and one deletion.
            build.chunks.push_back({job, std::move(chunk)});
            ++video.missing;
        }
    }
    for (const auto& [id, hash] : gone) {
        TRY(query_videos(database, "DELETE FROM local_chunks WHERE job_id = ?1 AND chunk_id = ?2",
                         {job, id}));
    }
    build.report.removed += gone.size();
    return {};
}

VideoAnswer<void> compare_video(Database& database, LocalBuild& build, const std::string& job) {
    PendingVideo video{.read_at = int64_t(unix_time_ms())};
    auto document = build_video_chunks(database, job);
    if (!document) {
        build.report.errors.push_back({job, document.error()});
        return {};
    }
    video.document = *std::move(document);
    video.document.dataset = {};
    TRY(in_video_transaction(database, [&]() -> VideoAnswer<void> {
        TRY(compare_chunks(database, build, job, video));
        // Success still commits the deletions and label changes, while the video's own row waits
        // for store_group.
        if (video.missing) return {};
        ++build.report.videos;
        return upsert_local_video(database, job, video.document, video.read_at);
    }));
    // This comes after the commit, because a search in between could otherwise load the old rows
    // again and keep them.
    forget_indexed_video(job);
    if (video.missing) build.videos.emplace(job, std::move(video));
    return {};
}

// ---- New vectors

VideoAnswer<void> store_chunk(Database& database, const PendingChunk& pending, const Vector& vector) {
    const VideoChunk& chunk = pending.chunk;
    TRY(query_videos(
        database,
        "INSERT INTO local_chunks (job_id, chunk_id, kind, label, text, hash, vec) VALUES (?1, ?2, ?3, ?4, "
        "?5, ?6, ?7) ON CONFLICT(job_id, chunk_id) DO UPDATE SET kind = excluded.kind, label = "
        "excluded.label, text = excluded.text, hash = excluded.hash, vec = excluded.vec",
        {pending.job, chunk.id, chunk.kind, chunk.label, chunk.text, chunk_text_hash(chunk.text),
         SqlBlob{vector_bytes(vector)}}));
    return {};
}

VideoAnswer<bool> has_job(Database& database, const std::string& job) {
    return !TRY(query_videos(database, "SELECT 1 FROM video_jobs WHERE id = ?1", {job})).empty();
}

// Expects one vector for each chunk of the group, in the same order. A video that spans two groups
// keeps its count between the calls: with 4 missing and 3 of them in the first group, its row is
// written at the first chunk of the second.
VideoAnswer<void> store_group(LocalBuild& build, std::span<const PendingChunk> group,
                              const std::vector<Vector>& vectors) {
    Database database = TRY(open_main_db());
    TRY(in_video_transaction(database, [&]() -> VideoAnswer<void> {
        for (size_t i = 0; i < group.size(); ++i) {
            const std::string& job = group[i].job;
            if (!TRY(has_job(database, job))) continue;  // removed while the model was working
            TRY(store_chunk(database, group[i], vectors[i]));
            PendingVideo& video = build.videos.at(job);
            if (--video.missing) continue;
            TRY(upsert_local_video(database, job, video.document, video.read_at));
            ++build.report.videos;
        }
        return {};
    }));
    for (const PendingChunk& pending : group) forget_indexed_video(pending.job);
    return {};
}

VideoAnswer<void> make_vectors(LocalBuild& build) {
    // 3200 texts make groups of 1500, 1500 and 200, announced as 0, 1500 and 3000. Groups already
    // stored survive a later failure, since the next build finds their hashes unchanged.
    for (size_t done = 0; done < build.chunks.size(); done += texts_at_once) {
        build.tell(fill("글을 벡터로 바꾸는 중 {}/{}", done, build.chunks.size()));
        const auto group =
            std::span(build.chunks).subspan(done, std::min(texts_at_once, build.chunks.size() - done));
        std::vector<std::string> texts;
        for (const PendingChunk& pending : group) texts.push_back(pending.chunk.text);
        // The vectors are finished before store_group opens the database, so no transaction is
        // held while the model works.
        TRY(store_group(build, group, TRY(embed_texts_batch(texts))));
    }
    return {};
}

}  // namespace

VideoAnswer<LocalBuildReport> build_local_index(App& app,
                                                const std::optional<std::vector<std::string>>& ids) {
    if (!text_vector_tool_ready()) return fail(std::string(no_text_vector_tool));
    LocalBuild build{app};
    const std::vector<std::string> jobs = TRY(jobs_to_build(ids));
    {
        Database database = TRY(open_main_db());
        for (const std::string& job : jobs) TRY(compare_video(database, build, job));
    }
    // Counts the texts to be sent, including those of a video that is removed before its vectors
    // are stored.
    build.report.embedded = build.chunks.size();
    TRY(make_vectors(build));
    build.tell(fill("영상 {}개 · 새 벡터 {}개", build.report.videos, build.report.embedded));
    return build.report;
}

}  // namespace app
