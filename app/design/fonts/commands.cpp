#include "design/fonts/commands.h"

#include "design/fonts/font_bytes.h"
#include "design/store/row.h"

namespace app {

using namespace stage;

namespace {

constexpr JsonMember axis_members[] = {
    json_member<&CatalogAxis::tag>("tag", Required),
    json_member<&CatalogAxis::name>("name", Sparse),
    json_member<&CatalogAxis::min>("min", Required),
    json_member<&CatalogAxis::max>("max", Required),
    json_member<&CatalogAxis::initial>("default", Required),
    json_member<&CatalogAxis::hidden>("hidden", Required),
};
constexpr JsonRecord axis_record = {"CatalogAxis", axis_members};
constexpr JsonForm<CatalogAxis> axis_form = record_form<CatalogAxis>(axis_record);

constexpr JsonForm<NameMap<float>> coordinates_form = map_of<json_form<float>, JsonRepeat::KeepLast>("a map");
constexpr JsonMember instance_members[] = {
    json_member<&CatalogInstance::name>("name", Required),
    json_member<&CatalogInstance::coordinates>("coordinates", Required, coordinates_form),
    json_member<&CatalogInstance::postscript_name>("postscriptName", Sparse),
};
constexpr JsonRecord instance_record = {"CatalogInstance", instance_members};
constexpr JsonForm<CatalogInstance> instance_form = record_form<CatalogInstance>(instance_record);

constexpr JsonMember font_members[] = {
    json_member<&FontCatalogEntry::id>("id", Required),
    json_member<&FontCatalogEntry::family>("family", Required),
    json_member<&FontCatalogEntry::localized_family>("localizedFamily", Sparse),
    json_member<&FontCatalogEntry::style>("style", Required),
    json_member<&FontCatalogEntry::weight>("weight", Required),
    json_member<&FontCatalogEntry::italic>("italic", Required),
    json_member<&FontCatalogEntry::slant>("slant", Required),
    json_member<&FontCatalogEntry::stretch>("stretch", Required),
    json_member<&FontCatalogEntry::axes>("axes", Required, list_of<axis_form>),
    json_member<&FontCatalogEntry::instances>("instances", Required, list_of<instance_form>),
    json_member<&FontCatalogEntry::path>("path", Required),
    json_member<&FontCatalogEntry::index>("index", Required),
    json_member<&FontCatalogEntry::postscript_name>("postscriptName", Sparse),
    json_member<&FontCatalogEntry::color>("color", Required),
};
constexpr JsonRecord font_record = {"FontCatalogEntry", font_members};

struct FontListArgs {
    bool refresh = false;
};
constexpr JsonMember list_members[] = {json_member<&FontListArgs::refresh>("refresh", Always)};
constexpr JsonRecord list_record = {"FontListArgs", list_members};
constexpr const JsonRecord& json_record(FontListArgs*) {
    return list_record;
}

struct FontBytesArgs {
    std::string font;
    bool face_only = false;
};
constexpr JsonMember bytes_members[] = {json_member<&FontBytesArgs::font>("font", Required),
                                        json_member<&FontBytesArgs::face_only>("faceOnly", Always)};
constexpr JsonRecord bytes_record = {"FontBytesArgs", bytes_members};
constexpr const JsonRecord& json_record(FontBytesArgs*) {
    return bytes_record;
}

}  // namespace

constexpr const JsonRecord& json_record(FontCatalogEntry*) {
    return font_record;
}

namespace {

Answer<std::vector<FontCatalogEntry>> design_fonts_list(Caller&, const FontListArgs& args) {
    return font_catalog(args.refresh)->entries;
}

Answer<PageBytes> design_font_bytes(Caller&, const FontBytesArgs& args) {
    const FontCatalogPtr catalog = font_catalog();
    const FontCatalogEntry* font = find_catalog_font(*catalog, args.font);
    if (!font) return fail(Refusal(unknown_font_error("id나 path")));
    std::string file = TRY(read_font_file(*font));
    if (!args.face_only) return PageBytes{.head = std::move(file)};
    auto face = extract_collection_face(file, font->index);
    if (face) return PageBytes{.head = *std::move(face)};
    return fail(Refusal(DesignError("invalid_font", "글꼴 컬렉션에서 글꼴을 떼어 내지 못했습니다.")));
}

constexpr CommandRow rows[] = {
    design_row<design_fonts_list>("design_fonts_list"),
    design_row<design_font_bytes>("design_font_bytes"),
};

}  // namespace

const std::span<const CommandRow> design_font_commands = rows;

}  // namespace app
