// Finds the clothes in a moment, and their places in its pictures.
#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_steps/groups.h"
#include "video_steps/products/products.h"

namespace app {

using namespace stage;

namespace {

// Writes minutes and seconds, such as 62:05.
std::string clock_text(double seconds) {
    // The comparison is false for NaN too, which becomes 0. The upper limit keeps the conversion
    // to an integer defined for huge values.
    const auto whole = seconds > 0 ? uint64_t(std::min(seconds, 1e9)) : 0;
    // Drops fractions and pads the seconds: 64.5 becomes 1:04.
    return fill("{}:{}{}", whole / 60, whole % 60 < 10 ? "0" : "", whole % 60);
}

// Uses the frames that with_moment_frames adds. The title comes from the second and not from the
// file's name.
std::vector<ReferenceImage> moment_pictures(const JsonValue& moment) {
    std::vector<ReferenceImage> pictures;
    for (const JsonValue& frame : list_at(moment, {"frames"})) {
        pictures.push_back(
            {fill("{}초 프레임", whole_at(frame, {"second"})), std::string(text_at(frame, {"path"}))});
    }
    return pictures;
}

}  // namespace

// The moment must be an object, because its members are used without a check. A failed question is
// stored in the moment instead of being returned, so one failure doesn't cost the caller the
// moment.
JsonValue find_moment_products(const AiClient& client, const AboutVideo& video, JsonValue moment) {
    const double start = json_at(moment, {"start"}).number().value_or(0),
                 end = json_at(moment, {"end"}).number().value_or(0);
    const std::string said = words_around(video.lines, start, end);
    // The prompt rounds the times and the label cuts them off: 80.6 is 81 in the prompt and 1:20
    // in the label.
    auto answer =
        ask_step(client, moment_products_step,
                 {.prompt = fill(moment_products_step.text(), fixed_number(start, 0), fixed_number(end, 0),
                                 video.title, truncate_chars(video.description, 3000),
                                 said.empty() ? "(자막 없음)" : truncate_chars(said, 4000)),
                  .pictures = moment_pictures(moment),
                  .label = fill(moment_products_step.label, clock_text(start), clock_text(end))});
    auto& members = *moment.get<JsonValue::Object>();
    members["items"] = answer ? json_at(*answer, {"items"}) : JsonValue::Array();
    if (!answer) members["error"] = std::move(answer).error();
    return moment;
}

// ---- Places

namespace {

constexpr size_t frames_at_once = 6;

// A still and the items to look for in it. The pointers lead into the caller's items, which must
// outlive this.
struct SeenFrame {
    std::filesystem::path file;
    std::vector<const ItemFrame*> shown;
};

// Gathers items by still, in the order in which the stills first appear, so that each picture is
// sent once however many items it shows.
std::vector<SeenFrame> frames_without_boxes(std::span<const ItemFrame> items) {
    std::vector<SeenFrame> frames;
    for (const ItemFrame& item : items) {
        std::error_code error;
        // An array counts as a place even if it is empty. With the error code, a file that can't
        // be checked is treated as missing instead of throwing.
        if (json_at(item.item, {"box"}).get<JsonValue::Array>() ||
            !std::filesystem::exists(item.frame, error))
            continue;
        auto at = std::ranges::find(frames, item.frame, &SeenFrame::file);
        // Inserting can move the elements, so the iterator is taken anew.
        if (at == frames.end()) at = frames.insert(at, {item.frame, {}});
        at->shown.push_back(&item);
    }
    return frames;
}

std::vector<ItemBox> ask_boxes(const AiClient& client, std::span<const SeenFrame> frames) {
    std::vector<ReferenceImage> pictures;
    std::string lines;
    for (const SeenFrame& frame : frames) {
        // Pictures are numbered from 1 within a question. The size is read before the picture is
        // added here and after it below, so both give the same number: the third still is 3 in its
        // title and in its items' lines.
        pictures.push_back({fill("{}번 이미지", pictures.size() + 1), frame.file});
        for (const ItemFrame* item : frame.shown)
            lines += fill("- {}: {}번 이미지의 {}\n", item->key, pictures.size(), item_label(item->item));
    }
    const auto answer = ask_step(client, boxes_step,
                                 {.prompt = fill(boxes_step.text(), lines),
                                  .pictures = std::move(pictures),
                                  .label = fill(boxes_step.label, frames.size())});
    std::vector<ItemBox> boxes;
    // Failure becomes an empty list, so ask_in_groups gets no error from this question and the
    // other boxes aren't lost.
    if (!answer) return boxes;
    for (const JsonValue& found : list_at(*answer, {"boxes"})) {
        const JsonValue& box = json_at(found, {"box"});
        // The empty path reads the box itself. Boxes without exactly four elements are dropped,
        // but keys are passed on as answered.
        if (list_at(box, {}).size() == 4) boxes.push_back({std::string(text_at(found, {"key"})), box});
    }
    return boxes;
}

}  // namespace

std::vector<ItemBox> find_item_boxes(const AiClient& client, std::span<const ItemFrame> items) {
    // The tasks hold spans into this list, so it must stay unchanged until they have run.
    const std::vector<SeenFrame> frames = frames_without_boxes(items);
    std::vector<std::function<VideoAnswer<std::vector<ItemBox>>()>> tasks;
    for (size_t at = 0; at < frames.size(); at += frames_at_once) {
        // Seven stills make one question with six and one with a single still.
        const auto some = std::span(frames).subspan(at, std::min(frames_at_once, frames.size() - at));
        tasks.push_back([&client, some] { return ask_boxes(client, some); });
    }
    std::vector<ItemBox> boxes;
    const auto answers = ask_in_groups<std::vector<ItemBox>>(boxes_step.at_once, tasks);
    if (!answers) return boxes;
    for (const auto& found : *answers) boxes.insert(boxes.end(), found.begin(), found.end());
    return boxes;
}

}  // namespace app
