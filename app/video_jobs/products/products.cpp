/*
 * Finds, cuts out, checks and describes products with the help of models and the web. Within a
 * job, cut_products_out adds missing places to the video's record and cuts the pictures, while
 * check_products only reads the record and returns its findings by item key. The functions for the
 * whole library read what is missing, close the database, and only then ask the model, so it isn't
 * kept open during slow questions. fill_looks works in groups and stores each one before it starts
 * the next.
 */
#include "video_jobs/products/products.h"

#include <cstdio>

#include "base/json/member.h"
#include "base/message.h"
#include "system/tools.h"
#include "video_steps/groups.h"
#include "video_steps/products/products.h"
#include "video_steps/products/related_terms.h"
#include "video_store/dictionary.h"
#include "video_store/jobs.h"
#include "video_tools/pictures/product_pages.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t looks_at_once = 6;  // per question

// The places are then also stored in the record.
VideoAnswer<void> find_places(const AiClient& client, const std::string& id, LearnedVideo& video) {
    const std::vector<ItemBox> boxes = find_item_boxes(client, list_item_frames(video.job, video.lines));
    Database database = TRY(open_main_db());
    TRY(store_item_boxes(database, id, boxes));
    // Only the moments are read back, so that the caller's record has the new places; its other
    // members stay as they are in memory.
    if (const auto stored = TRY(load_video_job(database, id, JobState::Any)))
        (*video.job.get<JsonValue::Object>())["moments"] = json_at(*stored, {"moments"});
    return {};
}

// Only an array counts as a place. A model may answer with a text such as "?", which counts as
// none.
bool has_place(const ItemFrame& item) {
    return json_at(item.item, {"box"}).get<JsonValue::Array>();
}

}  // namespace

VideoAnswer<void> cut_products_out(const VideoJobContext& job, const AiClient& client, LearnedVideo& video,
                                   const VideoReport& report) {
    // The model is asked only if at least one item lacks a place. A video without items passes
    // this test and asks nothing.
    if (!std::ranges::all_of(list_item_frames(video.job, video.lines), has_place)) {
        report("verify", "상품 위치를 표시하는 중", {});
        TRY(find_places(client, job.id, video));
    }
    const auto ffmpeg = find_ffmpeg();
    // Without ffmpeg the step still succeeds: the places are stored, and earlier crops stay
    // untouched.
    if (!ffmpeg) return {};
    const fs::path crops = job.folder / "crops";
    std::error_code ignored;
    fs::remove_all(crops, ignored);  // old pictures may show other products
    fs::create_directories(crops, ignored);
    // The items are listed anew, because find_places may have changed the record since the check
    // above.
    crop_product_images(*ffmpeg, list_boxed_item_frames(list_item_frames(video.job, video.lines), crops));
    return {};
}

// Asks once for all groups, then downloads pictures group by group. If the question fails, nothing
// has been downloaded yet. Products without an answer are left out of the result.
VideoAnswer<JsonValue> check_products(const VideoJobContext& job, const AiClient& client,
                                      const LearnedVideo& video, const VideoReport& report) {
    const std::vector<ProductGroup> groups = group_items_by_product(list_item_frames(video.job, video.lines));
    const VerifiedProducts products = TRY(verify_products_on_web(client, video.title(), groups));
    report("verify", "참고 이미지를 받는 중", {});
    JsonValue::Object items;
    for (const ProductGroup& group : groups) {
        const auto found = products.find(group.key);
        if (found == products.end()) continue;
        // Checked before each group, since downloads can take long and would otherwise delay the
        // shutdown.
        if (job.is_over()) return fail(std::string("앱이 꺼지는 중이에요"));
        JsonValue::Object product = *found->second.get<JsonValue::Object>();
        // Downloaded once per group and named after its first item, so item m0i1 can refer to a
        // file called m0i0_0.jpg.
        product["refs"] = save_reference_pictures(list_at(found->second, {"product_pages"}),
                                                  job.folder / "refs", group.item_keys.front());
        product["group"] = group.key;
        // Each item of the group gets its own copy of the same findings.
        for (const std::string& key : group.item_keys) items[key] = product;
    }
    return items;
}

// ---- The whole library

VideoAnswer<size_t> expand_dictionary(App& app) {
    std::vector<JsonValue> entries;
    {
        Database database = TRY(open_main_db());
        entries = entries_without_links(TRY(list_dict_entries(database)));
    }
    // Comes before the client is made, so an empty list gives 0 even if no agent is installed.
    if (entries.empty()) return 0;
    return link_dictionary_meanings(TRY(new_library_client(app)), entries);
}

VideoAnswer<LookStatus> look_status() {
    Database database = TRY(open_main_db());
    const MissingLooks missing = TRY(collect_look_candidates(database));
    return LookStatus{missing.products.size(), missing.total};
}

namespace {

using LookTasks = std::vector<std::function<VideoAnswer<LookAnswer>()>>;

// If a question fails, its products are tried again next time.
LookTasks look_questions(const AiClient& client, std::span<const LookCandidate> products) {
    // Thirteen products become questions of 6, 6 and 1. The questions hold a reference to the
    // client and a view of the products, so both must outlive them.
    LookTasks questions;
    for (size_t at = 0; at < products.size(); at += looks_at_once) {
        const auto some = products.subspan(at, std::min(looks_at_once, products.size() - at));
        questions.push_back([&client, some]() -> VideoAnswer<LookAnswer> {
            auto answer = describe_looks(client, some);
            if (answer) return answer;
            std::fputs(fill("상품 생김새를 적지 못했어요: {}\n", answer.error()).c_str(), stderr);
            return LookAnswer{};
        });
    }
    return questions;
}

// Returns how many products the model left without a description. If the whole group fails, this
// is logged and counts as 0, so that fill_looks goes on with the next group.
VideoAnswer<size_t> describe_group(const AiClient& client, std::span<const LookCandidate> products) {
    const auto answers = ask_in_groups<LookAnswer>(look_step.at_once, look_questions(client, products));
    if (!answers) {
        std::fputs(fill("상품 생김새 작업이 멈췄어요: {}\n", answers.error()).c_str(), stderr);
        return 0;
    }
    ProductLooks looks;
    size_t empty = 0;
    for (const LookAnswer& answer : *answers) {
        looks.insert(answer.looks.begin(), answer.looks.end());
        empty += answer.empty;
    }
    Database database = TRY(open_main_db());
    TRY(write_product_looks(database, looks));
    return empty;
}

}  // namespace

VideoAnswer<LookCounts> fill_looks(App& app) {
    std::vector<LookCandidate> products;
    {
        Database database = TRY(open_main_db());
        // Runs before the candidates are collected, so that they reflect what it has stored.
        TRY(spread_known_looks(database));
        products = TRY(collect_look_candidates(database)).products;
    }
    AiClient client = TRY(new_library_client(app));
    client.model = "claude-sonnet-5-5";  // good enough for a sentence, at half the price
    LookCounts counts{.total = products.size()};
    // results are stored after each group, since they cost money
    const size_t group = looks_at_once * look_step.at_once;
    while (counts.done < counts.total) {
        // Stopping here loses nothing, since the earlier groups are already stored.
        if (video_queue(app).is_closed()) return fail(std::string("앱이 꺼지는 중이에요"));
        const auto some =
            std::span(products).subspan(counts.done, std::min(group, counts.total - counts.done));
        counts.empty += TRY(describe_group(client, some));
        // Counts products that were asked about, even if their question failed. So the loop always
        // moves on and ends.
        counts.done += some.size();
        app.events.emit("video-look-progress",
                        json_text(JsonValue::Object{{"done", counts.done}, {"total", counts.total}}));
    }
    return counts;
}

}  // namespace app
