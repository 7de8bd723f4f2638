// Brand kits, which the page writes, and their logos. One kit is the one in use.
#include <algorithm>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/sha256.h"
#include "base/text/base64.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "editor_projects/commands.h"
#include "media/kinds.h"
#include "media/server.h"
#include "system/sql_row.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view logo_types[] = {"image/png", "image/jpeg", "image/webp", "image/svg+xml"};
// 8,388,608 bytes. The fault text in brand_logo names the same limit.
constexpr uint64_t max_logo = 8 << 20;

// Members that are sent with a kit but not stored in it.
constexpr std::string_view told[] = {"id", "main", "logo_missing"};

using Brands = std::vector<JsonValue>;

// Creates the table if needed each time it opens the database, so that the commands can run in any
// order, even on a new database.
Result<Database, std::string> open_brands_db() {
    Database database = TRY(open_main_db());
    TRY(database.run(
        "CREATE TABLE IF NOT EXISTS editor_brands (id TEXT PRIMARY KEY, spec_json TEXT NOT NULL, "
        "main INTEGER NOT NULL DEFAULT 0, updated_at INTEGER NOT NULL);"));
    return database;
}

// Returns the kit in use first, then the others from the newest to the oldest.
Answer<Brands> list_brands(Database& database) {
    Brands brands;
    for (const SqlRow& row :
         TRY(database.query("SELECT id, spec_json, main FROM editor_brands WHERE "
                            "json_valid(spec_json) ORDER BY main DESC, updated_at DESC"))) {
        std::string id, text;
        bool is_main = false;
        auto brand = read_columns(row, id, text, is_main) ? parse_json(text) : fail(JsonFault());
        // A stored JSON null is listed as an empty kit, whereas text, numbers and arrays are
        // skipped below.
        if (brand && brand->get<std::nullptr_t>()) *brand = JsonValue::Object();
        auto* members = brand ? brand->get<JsonValue::Object>() : nullptr;
        if (!members) continue;
        const std::string logo(text_at(*brand, {"logo"}));
        std::error_code error;
        // The columns decide these members. They replace whatever the stored JSON says under the
        // same names.
        members->insert_or_assign("id", id);
        members->insert_or_assign("main", is_main);
        // A kit without a logo isn't missing one. If the check itself fails, exists returns false
        // and the logo counts as missing.
        members->insert_or_assign("logo_missing", !logo.empty() && !fs::exists(logo, error));
        brands.push_back(*std::move(brand));
    }
    return brands;
}

Answer<Brands> brand_list(Caller&) {
    Database database = TRY(open_brands_db());
    return list_brands(database);
}

// Tries new ids until no row has one, since the upsert in brand_save would overwrite the kit that
// owns it.
Answer<std::string> free_brand_id(Database& database) {
    for (;;) {
        std::string id = fill("brand_{}", unique_ms());
        if (TRY(database.query("SELECT 1 FROM editor_brands WHERE id = ?1", {id})).empty()) return id;
    }
}

Answer<Brands> brand_save(Caller&, JsonValue brand) {
    Database database = TRY(open_brands_db());
    // A value that isn't an object has no name and is refused here as well. The erase below relies
    // on this when it dereferences the object.
    if (is_all_white_space(text_at(brand, {"name"}))) return fail("브랜드 이름을 적어 주세요");
    std::string id(text_at(brand, {"id"}));
    if (!id.empty() && !is_store_id(id)) return fail("브랜드 id 가 올바르지 않아요");
    if (id.empty()) id = TRY(free_brand_id(database));
    // The id has been read by now. Dropping `main` means that a page can't change the kit in use
    // by saving; only brand_use and brand_remove do that.
    for (std::string_view name : told) brand.get<JsonValue::Object>()->erase(name);
    // The first kit gets main = 1 because no other has it, and later ones get 0. On a conflict
    // `main` isn't in the SET list, so the kit in use stays in use when it is edited.
    TRY(database.query(
        "INSERT INTO editor_brands (id, spec_json, main, updated_at) VALUES (?1, ?2, NOT EXISTS "
        "(SELECT 1 FROM editor_brands WHERE main = 1), ?3) ON CONFLICT(id) DO UPDATE SET "
        "spec_json = excluded.spec_json, updated_at = excluded.updated_at",
        {id, json_text(brand), int64_t(unix_time_ms())}));
    return list_brands(database);
}

Answer<Brands> brand_use(Caller&, const std::string& id) {
    Database database = TRY(open_brands_db());
    // Must come before the update, which for an unknown id would set `main` to 0 in every row and
    // leave no kit in use.
    if (TRY(database.query("SELECT 1 FROM editor_brands WHERE id = ?1", {id})).empty()) {
        return fail("없는 브랜드예요");
    }
    // A single statement marks the chosen kit and clears the others, so there is no moment with
    // two or none.
    TRY(database.query("UPDATE editor_brands SET main = (id = ?1)", {id}));
    return list_brands(database);
}

Answer<Brands> brand_remove(Caller&, const std::string& id) {
    Database database = TRY(open_brands_db());
    // The deletion and the choice of a successor belong together. Otherwise a failure between them
    // would leave kits with none in use.
    Transaction transaction = TRY(Transaction::begin(database));
    TRY(database.query("DELETE FROM editor_brands WHERE id = ?1", {id}));
    // Changes something only if the deleted kit was the one in use and others remain. The kit
    // saved last then takes over.
    TRY(database.run(
        "UPDATE editor_brands SET main = 1 WHERE NOT EXISTS (SELECT 1 FROM editor_brands WHERE main "
        "= 1) AND id = (SELECT id FROM editor_brands ORDER BY updated_at DESC LIMIT 1)"));
    TRY(transaction.commit());
    return list_brands(database);
}

// ---- Logos

// Copies a logo into the program's folder and names it after its content, so that the same logo is stored
// only once.
Result<fs::path, std::string> keep_logo(const fs::path& path, std::string_view content) {
    const fs::path folder = TRY(make_app_data_dir()) / "brands";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(error.message());
    // The first 20 hex digits of the hash are 80 bits. The extension is in lower case, so the same
    // content from Logo.PNG and logo.png shares one file.
    const fs::path kept = folder / fill("logo-{}{}", digest_hex(sha256(content)).substr(0, 20),
                                        lower_case(path.extension().native()));
    if (fs::exists(kept, error)) return kept;
    if (const auto written = write_file(kept, content); !written) {
        return fail(fill("로고를 저장하지 못했어요: {}", written.error()));
    }
    return kept;
}

struct BrandLogo {
    std::string path, url;
};
constexpr auto json_record(BrandLogo*) {
    return json_members("BrandLogo", json_member<&BrandLogo::path>("path", Required),
                        json_member<&BrandLogo::url>("url", Required));
}

Answer<BrandLogo> brand_logo(Caller&, const std::string& path, bool copy) {
    // The type is found from the path alone, before the file is opened.
    const std::string_view type = media_mime_type(path);
    if (std::ranges::find(logo_types, type) == std::end(logo_types)) {
        return fail("로고는 PNG · SVG · JPG · WebP 파일로 골라 주세요");
    }
    std::error_code error;
    // Gives an oversized file its own message. A path that is missing or isn't a regular file
    // passes on to read_file, whose failure is reported below.
    if (fs::is_regular_file(path, error) && fs::file_size(path, error) > max_logo) {
        return fail("로고 파일은 8MB 까지예요");
    }
    const auto content = read_file(path, max_logo);
    if (!content) return fail("로고 파일을 읽지 못했어요");
    // The URL holds the whole content in base64, so the page can show the logo without reading the
    // path. Only with `copy` does the path lead into the program's folder.
    return BrandLogo{copy ? TRY(keep_logo(path, *content)).string() : path,
                     fill("data:{};base64,{}", type, base64_text(*content))};
}

// The quoted template arguments name the JSON members that fill the parameters after the Caller,
// in their order.
constexpr CommandRow rows[] = {
    row<brand_list>("brand_list"),
    row<brand_save, "brand">("brand_save"),
    row<brand_use, "id">("brand_use"),
    row<brand_remove, "id">("brand_remove"),
    row<brand_logo, "path", "copy">("brand_logo"),
};

}  // namespace

const std::span<const CommandRow> brand_commands = rows;

}  // namespace app
