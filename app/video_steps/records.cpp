// Extracts recipes, product data and skills for agents.
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_steps/learned.h"
#include "video_steps/pictures.h"

namespace app {

using namespace stage;

namespace {

std::string timed_lines(const LearnedVideo& video, size_t most) {
    std::string text;
    for (const TranscriptLine& line : video.lines)
        text += fill("[{}-{}] {}\n", line.start, line.end, line.text);
    return std::string(truncate_chars(text, most));
}

}  // namespace

std::string_view LearnedVideo::title() const {
    return text_at(job, {"title"});
}

double job_duration(const JsonValue& job) {
    const auto seconds = json_at(job, {"duration"}).number();
    return seconds ? *seconds : json_at(job, {"frame_count"}).number().value_or(10);
}

double LearnedVideo::duration(double least) const {
    return std::max(job_duration(job), least);
}

AgentAnswer extract_recipe(const AiClient& client, const LearnedVideo& video) {
    return ask_step(client, recipe_step,
                    {.prompt = stage::fill(recipe_step.text(), video.title(), timed_lines(video, 40'000)),
                     .pictures = pick_even_frames(video.job, 8, "{}초 화면")});
}

AgentAnswer extract_product_specs(const AiClient& client, const LearnedVideo& video) {
    return ask_step(client, tech_step,
                    {.prompt = stage::fill(tech_step.text(), video.title(), timed_lines(video, 40'000))});
}

AgentAnswer distill_agent_skill(const AiClient& client, const LearnedVideo& video) {
    return ask_step(client, skill_step,
                    {.prompt = stage::fill(skill_step.text(), video.title(), timed_lines(video, 42'000)),
                     .pictures = pick_even_frames(video.job, 10, "{}초 코드/터미널 화면")});
}

}  // namespace app
