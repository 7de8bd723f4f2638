/*
 * Asks a model to correct recognised speech and to choose a video's domain, and checks each answer
 * before it is used. Corrections travel as JSON objects that name a line by its index in the whole
 * list, so the lines must keep their order between correcting and applying. The domain lives in
 * the job's row, where "auto" means that it is still open. A guess is stored a second time with
 * the job's learned data, and forget_guessed_domain compares the two to decide whether the
 * question may be opened again.
 */
#include "video_steps/transcript_steps.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_steps/pictures.h"
#include "video_store/dictionary.h"
#include "video_store/domains.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;

namespace {

// Lines per question: 401 lines make two questions, one for 0 to 399 and one for 400 alone.
constexpr size_t lines_at_once = 400;

std::string dictionary_names() {
    auto database = open_main_db();
    // The failure needs no message, as the next line treats it like an empty list. So a database
    // that can't be opened costs the prompt its names, but doesn't stop the correction.
    const auto names = database ? load_dictionary_names(*database, 300) : fail(std::string());
    return names && !names->empty() ? join(*names) : "(아직 없음)";
}

// Finds the line by its number. Ignores entries without such a line or without a change.
std::optional<JsonValue> read_correction(const JsonValue& entry, std::span<const TranscriptLine> lines) {
    const auto* index = json_at<uint64_t>(entry, {"idx"});
    const std::string_view fixed = trim_white_space(text_at(entry, {"fixed"}));
    if (!index || *index >= lines.size() || fixed.empty()) return std::nullopt;
    const std::string& original = lines[*index].text;
    // Both sides are trimmed, so a change of outer spaces alone doesn't count: "그대로" is no
    // correction of " 그대로 ". The object below still keeps the original untrimmed.
    if (fixed == trim_white_space(original)) return std::nullopt;
    return JsonValue::Object{{"idx", *index},
                             {"original", original},
                             {"fixed", fixed},
                             {"reason", json_at(entry, {"reason"})},
                             {"sure", flag_at(entry, {"sure"})}};
}

}  // namespace

VideoAnswer<JsonValue::Array> correct_transcript_with_ai(const AiClient& client, std::string_view domain_id,
                                                         const AboutVideo& video) {
    JsonValue::Array corrections;
    const VideoDomain& domain = transcript_domain(domain_id);
    const std::string names = video.lines.empty() ? "" : dictionary_names();
    for (size_t first = 0; first < video.lines.size(); first += lines_at_once) {
        const size_t end = std::min(first + lines_at_once, video.lines.size());
        std::string text;
        // The number counts from the start of the video, not of the slice, so read_correction can
        // use it as an index directly.
        for (size_t i = first; i < end; ++i) text += fill("[{}] {}\n", i, video.lines[i].text);
        // Each part has its own limit, so a long description can't crowd out the lines. A failed
        // question ends the whole call, and corrections from earlier slices are dropped with it.
        const JsonValue answer =
            TRY(ask_step(client, correct_step,
                         {.prompt = fill(correct_step.text(), domain.speech_label, domain.speech_hint,
                                         video.title, truncate_chars(video.description, 3000),
                                         truncate_chars(names, 6000), truncate_chars(text, 60'000)),
                          .label = fill("자막 교정 {}~{}줄", first + 1, end)}));
        for (const JsonValue& entry : list_at(answer, {"corrections"})) {
            if (auto correction = read_correction(entry, video.lines))
                corrections.push_back(*std::move(correction));
        }
    }
    return corrections;
}

std::vector<TranscriptLine> apply_transcript_corrections(std::vector<TranscriptLine> lines,
                                                         const JsonValue::Array& corrections) {
    for (const JsonValue& correction : corrections) {
        const auto* index = json_at<uint64_t>(correction, {"idx"});
        const auto* fixed = json_at<std::string>(correction, {"fixed"});
        // The index is checked again because the list may be shorter than the one that was
        // corrected. If two corrections name the same line, the later one wins.
        if (index && fixed && *index < lines.size()) lines[*index].text = *fixed;
    }
    return lines;
}

VideoAnswer<std::string> classify_video_content(const AiClient& client, const std::string& job,
                                                const AboutVideo& video) {
    std::string domain;
    {
        // The inner block ends this connection's life before the model is asked; another one is
        // opened for the answer.
        Database database = TRY(open_main_db());
        domain = TRY(load_video_job_domain(database, job));
    }
    if (domain != "auto") return domain;

    const auto frames = TRY(video_job_dir(job)) / "frames";
    std::string text;
    for (const TranscriptLine& line : video.lines) text += line.text + "\n";
    if (text.empty()) text = "(음성 대사 없음 — 화면 이미지 중심으로 판별할 것)";
    const JsonValue answer =
        TRY(ask_step(client, classify_step,
                     {.prompt = fill(classify_step.text(), video.title,
                                     truncate_chars(video.description, 1500), truncate_chars(text, 4000)),
                      .pictures = pick_even_frames(frames, count_dir_entries(frames), 3, "{}초 대표 화면")}));
    domain = text_at(answer, {"domain"});
    // An answer of "auto" would leave the question open, and an unknown name such as "Fashion"
    // would be stored as a domain. Both become "other".
    if (domain == "auto" || !is_video_domain(domain)) domain = "other";
    Database database = TRY(open_main_db());
    // This copy of the guess is what forget_guessed_domain later compares with the job's domain.
    TRY(put_video_enrich_data(database, job, own_keys.guessed_domain, domain));
    return settle_video_job_domain(database, job, domain);
}

VideoAnswer<void> forget_guessed_domain(const std::string& job) {
    Database database = TRY(open_main_db());
    const JsonValue learned = TRY(load_video_enrich(database, job));
    // A domain that differs from the guess was set in another way and stays, which counts as
    // success. If they are equal, "auto" makes the next classify_video_content ask again.
    if (text_at(learned, {"data", own_keys.guessed_domain}) != TRY(load_video_job_domain(database, job)))
        return {};
    return set_video_job_domain(database, job, "auto");
}

}  // namespace app
