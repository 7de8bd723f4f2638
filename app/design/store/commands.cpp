#include "design/store/commands.h"

#include "design/store/assets.h"
#include "design/store/documents.h"
#include "design/store/export.h"
#include "design/store/row.h"
#include "design/store/upload.h"
#include "stage-media/still/encode.h"

namespace app {

using namespace stage;

namespace {

struct DesignName {
    std::string name;
};
constexpr auto json_record(DesignName*) {
    return json_members("DesignName", json_member<&DesignName::name>("name", Required));
}

struct DesignWrite {
    std::string name;
    std::optional<std::string> base_hash;
};
constexpr auto json_record(DesignWrite*) {
    return json_members(
        "DesignWrite", json_member<&DesignWrite::name>("name", Required),
        json_member<&DesignWrite::base_hash>("baseHash", Always, or_null<json_form<std::string>>));
}

struct SaveArgs {
    std::string name;
    std::string title = ExportDialog().title;
    std::string folder;
};
constexpr auto json_record(SaveArgs*) {
    return json_members("SaveArgs", json_member<&SaveArgs::name>("name", Required),
                        json_member<&SaveArgs::title>("title", Always),
                        json_member<&SaveArgs::folder>("folder", Always));
}

struct WebpArgs {
    uint32_t width = 0, height = 0;
    int quality = 0;  // 1 to 100
};
constexpr auto json_record(WebpArgs*) {
    return json_members("WebpArgs", json_member<&WebpArgs::width>("width", Required),
                        json_member<&WebpArgs::height>("height", Required),
                        json_member<&WebpArgs::quality>("quality", Required));
}

struct CollectArgs {
    std::vector<std::string> keep;
    bool dry_run = false;
};
constexpr auto json_record(CollectArgs*) {
    return json_members("CollectArgs", json_member<&CollectArgs::keep>("keep", Required),
                        json_member<&CollectArgs::dry_run>("dryRun", Always));
}

}  // namespace

constexpr auto json_record(DesignFileInfo*) {
    return json_members("DesignFileInfo", json_member<&DesignFileInfo::name>("name", Required),
                        json_member<&DesignFileInfo::size>("size", Required),
                        json_member<&DesignFileInfo::modified_ms>("modifiedMs", Required),
                        json_member<&DesignFileInfo::has_thumbnail>("hasThumbnail", Required));
}
constexpr auto json_record(DesignFileMeta*) {
    return json_members("DesignFileMeta", json_member<&DesignFileMeta::name>("name", Required),
                        json_member<&DesignFileMeta::hash>("hash", Required),
                        json_member<&DesignFileMeta::size>("size", Required),
                        json_member<&DesignFileMeta::modified_ms>("modifiedMs", Required));
}
constexpr auto json_record(TrashEntry*) {
    return json_members("TrashEntry", json_member<&TrashEntry::id>("id", Required),
                        json_member<&TrashEntry::name>("name", Required),
                        json_member<&TrashEntry::deleted_ms>("deletedMs", Required),
                        json_member<&TrashEntry::size>("size", Required));
}
constexpr auto json_record(PutAsset*) {
    return json_members(
        "PutAsset", json_member<&PutAsset::hash>("hash", Required),
        json_member<&PutAsset::mime>("mime", Required), json_member<&PutAsset::width>("width", Required),
        json_member<&PutAsset::height>("height", Required), json_member<&PutAsset::path>("path", Required),
        json_member<&PutAsset::file>("file", Required), json_member<&PutAsset::size>("size", Required),
        json_member<&PutAsset::existed>("existed", Required));
}
constexpr auto json_record(CollectedAssets*) {
    return json_members("CollectedAssets", json_member<&CollectedAssets::removed>("removed", Required),
                        json_member<&CollectedAssets::freed_bytes>("freedBytes", Required),
                        json_member<&CollectedAssets::kept>("kept", Required));
}

namespace {

// ---- Designs

Answer<std::vector<DesignFileInfo>> design_files_list(Caller&) {
    return TRY(list_designs(TRY(design_root())));
}

// Returns the design, followed by its file data as JSON and the length of that JSON as four bytes, lowest
// first.
Answer<PageBytes> design_files_read(Caller&, const DesignName& args) {
    auto [bytes, meta] = TRY(read_design(TRY(design_root()), args.name));
    JsonWriter out;
    write_json(out, meta);
    const std::string tail = out.take();
    bytes += tail;
    for (int shift = 0; shift < 32; shift += 8) bytes += char(tail.size() >> shift);
    return PageBytes{.head = std::move(bytes)};
}

Answer<DesignFileMeta> design_files_write(Caller&, Upload upload) {
    const auto args = TRY(read_design_args<DesignWrite>(upload));
    const std::string bytes = TRY(read_raw_body(std::move(upload), design_too_large_error()));
    return TRY(write_design(TRY(design_root()), args.name, args.base_hash, bytes));
}

Answer<DesignFileInfo> design_files_rename(Caller&, const std::string& from, const std::string& to) {
    return TRY(rename_design(TRY(design_root()), from, to));
}

Answer<DesignFileInfo> design_files_duplicate(Caller&, const std::string& name,
                                              const std::optional<std::string>& new_name) {
    return TRY(duplicate_design(TRY(design_root()), name, new_name));
}

// ---- Trash

Answer<TrashEntry> design_files_delete(Caller&, const DesignName& args) {
    return TRY(delete_design(TRY(design_root()), args.name));
}

Answer<std::vector<TrashEntry>> design_trash_list(Caller&) {
    return TRY(list_trash(TRY(design_root())));
}

Answer<DesignFileInfo> design_trash_restore(Caller&, const std::string& id,
                                            const std::optional<std::string>& new_name) {
    return TRY(restore_design(TRY(design_root()), id, new_name));
}

Answer<uint64_t> design_trash_empty(Caller&) {
    return TRY(empty_trash(TRY(design_root())));
}

// ---- Thumbnails

Answer<PageBytes> design_thumbnail_read(Caller&, const DesignName& args) {
    std::string picture = TRY(read_thumbnail(TRY(design_root()), args.name));
    return PageBytes{.head = std::move(picture)};
}

Answer<void> design_thumbnail_write(Caller&, Upload upload) {
    const auto args = TRY(read_design_args<DesignName>(upload));
    const std::string png = TRY(read_raw_body(std::move(upload), thumbnail_too_large_error()));
    TRY(write_thumbnail(TRY(design_root()), args.name, png));
    return {};
}

// ---- Assets

Answer<PutAsset> design_asset_put(Caller&, Upload upload) {
    const std::string bytes = TRY(read_raw_body(std::move(upload), asset_too_large_error()));
    return TRY(put_asset(TRY(design_root()), bytes));
}

Answer<PageBytes> design_asset_get(Caller&, const std::string& hash) {
    std::string asset = TRY(find_asset_by_hash(TRY(design_root()), hash));
    return PageBytes{.head = shown_asset(hash, std::move(asset))};
}

Answer<CollectedAssets> design_assets_gc(Caller&, const CollectArgs& args) {
    return TRY(collect_assets(TRY(design_root()), args.keep, args.dry_run));
}

// The web view can only write PNG and JPEG.
Answer<PageBytes> design_webp(Caller&, Upload upload) {
    const auto [width, height, quality] = TRY(read_design_args<WebpArgs>(upload));
    const std::string pixels = TRY(read_raw_body(std::move(upload), export_size_error()));
    auto picture = encode_webp({width, height},
                               {reinterpret_cast<const uint8_t*>(pixels.data()), pixels.size()}, quality);
    if (!picture)
        return fail(DesignError("bad_size", "그림이 WebP로 만들기에 너무 커요. 배율을 줄여 주세요."));
    return PageBytes{.head = *std::move(picture)};
}

// Returns false if the user cancelled.
Answer<bool> design_export_save(Caller& caller, Upload upload) {
    const auto [name, title, folder] = TRY(read_design_args<SaveArgs>(upload));
    const std::string bytes = TRY(read_raw_body(std::move(upload), export_size_error()));
    return TRY(save_export(*caller.find<Platform>(), caller.window, name, bytes, {title, folder}));
}

constexpr CommandRow rows[] = {
    design_row<design_files_list>("design_files_list"),
    design_row<design_files_read>("design_files_read"),
    design_row<design_files_write>("design_files_write", max_design_bytes),
    design_row<design_files_rename, "from", "to">("design_files_rename"),
    design_row<design_files_duplicate, "name", "newName">("design_files_duplicate"),
    design_row<design_files_delete>("design_files_delete"),
    design_row<design_trash_list>("design_trash_list"),
    design_row<design_trash_restore, "id", "newName">("design_trash_restore"),
    design_row<design_trash_empty>("design_trash_empty"),
    design_row<design_thumbnail_read>("design_thumbnail_read"),
    design_row<design_thumbnail_write>("design_thumbnail_write", max_thumbnail_bytes),
    design_row<design_asset_put>("design_asset_put", max_asset_bytes),
    design_row<design_asset_get, "hash">("design_asset_get"),
    design_row<design_assets_gc>("design_assets_gc"),
    design_row<design_webp>("design_webp", max_export_bytes),
    design_row<design_export_save>("design_export_save", max_export_bytes),
};

}  // namespace

const std::span<const CommandRow> design_file_commands = rows;

}  // namespace app
