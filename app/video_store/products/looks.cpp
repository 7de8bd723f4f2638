/*
 * Finds products that have no description of their look yet, and writes looks into the learned
 * data of every video that shows them. Items that share a group are one product, so a look learned
 * in one video also serves the others. Each operation first loads the items of all finished videos
 * and matches them by look_key. Writing changes only items without a look, so it can be repeated.
 */
#include "video_store/products/looks.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_store/enrich_data.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

struct JobItems {
    std::string job;
    fs::path folder;
    JsonValue::Object items;
};

VideoAnswer<std::vector<JobItems>> load_learned_items(Database& database) {
    std::vector<JobItems> all;
    for (const SqlRow& row : TRY(query_videos(
             database,
             "SELECT j.id, j.dir, COALESCE(json_extract(e.data, '$.items'), '{}') FROM video_jobs j "
             "JOIN video_enrich e ON e.job_id = j.id WHERE e.state = 'done' AND json_valid(e.data)"))) {
        std::string id, folder, text;
        // A video with unreadable columns or items is skipped, so it doesn't stop the work for the
        // others.
        if (!read_row(row, id, folder, text)) continue;
        auto items = parse_json(text);
        if (!items || !items->get<JsonValue::Object>()) continue;
        all.push_back({std::move(id), std::move(folder), std::move(*items->get<JsonValue::Object>())});
    }
    return all;
}

// A group joins items across videos. Without one, the product stands alone: item "m0i1" of job
// "v1" gets the key "v1:m0i1".
std::string look_key(const std::string& job, std::string_view item_key, const JsonValue& item) {
    const std::string_view group = text_at(item, {"group"});
    return group.empty() ? fill("{}:{}", job, item_key) : std::string(group);
}

bool has_look(const JsonValue& item) {
    return !is_all_white_space(text_at(item, {"look"}));
}

// Returns nothing for an item that has no name or no picture on disk.
std::optional<LookCandidate> candidate(const JobItems& job, std::string_view item_key,
                                       const JsonValue& item) {
    if (is_all_white_space(text_at(item, {"name"}))) return std::nullopt;
    // Starts with the picture cut out of the film; the first reference whose file exists takes its
    // place.
    LookCandidate product{look_key(job.job, item_key, item), std::string(text_at(item, {"brand"})),
                          std::string(text_at(item, {"name"})), std::string(text_at(item, {"material"})),
                          job.folder / "crops" / fill("{}.jpg", item_key)};
    std::error_code error;
    for (const JsonValue& reference : list_at(item, {"refs"})) {
        const fs::path file(text_at(reference, {"path"}));
        if (!fs::is_regular_file(file, error)) continue;
        product.image = file;
        product.image_from_refs = true;
        return product;
    }
    if (!fs::is_regular_file(product.image, error)) return std::nullopt;
    return product;
}

// Tells whether a write would change anything, which spares the other videos a rewrite of their
// data.
bool lacks_one_of(const JobItems& job, const ProductLooks& looks) {
    return std::ranges::any_of(job.items, [&](const auto& entry) {
        return entry.second.template get<JsonValue::Object>() && !has_look(entry.second) &&
               looks.contains(look_key(job.job, entry.first, entry.second));
    });
}

VideoAnswer<void> fill_looks(Database& database, const std::string& job, const ProductLooks& looks) {
    return change_video_enrich_data(database, job, [&](VideoData data) -> VideoAnswer<void> {
        // Works on the data as it is now, not on the items loaded earlier, which may have changed
        // since. That is why the look is tested again for each item.
        JsonValue* stored = data.members.get("items");
        auto* items = stored ? stored->get<JsonValue::Object>() : nullptr;
        if (!items) return {};
        for (auto& [key, item] : *items) {
            auto* members = item.get<JsonValue::Object>();
            const auto look = looks.find(look_key(job, key, item));
            if (members && !has_look(item) && look != looks.end()) (*members)["look"] = look->second;
        }
        return {};
    });
}

}  // namespace

VideoAnswer<MissingLooks> collect_look_candidates(Database& database) {
    // Holds an entry for every product, with or without a look; the lookup below creates it as
    // false.
    std::map<std::string, bool> has_looks;
    std::map<std::string, LookCandidate> candidates;
    for (const JobItems& job : TRY(load_learned_items(database))) {
        for (const auto& [key, item] : job.items) {
            bool& is_known = has_looks[look_key(job.job, key, item)];
            // Once one item has a look, the whole product counts as known.
            is_known |= has_look(item);
            if (is_known) continue;
            auto product = candidate(job, key, item);
            if (!product) continue;
            // Passes a copy, because the product may still be needed to replace the stored one.
            const auto [at, is_new] = candidates.try_emplace(product->key, *product);
            // Shops show products better than films do.
            if (!is_new && product->image_from_refs && !at->second.image_from_refs)
                at->second = *std::move(product);
        }
    }
    MissingLooks missing;
    // Counts all products, even those that can't become candidates for lack of a name or picture.
    missing.total = has_looks.size();
    for (auto& [key, product] : candidates) {
        // Needed although known products were skipped above: an item with a look may come after a
        // candidate of the same group was already stored.
        if (!has_looks[key]) missing.products.push_back(std::move(product));
    }
    return missing;
}

VideoAnswer<void> write_product_looks(Database& database, const ProductLooks& looks) {
    if (looks.empty()) return {};
    for (const JobItems& job : TRY(load_learned_items(database))) {
        if (lacks_one_of(job, looks)) TRY(fill_looks(database, job.job, looks));
    }
    return {};
}

VideoAnswer<void> spread_known_looks(Database& database) {
    ProductLooks known;
    for (const JobItems& job : TRY(load_learned_items(database))) {
        for (const auto& [key, item] : job.items) {
            // Items marked with no_look aren't a source for others. If the items of a product have
            // different looks, the first one found is spread.
            if (has_look(item) && text_at(item, {"look"}) != no_look)
                known.try_emplace(look_key(job.job, key, item), text_at(item, {"look"}));
        }
    }
    return write_product_looks(database, known);
}

}  // namespace app
