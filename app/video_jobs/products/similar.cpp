/*
 * Turns the pictures of a job's products into vectors, stores them, and later compares them with
 * those of other jobs. prepare_similar_images lists the wanted pictures, has them embedded in one
 * request and replaces the job's rows in the database. find_similar_images works from the stored
 * rows alone, so a job has matches only after it was prepared. Both halves depend on the same item
 * keys, because names and brands are looked up by them in the other jobs' records.
 */
#include "video_jobs/products/similar.h"

#include <set>

#include "base/json/member.h"
#include "base/message.h"
#include "base/parallel.h"
#include "video_store/jobs.h"
#include "video_store/products/embeds.h"
#include "video_store/products/items.h"
#include "video_tools/pictures/crops.h"
#include "video_tools/python/image_vectors.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// ---- Vectors for a job's products

namespace {

// Both members describe the same pictures. The request goes to the embedding tool, while the
// images wait with empty vectors until the answer is found under the same key.
struct WantedVectors {
    JsonValue::Array request;
    std::map<std::string, ImageVector> images;  // by their keys
};

// Only uses pictures that are cut out, because a whole one would resemble all others from its scene.
void want_item(WantedVectors& wanted, const VideoJobContext& job, const ItemFrame& item) {
    // The job's id comes first because item keys repeat between jobs: item m0i0 of job own becomes
    // own:m0i0.
    const std::string key = fill("{}:{}", job.id, item.key);
    const fs::path crops = job.folder / "crops", crop = crops / fill("{}.jpg", item.key);
    JsonValue::Object entry = {{"key", key}};
    std::error_code error;
    if (fs::exists(crop, error)) {
        entry["path"] = crop.native();
    } else if (!list_boxed_item_frames({&item, 1}, crops).empty()) {
        entry["path"] = item.frame.native();
        entry["box"] = json_at(item.item, {"box"});
        entry["crop_out"] = crop.native();
    } else {
        return;
    }
    wanted.request.push_back(std::move(entry));
    // The crop's path is recorded even if the request named the whole frame, so matches show the
    // product and not its scene.
    wanted.images[key] = {job.id, "item", item.key, crop, {}};
}

void want_shop_pictures(WantedVectors& wanted, const std::string& job, const std::string& item,
                        const JsonValue& product) {
    // Counts the pictures in the order of the refs, so the first one of item m0i0 in job own gets
    // the key own:m0i0:ref0.
    size_t at = 0;
    for (const JsonValue& ref : list_at(product, {"refs"})) {
        const std::string key = fill("{}:{}:ref{}", job, item, at++);
        const std::string path(text_at(ref, {"path"}));
        wanted.request.push_back(JsonValue::Object{{"key", key}, {"path", path}});
        wanted.images[key] = {job, "ref", item, path, {}};
    }
}

WantedVectors list_wanted(const VideoJobContext& job, const LearnedVideo& video) {
    WantedVectors wanted;
    std::set<std::string> seen;  // several items of the same product share pictures from shops
    for (const ItemFrame& item : list_item_frames(video.job, video.lines)) {
        const JsonValue& product = json_at(video.record, {item.key});
        std::error_code error;
        // This comes before the group is marked as seen, so a later item of the group can still
        // bring in the shop pictures.
        if (!fs::exists(item.frame, error)) continue;
        want_item(wanted, job, item);
        // A product without a group counts as a group of its own, under its item key.
        if (seen.insert(std::string(text_at(product, {"group"}, item.key))).second)
            want_shop_pictures(wanted, job.id, item.key, product);
    }
    return wanted;
}

Vector numbers_of(const JsonValue& list) {
    Vector vector;
    for (const JsonValue& value : list_at(list, {}))
        if (const auto number = value.number()) vector.push_back(float(*number));
    return vector;
}

}  // namespace

VideoAnswer<size_t> prepare_similar_images(const VideoJobContext& job, const LearnedVideo& video) {
    std::error_code error;
    fs::create_directories(job.folder / "crops", error);
    if (error) return fail(error.message());
    WantedVectors wanted = list_wanted(job, video);
    JsonValue vectors;
    // With nothing to embed the tool isn't started, but the transaction below still removes the
    // job's old vectors.
    if (!wanted.request.empty())
        vectors = TRY(run_image_embed(JsonValue::Object{{"items", std::move(wanted.request)}}));
    // The program may have begun to end while the tool ran. Returning here leaves the earlier
    // vectors as they were.
    if (job.is_over()) return fail(std::string("앱이 꺼지는 중이에요"));
    Database database = TRY(open_main_db());
    size_t stored = 0;
    TRY(in_video_transaction(database, [&]() -> VideoAnswer<void> {
        // Vectors from an earlier run may be for other pictures.
        TRY(query_videos(database, "DELETE FROM video_embeds WHERE job_id = ?1", {job.id}));
        for (auto& [key, image] : wanted.images) {
            const JsonValue* vector = vectors.find(key);
            // A picture without a vector in the answer is neither stored nor counted.
            if (!vector) continue;
            image.vector = numbers_of(*vector);
            TRY(store_image_vector(database, key, image));
            ++stored;
        }
        return {};
    }));
    return stored;
}

// ---- Similar products of other jobs

namespace {

constexpr float least_likeness = 0.55f;
constexpr size_t most_matches = 6;

// Returns images of other jobs, best first. Each product appears once, with its best image.
std::vector<RankedVector> rank_alike(const std::vector<ImageVector>& images, const ImageVector& wanted) {
    std::vector<RankedVector> alike;
    for (size_t i = 0; i < images.size(); ++i) {
        // Leaves out the whole job, including the product's own shop pictures, which would
        // otherwise be likely to win.
        if (images[i].job == wanted.job) continue;
        const float score = dot_product(wanted.vector, images[i].vector);
        // A score that is NaN fails this comparison too, so it never reaches the sorting.
        if (score >= least_likeness) alike.push_back({i, score});
    }
    std::vector<RankedVector> chosen;
    std::set<std::pair<std::string_view, std::string_view>> seen;
    // Everything is kept here and cut to six products below, because several of the best images
    // may show the same product. The size is read beforehand, since the call may move the list
    // before it evaluates its other argument.
    const size_t count = alike.size();
    for (const RankedVector& match : keep_best(std::move(alike), count)) {
        if (chosen.size() == most_matches) break;
        const ImageVector& image = images[match.index];
        // The list is sorted, so the first image of a product is its best. Item and shop pictures
        // share the item's key and compete for one place.
        if (seen.emplace(image.job, image.item).second) chosen.push_back(match);
    }
    return chosen;
}

// Records of other jobs, each of which is read only once.
struct OtherJobs {
    struct Job {
        std::string title;
        std::map<std::string, JsonValue> items;
    };
    Database& database;
    std::map<std::string, Job> known = {};

    // The pointer stays valid while more jobs are added, because a std::map doesn't move its
    // elements. A job without a record is remembered too, with no items.
    VideoAnswer<const Job*> find(const std::string& id) {
        const auto at = known.find(id);
        if (at != known.end()) return &at->second;
        Job job;
        for (const SqlRow& row :
             TRY(query_videos(database, "SELECT title FROM video_jobs WHERE id = ?1", {id}))) {
            TRY(read_row(row, job.title));
        }
        const JsonValue record = TRY(load_video_job(database, id)).value_or(JsonValue());
        size_t moment = 0;
        for (const JsonValue& found : list_at(record, {"moments"})) {
            size_t item = 0;
            // Rebuilds the keys from positions, so the first item of the first moment is m0i0.
            // Moments without items must be counted as well, or later keys would shift.
            for (const JsonValue& value : list_at(found, {"items"}))
                job.items[item_key(moment, item++)] = value;
            ++moment;
        }
        return &known.emplace(id, std::move(job)).first->second;
    }
};

}  // namespace

VideoAnswer<SimilarImages> find_similar_images(const std::string& job) {
    Database database = TRY(open_main_db());
    const std::vector<ImageVector> images = TRY(load_image_vectors(database));
    std::vector<const ImageVector*> own;
    for (const ImageVector& image : images)
        if (image.job == job && image.kind == "item") own.push_back(&image);
    // The comparisons only read the images, so they can run in parallel. The database is used
    // afterwards, on this thread alone.
    const auto alike = parallel_map<std::vector<RankedVector>>(
        own.size(), [&](size_t i) { return rank_alike(images, *own[i]); });
    OtherJobs others{database};
    SimilarImages similar;
    for (size_t i = 0; i < own.size(); ++i) {
        // Creates the entry even if nothing matched, so such a product has an empty list.
        std::vector<SimilarMatch>& matches = similar[own[i]->item];
        for (const RankedVector& match : alike[i]) {
            const ImageVector& image = images[match.index];
            const OtherJobs::Job& other = *TRY(others.find(image.job));
            const auto item = other.items.find(image.item);
            // The record may have changed since its vectors were stored. An item it no longer has
            // keeps its match, with an empty name and brand.
            const JsonValue said = item == other.items.end() ? JsonValue() : item->second;
            matches.push_back({image.job, other.title, image.item, std::string(text_at(said, {"name"})),
                               std::string(text_at(said, {"brand"})), image.kind, image.image, match.score});
        }
    }
    return similar;
}

}  // namespace app
