/*
 * Has the backend draw a picture of an outfit, saves it, and lists the pictures saved so far.
 * Products in the request are first matched by brand, model and shared words against those known
 * from videos, and the looks of the best matches are added to the prompt. The returned picture is
 * decoded, written to a folder and then recorded in the database. The list joins the database with
 * the folder, so a picture without a row still appears, but without its label, outfit and model.
 */
#include "video_chat/outfit.h"

#include <sys/stat.h>

#include <algorithm>
#include <mutex>
#include <set>

#include "backend/session.h"
#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/tools.h"
#include "video_store/dictionary.h"
#include "video_store/products/looks.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t most_prompt_chars = 1500;

// ---- Products with a known look

struct KnownLook {
    std::vector<std::string> brand_aliases;  // "리바이스 (Levi's)" gives both names
    std::string name, model_key, look;
};

// Splits at brackets, slashes and commas and turns each part into a comparison key. Parts whose
// key is shorter than two characters are dropped, since they would be found in almost any product.
// An empty brand gives no aliases, and match_score then rejects the look.
std::vector<std::string> brand_aliases(std::string_view brand) {
    std::vector<std::string> aliases;
    while (!brand.empty()) {
        const size_t end = std::min(brand.find_first_of("()/,"), brand.size());
        std::string alias = comparison_key(brand.substr(0, end));
        if (count_chars(alias) >= 2) aliases.push_back(std::move(alias));
        brand.remove_prefix(std::min(end + 1, brand.size()));
    }
    return aliases;
}

VideoAnswer<std::vector<KnownLook>> load_known_looks() {
    std::vector<KnownLook> looks;
    Database database = TRY(open_main_db());
    for (const SqlRow& row : TRY(query_videos(database,
                                              "SELECT json_extract(data, '$.items') FROM video_enrich WHERE "
                                              "state = 'done' AND json_valid(data)"))) {
        std::string text;
        if (!read_row(row, text)) continue;
        // Text that can't be parsed becomes an empty value, which the next line skips like any
        // other value that isn't an object. One bad row thus doesn't cost the looks of the others.
        const JsonValue items = parse_json(text).value_or(JsonValue());
        if (!items.get<JsonValue::Object>()) continue;
        for (const auto& [key, item] : *items.get<JsonValue::Object>()) {
            const std::string_view look = text_at(item, {"look"});
            // Without a usable look a match would add nothing to the prompt, and it could win over
            // a product that has one.
            if (look.empty() || look == no_look) continue;
            looks.push_back({brand_aliases(text_at(item, {"brand"})), std::string(text_at(item, {"name"})),
                             comparison_key(text_at(item, {"model"})), std::string(look)});
        }
    }
    return looks;
}

// Counts the words that the product shares with the name.
int count_common_words(std::string_view product_key, std::string_view name) {
    int count = 0;
    std::string word;
    // Words of one character don't count. It also runs on an empty word, as after two separators
    // in a row, and then adds nothing.
    const auto end_word = [&] {
        count += count_chars(word) >= 2 && product_key.contains(word);
        word.clear();
    };
    for (size_t at = 0; at < name.size();) {
        const size_t start = at;
        next_char(name, at);
        const std::string letter = comparison_key(name.substr(start, at - start));
        // A character whose comparison key is empty separates words, and any other extends the
        // current word by its key. The words are thus in the same form as the product's key, in
        // which they're searched.
        letter.empty() ? end_word() : void(word += letter);
    }
    // The last word has no separator after it, so it must be ended here.
    end_word();
    return count;
}

// Returns 0 if the brand is different.
int match_score(std::string_view product_key, const KnownLook& look) {
    const auto names = [&](const std::string& alias) { return product_key.contains(alias); };
    if (std::ranges::none_of(look.brand_aliases, names)) return 0;
    // The model weighs as much as three shared words: two words and the model give 5, which beats
    // four words alone. Model keys under three characters are ignored because they match by chance
    // too easily. A matching brand with neither words nor model scores 0 and isn't picked.
    const bool has_model = count_chars(look.model_key) >= 3 && product_key.contains(look.model_key);
    return count_common_words(product_key, look.name) + (has_model ? 3 : 0);
}

// Finds the best look for each product. Products without a match are left out, so the result can
// be shorter than the input and its positions don't correspond to it.
std::vector<OutfitProduct> pick_looks(const std::vector<std::string>& products) {
    std::vector<OutfitProduct> picks;
    if (products.empty()) return picks;
    const auto looks = load_known_looks();
    if (!looks) return picks;  // the picture will then show any product of that kind
    for (const std::string& product : products) {
        const std::string key = comparison_key(product);
        const KnownLook* best = nullptr;
        int best_score = 0;
        for (const KnownLook& look : *looks) {
            const int score = match_score(key, look);
            // Only a higher score replaces the best, so the first of equal looks wins and a score
            // of 0 is never chosen.
            if (score > best_score) best = &look, best_score = score;
        }
        if (best) picks.push_back({product, best->look});
    }
    return picks;
}

std::string outfit_prompt(std::string_view outfit, const std::vector<OutfitProduct>& picks) {
    std::vector<std::string> looks;
    for (const OutfitProduct& pick : picks) looks.push_back(pick.look);
    const std::string prompt =
        looks.empty() ? std::string(outfit)
                      : fill("{}. Specific look of some of these items — follow these closely: {}", outfit,
                             join(looks, " / "));
    // The outfit comes first, so a prompt that is too long loses the end of the looks before any
    // of the outfit.
    return std::string(truncate_chars(prompt, most_prompt_chars));
}

// ---- Pictures

VideoAnswer<fs::path> images_folder() {
    return TRY(app_data_dir()) / "videos/chat-images";
}

struct SavedImage {
    std::string path;
    int64_t created_at = 0;
};
VideoAnswer<SavedImage> save_image(std::string_view bytes) {
    const fs::path folder = TRY(images_folder());
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(error.message());
    static std::mutex lock;  // so that two pictures from the same millisecond get different names
    // Held until the file is written: if it were released after the name was chosen, another
    // thread could find the same name still free.
    const std::lock_guard guard(lock);
    int64_t now = int64_t(unix_time_ms());
    // Reads the current value of the time at each call, so raising it changes the name. If
    // outfit-1000.png exists, the picture becomes outfit-1001.png and its creation time 1001.
    const auto path = [&] { return folder / fill("outfit-{}.png", now); };
    while (fs::exists(path(), error)) ++now;
    TRY(write_file(path(), bytes));
    return SavedImage{path(), now};
}

VideoAnswer<void> keep_row(const OutfitEntry& image) {
    Database database = TRY(open_main_db());
    TRY(query_videos(database,
                     "INSERT OR REPLACE INTO local_images (path, label, outfit, model, created_at) VALUES "
                     "(?1, ?2, ?3, ?4, ?5)",
                     {image.path, image.label, image.outfit, image.model, image.created_at}));
    return {};
}

// Rows whose file is gone are passed over but stay in the table.
VideoAnswer<std::vector<OutfitEntry>> read_rows() {
    Database database = TRY(open_main_db());
    std::vector<OutfitEntry> images;
    for (const SqlRow& row : TRY(query_videos(database,
                                              "SELECT path, label, outfit, model, created_at FROM "
                                              "local_images ORDER BY created_at DESC"))) {
        OutfitEntry image;
        std::error_code error;
        if (read_row(row, image.path, image.label, image.outfit, image.model, image.created_at) &&
            fs::is_regular_file(image.path, error))
            images.push_back(std::move(image));
    }
    return images;
}

// In milliseconds, the unit of the rows' times, so that both can be sorted together: 5 s and
// 250,000,000 ns give 5250. A file that can't be read gives 0 and ends up among the oldest.
int64_t changed_at(const fs::path& file) {
    struct stat status {};
    if (::stat(file.c_str(), &status)) return 0;
    return int64_t(status.st_mtim.tv_sec) * 1000 + status.st_mtim.tv_nsec / 1'000'000;
}

std::vector<OutfitEntry> read_folder() {
    std::vector<OutfitEntry> images;
    const auto folder = images_folder();
    std::error_code error;
    if (!folder) return images;
    // Uses the error codes instead of exceptions, so a missing folder gives an empty list and an
    // error on the way keeps what was found until then.
    for (fs::directory_iterator at(*folder, error), end; !error && at != end; at.increment(error)) {
        const fs::path& path = at->path();
        const fs::path kind = path.extension();
        if (kind == ".png" || kind == ".jpg" || kind == ".jpeg" || kind == ".webp")
            images.push_back({path.native(), "", "", "", changed_at(path)});
    }
    return images;
}

}  // namespace

// Draws, saves and records one picture, stopping at the first step that fails. Missing looks don't
// stop it; the prompt is then the outfit alone.
VideoAnswer<OutfitImage> draw_outfit(App& app, const OutfitRequest& request) {
    const std::string outfit(trim_white_space(request.outfit));
    if (count_chars(outfit) < 4) return fail(std::string("그릴 코디가 없어요"));
    std::vector<OutfitProduct> picks = pick_looks(request.products);
    JsonValue::Object body{{"outfit", outfit_prompt(outfit, picks)}};
    // The model is sent only if the request holds an object for it; otherwise the field is absent.
    if (request.model.get<JsonValue::Object>()) body["model"] = request.model;
    const JsonValue answer = TRY(call_backend_json(app, "POST", "/v1/video-data/outfit-image", body));
    const auto* text = json_at<std::string>(answer, {"image"});
    if (!text) return fail(std::string("서버가 이미지를 돌려주지 않았어요"));
    const auto bytes = base64_bytes(*text);
    if (!bytes) return fail(fill("이미지를 풀지 못했어요: {}", bytes.error()));
    const SavedImage saved = TRY(save_image(*bytes));
    // The file is written before its row. If the row can't be written, the call fails, but the
    // picture stays in the folder and list_outfit_images still finds it.
    TRY(keep_row({saved.path, std::string(trim_white_space(request.label)), outfit,
                  std::string(text_at(answer, {"model"})), saved.created_at}));
    return OutfitImage{saved.path, json_at(answer, {"model"}), json_at(answer, {"left"}), std::move(picks)};
}

VideoAnswer<std::vector<OutfitEntry>> list_outfit_images() {
    std::vector<OutfitEntry> images = TRY(read_rows());
    std::set<std::string> known;
    for (const OutfitEntry& image : images) known.insert(image.path);
    for (OutfitEntry& image : read_folder()) {
        // A picture known from its row is kept in that form, because the folder's entry has no
        // label or outfit. The paths are compared as plain text.
        if (!known.contains(image.path)) images.push_back(std::move(image));
    }
    // The folder's entries were appended in no particular order, so the order of the query no
    // longer holds and everything is sorted again, the newest first.
    std::ranges::stable_sort(images, std::greater(), &OutfitEntry::created_at);
    return images;
}

}  // namespace app
