/*
 * Stores a channel with its videos and reads it back together with the jobs made for them. Each
 * save moves the time of the previous fetch aside and leaves a video's first_seen as it was;
 * load_channel_detail compares the two to tell which videos are new. No key links videos to jobs:
 * the jobs are loaded once per channel and matched in memory, by looking for the video's ID in
 * their addresses.
 */
#include "video_store/channels/channels.h"

#include <algorithm>

namespace app {

using namespace stage;

namespace {

// An empty optional becomes SQL's NULL, which the COALESCE calls in save_channel need to recognise
// a missing value.
template <class T>
SqlValue value_or_null(const std::optional<T>& value) {
    return value ? SqlValue(*value) : SqlValue();
}

struct LinkedJob {
    std::string id, source, page;
    bool is_done = false;
    std::optional<std::string> error;
};

// If a video has several jobs, the one to which it should lead comes first.
VideoAnswer<std::vector<LinkedJob>> load_linked_jobs(Database& database) {
    std::vector<LinkedJob> jobs;
    // Finished jobs come first, then those without an error, then the newest. So an older finished
    // job goes before a newer running one, and that before a failed one. link_job takes the first
    // match and depends on this order.
    for (const SqlRow& row : TRY(query_videos(database,
                                              "SELECT id, source, webpage_url, done, error FROM video_jobs "
                                              "ORDER BY done DESC, error IS NOT NULL, created_at DESC"))) {
        LinkedJob& job = jobs.emplace_back();
        // The targets must stand in the order of the selected columns.
        TRY(read_row(row, job.id, job.source, job.page, job.is_done, job.error));
    }
    return jobs;
}

void link_job(const std::vector<LinkedJob>& jobs, ChannelVideo& video) {
    // Every text contains the empty one, so without this check a video without an ID would be
    // linked to the first job.
    if (video.video_id.empty()) return;
    const auto job = std::ranges::find_if(jobs, [&](const LinkedJob& job) {
        return job.source.contains(video.video_id) || job.page.contains(video.video_id);
    });
    if (job == jobs.end()) return;
    video.job = job->id;
    // The error is looked at first, so a job that is done but has an error shows as "error".
    video.job_state = job->error ? "error" : job->is_done ? "done" : "running";
}

}  // namespace

VideoAnswer<void> save_channel(Database& database, const std::string& id, const std::string& title,
                               const std::string& handle, std::span<const ChannelVideoEntry> videos,
                               int64_t now) {
    // One transaction covers the channel and its videos, so the fetch times never change without
    // the list that belongs to them.
    return in_video_transaction(database, [&]() -> VideoAnswer<void> {
        // In an update, channels.fetched_at still means the old value. After saves at 100 and 200
        // the row holds 200 and, as the previous time, 100. A new channel gets 0 there.
        TRY(query_videos(database,
                         "INSERT INTO channels (id, title, handle, fetched_at, prev_fetched_at) "
                         "VALUES (?1, ?2, ?3, ?4, 0) ON CONFLICT(id) DO UPDATE SET title = excluded.title, "
                         "handle = excluded.handle, prev_fetched_at = channels.fetched_at, "
                         "fetched_at = excluded.fetched_at",
                         {id, title, handle, now}));
        for (const ChannelVideoEntry& video : videos) {
            // first_seen is missing from the update on purpose of the comparison in
            // load_channel_detail: it keeps the time of the first save. Duration and views keep
            // their old value if this fetch has none, and videos that are no longer listed stay in
            // the table.
            TRY(query_videos(
                database,
                "INSERT INTO channel_videos (channel_id, video_id, kind, title, url, duration, views, thumb, "
                "position, first_seen) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10) "
                "ON CONFLICT(channel_id, video_id) DO UPDATE SET kind = excluded.kind, "
                "title = excluded.title, url = excluded.url, thumb = excluded.thumb, "
                "position = excluded.position, duration = COALESCE(excluded.duration, duration), "
                "views = COALESCE(excluded.views, views)",
                {id, video.video_id, video.kind, video.title, video.url, value_or_null(video.duration),
                 value_or_null(video.views), video.thumb, video.position, now}));
        }
        return {};
    });
}

VideoAnswer<std::vector<ChannelSummary>> list_channels(Database& database) {
    std::vector<ChannelSummary> channels;
    // The comparison kind = 'short' gives 0 or 1, so the picture of another kind of video is
    // preferred, and among equals the one with the lowest position. Without a picture the result
    // is an empty text.
    for (const SqlRow& row : TRY(query_videos(database, R"(
SELECT id, title, handle, fetched_at, (SELECT COUNT(*) FROM channel_videos v WHERE v.channel_id = c.id),
  COALESCE((SELECT thumb FROM channel_videos v WHERE v.channel_id = c.id AND thumb != ''
            ORDER BY kind = 'short', position LIMIT 1), '')
FROM channels c ORDER BY fetched_at DESC)"))) {
        ChannelSummary& channel = channels.emplace_back();
        TRY(read_row(row, channel.id, channel.title, channel.handle, channel.fetched_at, channel.count,
                     channel.thumb));
    }
    return channels;
}

VideoAnswer<std::optional<ChannelDetail>> load_channel_detail(Database& database, const std::string& id) {
    const auto rows = TRY(query_videos(
        database, "SELECT id, title, handle, fetched_at, prev_fetched_at FROM channels WHERE id = ?1", {id}));
    // An unknown channel is an empty result, not an error.
    if (rows.empty()) return std::nullopt;
    ChannelDetail channel;
    int64_t before = 0;
    TRY(read_row(rows[0], channel.id, channel.title, channel.handle, channel.fetched_at, before));
    const std::vector<LinkedJob> jobs = TRY(load_linked_jobs(database));
    for (const SqlRow& row :
         TRY(query_videos(database,
                          "SELECT video_id, kind, title, url, thumb, duration, views, first_seen "
                          "FROM channel_videos WHERE channel_id = ?1 ORDER BY kind, position",
                          {id}))) {
        ChannelVideo& video = channel.videos.emplace_back();
        int64_t first_seen = 0;
        TRY(read_row(row, video.video_id, video.kind, video.title, video.url, video.thumb, video.duration,
                     video.views, first_seen));
        // After the first save `before` is 0 and nothing counts as new. After saves at 100 and
        // 200, a video first seen at 200 is new and one from 100 isn't; a third save ends that for
        // both.
        video.is_new = before > 0 && first_seen > before;
        link_job(jobs, video);
    }
    return channel;
}

}  // namespace app
