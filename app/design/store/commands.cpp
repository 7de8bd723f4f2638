#include "design/store/commands.h"

#include "design/store/documents.h"
#include "design/store/upload.h"

namespace app {

using namespace stage;

namespace {

struct DesignName {
    std::string name;
};
constexpr JsonMember design_name_members[] = {json_member<&DesignName::name>("name", Required)};
constexpr JsonRecord design_name_record = {"DesignName", design_name_members};

struct DesignWrite {
    std::string name;
    std::optional<std::string> base_hash;
};
constexpr JsonMember design_write_members[] = {
    json_member<&DesignWrite::name>("name", Required),
    json_member<&DesignWrite::base_hash>("baseHash", Always, or_null<json_form<std::string>>),
};
constexpr JsonRecord design_write_record = {"DesignWrite", design_write_members};

struct DesignRename {
    std::string from, to;
};
constexpr JsonMember design_rename_members[] = {json_member<&DesignRename::from>("from", Required),
                                         json_member<&DesignRename::to>("to", Required)};
constexpr JsonRecord design_rename_record = {"DesignRename", design_rename_members};

struct DesignDuplicate {
    std::string name;
    std::optional<std::string> new_name;
};
constexpr JsonMember design_duplicate_members[] = {
    json_member<&DesignDuplicate::name>("name", Required),
    json_member<&DesignDuplicate::new_name>("newName", Always, or_null<json_form<std::string>>),
};
constexpr JsonRecord design_duplicate_record = {"DesignDuplicate", design_duplicate_members};

struct DesignRestore {
    std::string id;
    std::optional<std::string> new_name;
};
constexpr JsonMember design_restore_members[] = {
    json_member<&DesignRestore::id>("id", Required),
    json_member<&DesignRestore::new_name>("newName", Always, or_null<json_form<std::string>>),
};
constexpr JsonRecord design_restore_record = {"DesignRestore", design_restore_members};

constexpr JsonMember design_info_members[] = {
    json_member<&DesignFileInfo::name>("name", Required),
    json_member<&DesignFileInfo::size>("size", Required),
    json_member<&DesignFileInfo::modified_ms>("modifiedMs", Required),
    json_member<&DesignFileInfo::has_thumbnail>("hasThumbnail", Required),
};
constexpr JsonRecord design_info_record = {"DesignFileInfo", design_info_members};

constexpr JsonMember design_meta_members[] = {
    json_member<&DesignFileMeta::name>("name", Required),
    json_member<&DesignFileMeta::hash>("hash", Required),
    json_member<&DesignFileMeta::size>("size", Required),
    json_member<&DesignFileMeta::modified_ms>("modifiedMs", Required),
};
constexpr JsonRecord design_meta_record = {"DesignFileMeta", design_meta_members};

constexpr JsonMember design_trash_members[] = {
    json_member<&TrashEntry::id>("id", Required),
    json_member<&TrashEntry::name>("name", Required),
    json_member<&TrashEntry::deleted_ms>("deletedMs", Required),
    json_member<&TrashEntry::size>("size", Required),
};
constexpr JsonRecord design_trash_record = {"TrashEntry", design_trash_members};

}  // namespace
}  // namespace app

template <>
inline constexpr stage::JsonForm<app::DesignName> stage::json_form<app::DesignName> =
    record_form<app::DesignName>(app::design_name_record);
template <>
inline constexpr stage::JsonForm<app::DesignWrite> stage::json_form<app::DesignWrite> =
    record_form<app::DesignWrite>(app::design_write_record);
template <>
inline constexpr stage::JsonForm<app::DesignRename> stage::json_form<app::DesignRename> =
    record_form<app::DesignRename>(app::design_rename_record);
template <>
inline constexpr stage::JsonForm<app::DesignDuplicate> stage::json_form<app::DesignDuplicate> =
    record_form<app::DesignDuplicate>(app::design_duplicate_record);
template <>
inline constexpr stage::JsonForm<app::DesignRestore> stage::json_form<app::DesignRestore> =
    record_form<app::DesignRestore>(app::design_restore_record);
template <>
inline constexpr stage::JsonForm<app::DesignFileInfo> stage::json_form<app::DesignFileInfo> =
    record_form<app::DesignFileInfo>(app::design_info_record);
template <>
inline constexpr stage::JsonForm<app::DesignFileMeta> stage::json_form<app::DesignFileMeta> =
    record_form<app::DesignFileMeta>(app::design_meta_record);
template <>
inline constexpr stage::JsonForm<app::TrashEntry> stage::json_form<app::TrashEntry> =
    record_form<app::TrashEntry>(app::design_trash_record);

namespace app {
namespace {

// ---- Designs

Answer<std::vector<DesignFileInfo>> design_files_list(Caller&) {
    return TRY(list_designs(TRY(design_root())));
}

// The design, then what is known of it as JSON, then that one's length as four bytes, the lowest first.
Answer<PageBytes> design_files_read(Caller&, const DesignName& args) {
    auto [bytes, meta] = TRY(read_design(TRY(design_root()), args.name));
    JsonWriter out;
    write_json(out, meta);
    const std::string tail = out.take();
    bytes += tail;
    for (int shift = 0; shift < 32; shift += 8) bytes += char(tail.size() >> shift);
    return PageBytes{.head = std::move(bytes)};
}

Answer<JsonText> design_files_write(Caller&, Upload upload) {
    const auto args = TRY(read_design_args<DesignWrite>(upload));
    if (upload.too_large) return fail(Refusal(design_too_large_error()));
    const DesignFileMeta meta = TRY(write_design(TRY(design_root()), args.name, args.base_hash, upload.bytes));
    JsonWriter out;
    write_json(out, meta);
    return JsonText{out.take()};
}

Answer<DesignFileInfo> design_files_rename(Caller&, const DesignRename& args) {
    return TRY(rename_design(TRY(design_root()), args.from, args.to));
}

Answer<DesignFileInfo> design_files_duplicate(Caller&, const DesignDuplicate& args) {
    return TRY(duplicate_design(TRY(design_root()), args.name, args.new_name));
}

// ---- Trash

Answer<TrashEntry> design_files_delete(Caller&, const DesignName& args) {
    return TRY(delete_design(TRY(design_root()), args.name));
}

Answer<std::vector<TrashEntry>> design_trash_list(Caller&) {
    return TRY(list_trash(TRY(design_root())));
}

Answer<DesignFileInfo> design_trash_restore(Caller&, const DesignRestore& args) {
    return TRY(restore_design(TRY(design_root()), args.id, args.new_name));
}

Answer<uint64_t> design_trash_empty(Caller&) {
    return TRY(empty_trash(TRY(design_root())));
}

// ---- Thumbnails

Answer<PageBytes> design_thumbnail_read(Caller&, const DesignName& args) {
    return PageBytes{.head = TRY(read_thumbnail(TRY(design_root()), args.name))};
}

Answer<void> design_thumbnail_write(Caller&, Upload upload) {
    const auto args = TRY(read_design_args<DesignName>(upload));
    if (upload.too_large) return fail(Refusal(thumbnail_too_large_error()));
    TRY(write_thumbnail(TRY(design_root()), args.name, upload.bytes));
    return {};
}

constexpr CommandRow rows[] = {
    row<design_files_list>("design_files_list"),
    row<design_files_read>("design_files_read"),
    row<design_files_write>("design_files_write", Thread::Worker, pages, max_design_bytes),
    row<design_files_rename>("design_files_rename"),
    row<design_files_duplicate>("design_files_duplicate"),
    row<design_files_delete>("design_files_delete"),
    row<design_trash_list>("design_trash_list"),
    row<design_trash_restore>("design_trash_restore"),
    row<design_trash_empty>("design_trash_empty"),
    row<design_thumbnail_read>("design_thumbnail_read"),
    row<design_thumbnail_write>("design_thumbnail_write", Thread::Worker, pages, max_thumbnail_bytes),
};

}  // namespace

const std::span<const CommandRow> design_file_commands = rows;

}  // namespace app
