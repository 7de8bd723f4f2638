// Describes the motion in a video so that it can be recreated.
#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "base/saturate.h"
#include "base/text/unicode.h"
#include "video_steps/learned.h"
#include "video_steps/pictures.h"
#include "video_tools/pictures/sheets.h"

namespace app {

using namespace stage;

namespace {

std::string or_else(std::string_view text, std::string_view otherwise) {
    return std::string(text.empty() ? otherwise : text);
}

std::vector<ReferenceImage> pictures_of(const std::vector<MotionSheet>& sheets, const LearnedVideo& video) {
    if (sheets.empty()) return pick_even_frames(video.job, 10, "{}초 화면");
    std::vector<ReferenceImage> pictures;
    for (const MotionSheet& sheet : sheets) pictures.push_back({sheet.label, sheet.path});
    return pictures;
}

JsonValue::Array list_sheets(const SheetKind& kind, const std::vector<MotionSheet>& sheets, bool with_grid) {
    JsonValue::Array list;
    for (const MotionSheet& sheet : sheets) {
        JsonValue::Object entry{{"label", sheet.label},
                                {"start_sec", sheet.start_sec},
                                {"end_sec", sheet.end_sec},
                                {"fps", kind.fps},
                                {"path", sheet.path.native()}};
        if (with_grid) entry["grid"] = kind.grid;
        list.push_back(std::move(entry));
    }
    return list;
}

std::string frame_line(const JsonValue& frame) {  // for the model that analyses motion
    const std::string number = std::to_string(whole_at(frame, {"index"}));
    const double time = json_at(frame, {"time_sec"}).number().value_or(0);
    return fill("- [#{}{} | {}s] 역할:{} | 텍스트:\"{}\" | 화면:{} | 모션변화:{}\n",
                number.size() < 2 ? "0" : "", number, fixed_number(time, 2), text_at(frame, {"scene_type"}),
                text_at(frame, {"on_screen_text"}), text_at(frame, {"visual"}),
                text_at(frame, {"motion_delta"}));
}

}  // namespace

AgentAnswer extract_shorts_motion_template(const AiClient& client, const LearnedVideo& video) {
    const double duration = video.duration(2);
    const auto sheets = build_sheets(motion_strips, text_at(video.job, {"dir"}), duration);
    const std::string text = timed_text(video.lines);
    const auto frames = int64_t(std::round(std::clamp(duration, 6.0, 20.0) * 60));
    JsonValue answer = TRY(
        ask_step(client, motion_step,
                 {.prompt = fill(motion_step.text(), frames, fixed_number(duration, 1), video.title(),
                                 or_else(truncate_chars(text, 12'000), "(대사 없음 — 화면 모션 중심 쇼츠)")),
                  .pictures = pictures_of(sheets, video)}));
    (*answer.get<JsonValue::Object>())["strips"] = list_sheets(motion_strips, sheets, false);
    return answer;
}

AgentAnswer reverse_engineer_motion_blueprint(const AiClient& client, const LearnedVideo& video) {
    const double duration = video.duration(1);
    const auto sheets = build_sheets(cine_sheets, text_at(video.job, {"dir"}), duration);
    std::string frames, speech;
    for (const JsonValue& frame : list_at(video.frame_scan, {"frames"})) frames += frame_line(frame);
    for (const TranscriptLine& line : video.lines)
        speech += fill("[{}s~{}s] {}\n", fixed_number(line.start, 1), fixed_number(line.end, 1), line.text);
    const auto total = saturate<int64_t>(std::round(duration * 60));
    const std::string seconds = fixed_number(duration, 1);
    JsonValue answer = TRY(ask_step(
        client, cine_step,
        {.prompt =
             fill(cine_step.text(), seconds, total, seconds, fixed_number(duration, 2), total, video.title(),
                  or_else(truncate_chars(frames, 22'000),
                          "(첨부된 10fps 4x3 컨택트 시트 이미지를 직접 정밀 판독)"),
                  or_else(truncate_chars(speech, 8000),
                          "(성우 대사 없음 — BGM 및 UI 인터랙션 사운드 이펙트 기반 모션)")),
         .pictures = pictures_of(sheets, video)}));
    auto& members = *answer.get<JsonValue::Object>();
    members["blueprint_version"] = "1.0";
    members["contact_sheets"] = list_sheets(cine_sheets, sheets, true);
    return answer;
}

}  // namespace app
