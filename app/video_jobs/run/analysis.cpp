/*
 * Takes a film from its source to a stored result. fetch_video_source downloads a web address, and
 * ingest_video_source then fills one Analysis step by step: it checks and names the film, splits
 * it, transcribes and corrects the speech, and looks for moments if the video is about fashion.
 * The result is stored before the enrichment builds on it. Trouble that costs only part of the
 * result, such as a missing recogniser, becomes a note, while other errors end the run.
 */
#include "video_jobs/run/analysis.h"

#include <cmath>

#include "agents/question/ai_client.h"
#include "base/json/file.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "media/probe.h"
#include "system/tools.h"
#include "video_jobs/run/enrichment.h"
#include "video_jobs/run/moments.h"
#include "video_jobs/run/speech.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_store/library/settings.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_title = 500;  // sites allow a hundred characters, and lists show everything

// The state of one run, which each step extends for the next. It refers to the job, which must
// outlive it.
struct Analysis {
    const VideoJobContext& job;
    std::string source;
    DownloadedVideo video = {};
    std::string title = {}, description = {};
    uint64_t frame_count = 0;
    JsonValue::Array notes = {};
    // The first list keeps the words as they were recognised and goes into the result. The second
    // is what the AI is told about the video.
    std::vector<TranscriptLine> heard = {}, corrected = {};
    JsonValue::Array corrections = {}, moments = {};

    AboutVideo about() const { return {title, description, corrected}; }
};

// ---- The film

VideoAnswer<void> check_film(const Analysis& run) {
    if (!find_ffmpeg()) return fail(std::string("ffmpeg가 없어요"));
    if (!is_web_address(run.source)) report_analysis_step(run.job, "download", "영상 파일을 읽는 중");
    const auto probe = probe_media_file(run.video.file);
    // A file that can't be probed passes here and is left to the later steps.
    if (!probe || probe->duration < max_video_seconds) return {};
    std::error_code ignored;
    if (is_web_address(run.source)) fs::remove(run.video.file, ignored);  // nobody else would delete it
    return fail(std::string("24시간이 넘는 영상은 분석할 수 없어요"));
}

VideoAnswer<void> name_job(Analysis& run) {
    // Films without a title in their info, such as local files, are named after the file. Its name
    // may not be valid UTF-8, so it is converted first.
    const auto* title = json_at<std::string>(run.video.info, {"title"});
    run.title = truncate_chars(title ? *title : to_utf8(run.video.file.stem().native()), max_title);
    run.description = text_at(run.video.info, {"description"});
    const fs::path file = run.job.folder / "meta.json";
    auto meta = read_json_file_value(file);
    // Only the title is replaced, because result_of still needs the time of creation from this
    // file. A failed write is ignored, as the database gets the title too.
    if (meta && meta->get<JsonValue::Object>()) {
        (*meta->get<JsonValue::Object>())["title"] = run.title;
        (void)write_json_pretty_file(file, *meta);
    }
    Database database = TRY(open_main_db());
    return set_video_job_title(database, run.job.id, run.title);
}

// ---- Sound and pictures

VideoAnswer<void> take_apart(Analysis& run) {
    report_analysis_step(run.job, "split", "소리와 영상을 나누는 중");
    const bool has_sound = TRY(split_audio_video(run.video.file, run.job.folder));
    // A download is in the job's folder already. A local film stays where it is and gets a link
    // there.
    if (!is_web_address(run.source)) keep_whole(run.video.file, run.job.folder);
    report_analysis_step(run.job, "frames", "1초마다 프레임을 뽑는 중");
    run.frame_count = TRY(extract_frames(run.video.file, run.job.folder));
    if (run.frame_count == 0) return fail(std::string("프레임을 하나도 뽑지 못했어요"));
    // Silence is no error. The list of heard lines stays empty, so there is nothing to correct and
    // the later steps rely on the frames.
    if (!has_sound) {
        run.notes.push_back("소리 트랙이 없는 무음 영상이라 화면 프레임 중심으로 분석했어요");
        return {};
    }
    // Without a recogniser the run goes on with a note, but a transcription that was started and
    // failed ends it.
    if (const auto recogniser = find_recogniser_with_model()) {
        run.heard = TRY(transcribe_in_turn(run.job, *recogniser));
        if (run.heard.empty()) run.notes.push_back(no_voice_over_notice);
    } else {
        run.notes.push_back(recogniser.error());
    }
    return {};
}

// ---- Speech

VideoAnswer<void> correct(Analysis& run, const AiClient& client) {
    // Starts as a copy, so that the question below has lines to show and the later steps have some
    // even if the correction fails.
    run.corrected = run.heard;
    if (run.heard.empty()) return {};
    report_analysis_step(run.job, "correct", "받아쓴 자막의 오타와 잘못 들은 말을 고치는 중");
    std::string domain;
    {
        // The block closes the database before the question to the AI, which can take long.
        Database database = TRY(open_main_db());
        domain = TRY(load_video_job_domain(database, run.job.id));
    }
    auto corrections = correct_transcript_with_ai(client, domain, run.about());
    if (corrections) {
        run.corrections = *std::move(corrections);
        run.corrected = apply_transcript_corrections(run.heard, run.corrections);
    } else {
        run.notes.push_back(fill("{}: {}", no_corrections_notice, truncate_chars(corrections.error(), 200)));
    }
    return {};
}

// ---- The result

JsonValue finite(double number) {
    // JSON has no way to write infinity or NaN, so these become null.
    return std::isfinite(number) ? JsonValue(number) : JsonValue();
}

JsonValue result_of(const Analysis& run, const AiClient& client) {
    const JsonValue& info = run.video.info;
    const auto meta = read_json_file_value(run.job.folder / "meta.json");
    // The time of creation is taken from the job's own file, so analysing a video again doesn't
    // make it look new.
    const auto* created = meta ? json_at<uint64_t>(*meta, {"created_at"}) : nullptr;
    // If the info has no duration, the number of frames is used, because one is taken per second:
    // 240 frames give 240 seconds. The transcript is the uncorrected one, since the corrections
    // are stored apart.
    return JsonValue::Object{
        {"channel", text_at(info, {"channel"}, text_at(info, {"uploader"}))},
        {"created_at", created ? *created : unix_time_ms()},
        {"dir", run.job.folder.native()},
        {"duration", finite(json_at(info, {"duration"}).number().value_or(double(run.frame_count)))},
        {"frame_count", run.frame_count},
        {"frames_dir", (run.job.folder / "frames").native()},
        {"id", run.job.id},
        {"model", client.model},
        {"moments", run.moments},
        {"notes", run.notes},
        {"source", run.source},
        {"title", run.title},
        {"transcript", transcript_json(run.heard)},
        {"via", ai_client_name(client)},
        {"webpage_url",
         text_at(info, {"webpage_url"}, is_web_address(run.source) ? std::string_view(run.source) : "")},
    };
}

VideoAnswer<void> store(const Analysis& run, const JsonValue& result) {
    // Nothing is written once the program is ending, so the job still counts as unfinished and is
    // continued at the next start.
    if (run.job.is_over()) return fail(std::string("앱이 꺼지는 중이에요"));
    TRY(write_json_pretty_file(run.job.folder / "result.json", result));
    Database database = TRY(open_main_db());
    TRY(store_video_result(database, result));
    return change_video_enrich_data(database, run.job.id, [&](VideoData data) -> VideoAnswer<void> {
        // Replaces the earlier corrections even if there are none now, because they belong to a
        // transcript that has just been overwritten.
        data[own_keys.corrections] = run.corrections;
        data.members.erase(own_keys.skips);  // they refer to lines of the earlier transcript
        data.members.erase("items");         // these refer to its moments
        return {};
    });
}

}  // namespace

void keep_whole(const fs::path& film, const fs::path& folder) {
    // In lower case, a film called A.MP4 gets the link video.mp4.
    const std::string extension = lower_case(film.extension().native());
    const bool is_found =
        extension == ".mp4" || extension == ".webm" || extension == ".mov" || extension == ".mkv";
    // A film in the job's folder needs no link, and if it were called video.mp4 itself, the
    // removal below would delete it.
    if (!is_found || film.parent_path() == folder) return;
    const fs::path link = folder / ("video" + extension);
    std::error_code ignored;
    // A link from an earlier run would make the new one fail. Removing it deletes the link and not
    // the film behind it.
    fs::remove(link, ignored);
    // The path must be absolute, because a relative one would be resolved from the link's folder.
    fs::create_symlink(fs::absolute(film), link, ignored);
}

bool is_web_address(std::string_view source) {
    return source.starts_with("https://") || source.starts_with("http://");
}

VideoAnswer<std::optional<DownloadedVideo>> fetch_video_source(const VideoJobContext& job,
                                                               const std::string& address) {
    const std::string step = "download", label = "영상을 내려받는 중";
    report_analysis_step(job, step, label, 0);
    const auto ffmpeg = find_ffmpeg();
    if (!ffmpeg) return fail(std::string("ffmpeg가 없어요"));
    const auto program = find_tool_in_search_path({"yt-dlp"});
    if (!program) return fail(std::string("yt-dlp가 없어요"));
    auto video = download_video(
        {.program = *program,
         .ffmpeg = *ffmpeg,
         .cookies_browser = read_cookies_browser(),
         .folder = job.folder,
         .address = address,
         .others_wait = [&] { return video_queue(job.app).has_waiting(VideoWork::Download); }},
        [&](double ratio) {
            emit_video_progress(
                job.app, {.job = job.id, .kind = "analyze", .step = step, .label = label, .ratio = ratio});
        });
    // Partial files stay if the program is ending, since the job is continued later. After any
    // other failure they are removed.
    if (!video && !job.is_over()) remove_unfinished_downloads(job.folder);
    return video;
}

VideoAnswer<void> ingest_video_source(const VideoJobContext& job, const std::string& source,
                                      DownloadedVideo video) {
    // Loaded first, so that a failure here ends the run before any slow step.
    const auto key = TRY(load_anthropic_api_key(job.app));
    Analysis run{job, source, std::move(video)};
    TRY(check_film(run));
    TRY(name_job(run));
    TRY(take_apart(run));
    const AiClient client = TRY(new_ai_client(key, job.folder, job.id));
    const VideoReport report = [&](const auto& step, const auto& label, auto ratio) {
        report_analysis_step(job, step, label, ratio);
    };
    TRY(correct(run, client));
    // The kind is decided after the correction, so that misheard words don't mislead it. Other
    // kinds keep an empty list of moments.
    if (TRY(classify_video_content(client, job.id, run.about())) == "fashion") {
        if (run.corrected.empty()) run.notes.push_back(no_speech_moments_notice);
        run.moments = TRY(find_moments(job, client, run.about(), run.frame_count, report));
    }
    const JsonValue result = result_of(run, client);
    // Must come before the enrichment, which is told that the corrections are already stored. The
    // result also remains if the enrichment fails.
    TRY(store(run, result));
    const auto learned = run_video_enrichment(job, client, result, report, Corrections::Stored);
    // If the program is ending, no error is recorded, because the enrichment was only interrupted.
    if (learned || job.is_over()) return learned;
    Database database = TRY(open_main_db());
    // The analysis itself is stored by now, so a failed enrichment is recorded as the video's
    // state and the run still succeeds.
    return set_video_enrich_state(database, job.id,
                                  {.state = "error", .label = "정리하지 못했어요", .error = learned.error()},
                                  int64_t(unix_time_ms()));
}

}  // namespace app
