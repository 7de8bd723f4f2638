#include "media/kinds.h"

#include <algorithm>

#include "base/text/unicode.h"

namespace app {
namespace {

struct Row {
    std::string_view extension, kind, mime;
};
constexpr Row rows[] = {
    {"mp4", "video", "video/mp4"},       {"m4v", "video", "video/mp4"},
    {"mov", "video", "video/quicktime"}, {"mkv", "video", "video/x-matroska"},
    {"webm", "video", "video/webm"},     {"png", "image", "image/png"},
    {"jpg", "image", "image/jpeg"},      {"jpeg", "image", "image/jpeg"},
    {"gif", "image", "image/gif"},       {"svg", "image", "image/svg+xml"},
    {"webp", "image", "image/webp"},     {"avif", "image", "image/avif"},
    {"heic", "image", "image/heic"},     {"mp3", "audio", "audio/mpeg"},
    {"wav", "audio", "audio/wav"},       {"m4a", "audio", "audio/mp4"},
    {"aac", "audio", "audio/mp4"},       {"ogg", "audio", "audio/ogg"},
    {"flac", "audio", "audio/flac"},     {"aif", "audio", "audio/aiff"},
    {"aiff", "audio", "audio/aiff"},
};

const Row* find_row(const std::filesystem::path& file) {
    const std::string extension = file.extension();
    if (extension.empty() || !stage::is_utf8(extension)) return nullptr;
    const auto at = std::ranges::find(rows, stage::lower_case(extension.substr(1)), &Row::extension);
    return at == std::end(rows) ? nullptr : at;
}

}  // namespace

std::optional<std::string_view> media_kind(const std::filesystem::path& file) {
    const Row* row = find_row(file);
    return row ? std::optional(row->kind) : std::nullopt;
}

std::string_view media_mime_type(const std::filesystem::path& file) {
    const Row* row = find_row(file);
    return row ? row->mime : "application/octet-stream";
}

}  // namespace app
