/*
 * Looks files up by their extension alone, without opening them. Fonts count as unknown here, so
 * `media_kind` returns nothing for them and `media_mime_type` falls back to the general type for
 * bytes.
 */
#include "media/kinds.h"

#include "files/file_kinds.h"

namespace app {
namespace {

const FileKind* find_media_kind(const std::filesystem::path& file) {
    const FileKind* found = find_file_kind(file.extension().native());
    return found && found->kind != AssetKind::Font ? found : nullptr;
}

}  // namespace

std::optional<std::string_view> media_kind(const std::filesystem::path& file) {
    const FileKind* found = find_media_kind(file);
    return found ? std::optional(asset_kind_names[size_t(found->kind)]) : std::nullopt;
}

std::string_view media_mime_type(const std::filesystem::path& file) {
    const FileKind* found = find_media_kind(file);
    return found ? found->mime : "application/octet-stream";
}

}  // namespace app
