/*
 * Checks the path and contents of files sent along with edits, and prepares their folders. The
 * path check also yields the kind, by which inspect_batch_asset chooses how to look at the bytes
 * in memory. The inspectors return plain text as their error, which is joined with the path into
 * one message at the end.
 */
#include "files/batch_files.h"

#include "files/asset_probe.h"
#include "files/asset_use.h"
#include "files/project_files.h"
#include "stage-media/picture.h"
#include "stage-media/still/size.h"
#include "stage-text/fonts/fonts.h"

namespace app {

using namespace stage;

namespace {

ToolError unsafe_batch_error() {
    return tool_error("unsafe_path", "assets/ 또는 fonts/ 아래의 일반 파일 이름만 쓸 수 있습니다.",
                      "구분자는 /, 상위 경로·링크·예약 이름은 쓸 수 없습니다. 예: assets/design-1a2b.png");
}

// Keeps empty names, so "assets//a.png" gives "assets", "" and "a.png", and the check of each name
// gets to see the gap.
std::vector<std::string_view> split(std::string_view path) {
    std::vector<std::string_view> names;
    for (size_t slash = 0; slash != path.npos;) {
        slash = path.find('/');
        names.push_back(path.substr(0, slash));
        path.remove_prefix(slash == path.npos ? path.size() : slash + 1);
    }
    return names;
}

}  // namespace

ToolResult<AssetKind> check_batch_file_path(std::string_view path) {
    const std::vector<std::string_view> names = split(path);
    // The count is tested first, so a lone "assets" is refused as well: at least one name must
    // follow the folder.
    if (names.size() < 2 || names.size() > 8 || (names[0] != "assets" && names[0] != "fonts")) {
        return fail(unsafe_batch_error());
    }
    for (std::string_view name : names) TRY(check_project_relative_path(name));
    // The kind depends on the extension alone. A picture under fonts/ is still a picture.
    if (auto kind = asset_kind_for_extension(names.back())) return *kind;
    return fail(shape_error(std::string(path) + ": 글꼴·그림·영상·소리 확장자만 받습니다."));
}

namespace {

using Info = Result<void, std::string>;

// Adds the size to `info` if it can be read. The format is checked first, then the limit on
// pixels, so a picture that is too large gets its own message.
Info inspect_picture(std::string_view bytes, JsonValue::Object& info) {
    if (!picture_reader(bytes)) return fail(std::string("그림 형식을 알 수 없습니다."));
    if (has_too_many_pixels(bytes)) return fail(std::string(too_large_picture));
    if (const auto size = read_picture_size(bytes)) {
        info["width"] = size->width;
        info["height"] = size->height;
    } else if (bytes.starts_with("\x89PNG") || bytes.starts_with("\xff\xd8\xff")) {
        return fail(std::string("그림 머리를 읽지 못했습니다."));
    }
    return {};
}

Info inspect_font(std::string_view bytes, JsonValue::Object& info) {
    FontRegistry fonts = new_font_registry();
    auto faces =
        register_font_data(fonts, std::make_shared<const std::vector<uint8_t>>(bytes.begin(), bytes.end()));
    if (!faces) return fail(fmt_text_error(faces.error()));
    JsonValue::Array families;
    for (const FontFaceInfo& face : *faces) {
        // Compares with the previous family only. Faces of A, A, B give A and B, but A, B, A would
        // list A twice.
        if (families.empty() || families.back() != JsonValue(face.family)) families.push_back(face.family);
    }
    info["families"] = std::move(families);
    return {};
}

}  // namespace

ToolResult<JsonValue::Object> inspect_batch_asset(std::string_view path, AssetKind kind,
                                                  std::string_view bytes) {
    // The kind serves as an index, so asset_kind_names must keep the order of the enum.
    JsonValue::Object info = {{"kind", asset_kind_names[size_t(kind)]}, {"bytes", bytes.size()}};
    // Films and sounds get an empty success, so for them `info` holds just the kind and the number
    // of bytes.
    Info looked = kind == AssetKind::Image  ? inspect_picture(bytes, info)
                  : kind == AssetKind::Font ? inspect_font(bytes, info)
                                            : Info();
    if (looked) return info;
    return fail(
        tool_error("invalid_asset", std::string(path) + ": " + looked.error(),
                   "엔진이 읽을 수 있는 PNG·JPEG·WebP·BMP 그림과 TTF·OTF·TTC 글꼴만 보내세요. WOFF는 먼저 "
                   "sfnt로 바꾸세요."));
}

// Goes from the outside in, since a folder needs its parent: "assets/a/b.png" handles "assets",
// then "assets/a". The last name is the file's own and is left alone. A path without a slash
// returns `projects` itself.
ToolResult<std::filesystem::path> ensure_batch_folder(const std::filesystem::path& projects,
                                                      std::string_view path) {
    ToolResult<std::filesystem::path> folder = projects;
    for (size_t slash = path.find('/'); slash != path.npos; slash = path.find('/', slash + 1)) {
        folder = stage_project_write_path(projects, path.substr(0, slash));
        // Replaces this one error by the message about batch paths. Others reach the caller as
        // they are.
        if (!folder && folder.error().detail("code") == "unsafe_path") return fail(unsafe_batch_error());
        if (!folder) return folder;
    }
    return folder;
}

}  // namespace app
