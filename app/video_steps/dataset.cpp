// Collects neutral facts about a video in a form that can be compared with others.
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_steps/learned.h"
#include "video_steps/pictures.h"
#include "video_store/domains.h"
#include "video_store/products/items.h"

namespace app {

using namespace stage;

namespace {

// `text` turns an entry into its text. Empty texts at the start add no separator, but a later
// empty one does.
template <class List, class Text>
std::string join_texts(const List& list, const Text& text) {
    std::string joined;
    for (const auto& entry : list) joined.append(joined.empty() ? "" : ", ").append(text(entry));
    return joined;
}

// Parses the step's schema anew for each call and narrows it to one kind of video, so the shared
// text stays unchanged. The lookups are dereferenced unchecked: the schema must have "category"
// and "tags" as objects under "properties".
JsonValue schema_of(const VideoDomain& domain) {
    JsonValue schema = parse_json(dataset_step.schema()).value();
    auto& members = *schema.get<JsonValue::Object>()->get("properties")->get<JsonValue::Object>();
    (*members["category"].get<JsonValue::Object>())["enum"] =
        JsonValue::Array(domain.categories.begin(), domain.categories.end());
    JsonValue::Object groups;
    JsonValue::Array names;
    // Each group becomes a list of texts and is also required. Two groups give two properties and
    // two required names, so an answer can't leave a group out.
    for (const TagGroup& group : domain.tags) {
        groups[group.key] =
            JsonValue::Object{{"type", "array"}, {"items", JsonValue::Object{{"type", "string"}}}};
        names.push_back(group.key);
    }
    auto& tags = *members["tags"].get<JsonValue::Object>();
    tags["properties"] = std::move(groups);
    tags["required"] = std::move(names);
    return schema;
}

std::string moment_line(const JsonValue& moment) {
    return fill("- {} / 상품: {}\n", text_at(moment, {"summary"}),
                join_texts(list_at(moment, {"items"}), item_label));
}

// A missing time is shown as 0. The caption gets a field only if there is one, so the model isn't
// shown empty quotes.
std::string dataset_frame_line(const JsonValue& frame) {
    const std::string time = fixed_number(json_at(frame, {"time_sec"}).number().value_or(0), 1);
    const std::string_view text = text_at(frame, {"on_screen_text"}), visual = text_at(frame, {"visual"}),
                           motion = text_at(frame, {"motion_delta"});
    if (text.empty()) return fill("- [{}s] 화면: {} / 모션: {}\n", time, visual, motion);
    return fill("- [{}s] 화면자막: \"{}\" | 화면: {} | 모션: {}\n", time, text, visual, motion);
}

}  // namespace

AgentAnswer build_video_dataset(const AiClient& client, const LearnedVideo& video) {
    const VideoDomain& domain = dataset_domain(video.domain);
    std::string moments, frames, speech;
    // Missing lists add no lines. An empty `frames` matters below, where it changes both the
    // prompt and the number of pictures.
    for (const JsonValue& moment : list_at(video.job, {"moments"})) moments += moment_line(moment);
    for (const JsonValue& frame : list_at(video.frame_scan, {"frames"})) frames += dataset_frame_line(frame);
    for (const TranscriptLine& line : video.lines) speech += line.text + "\n";
    const std::string tags = join_texts(
        domain.tags, [](const TagGroup& group) { return fill("{}({})", group.key, group.description); });
    const std::string own_tags = join_texts(video.tags, std::identity());
    const std::string terms = join_texts(video.terms, [](const JsonValue& term) {
        return fill("{}({})", text_at(term, {"name"}), text_at(term, {"meaning"}));
    });
    // The arguments must keep the order of the placeholders in the step's text, which is why the
    // heading is passed three times. Long parts are cut one by one, so a long transcript can't
    // push out the frames or the record. Without frame descriptions the model gets 12 pictures
    // instead of 3, and a note to look at them directly.
    return ask_step(
        client, dataset_step,
        {.prompt =
             fill(dataset_step.text(), domain.label, domain.focus, tags, own_tags.empty() ? "없음" : own_tags,
                  domain.heading, domain.heading, video.title(),
                  frames.empty() ? "(첨부된 스크린샷 이미지를 직접 참고)" : truncate_chars(frames, 18'000),
                  moments, domain.heading, truncate_chars(json_text(video.record), 12'000),
                  truncate_chars(terms, 4000), truncate_chars(speech, 30'000)),
         .pictures = pick_even_frames(video.job, frames.empty() ? 12 : 3, "{}초 스크린샷 프레임"),
         .schema = schema_of(domain)});
}

}  // namespace app
