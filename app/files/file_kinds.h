// The types of files that the program imports, recognised by their extensions. Everything that takes files
// uses this table, including the dialogs of pages.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace app {

enum class AssetKind : uint8_t { Font, Image, Video, Audio };
inline constexpr std::array<std::string_view, 4> asset_kind_names = {"font", "image", "video", "audio"};

struct FileKind {
    std::string_view extension;
    AssetKind kind;
    std::string_view mime;
    bool is_layered = true;  // films made of layers read the file as it is, without converting it
};
inline constexpr FileKind file_kinds[] = {
    {"mp4", AssetKind::Video, "video/mp4"},
    {"m4v", AssetKind::Video, "video/mp4"},
    {"mov", AssetKind::Video, "video/quicktime"},
    {"mkv", AssetKind::Video, "video/x-matroska"},
    {"webm", AssetKind::Video, "video/webm"},
    {"avi", AssetKind::Video, "video/x-msvideo"},
    {"mpg", AssetKind::Video, "video/mpeg", false},
    {"mpeg", AssetKind::Video, "video/mpeg", false},
    {"ts", AssetKind::Video, "video/mp2t", false},
    {"mts", AssetKind::Video, "video/mp2t", false},
    {"png", AssetKind::Image, "image/png"},
    {"jpg", AssetKind::Image, "image/jpeg"},
    {"jpeg", AssetKind::Image, "image/jpeg"},
    {"webp", AssetKind::Image, "image/webp"},
    {"bmp", AssetKind::Image, "image/bmp"},
    {"gif", AssetKind::Image, "image/gif", false},
    {"svg", AssetKind::Image, "image/svg+xml", false},
    {"avif", AssetKind::Image, "image/avif", false},
    {"heic", AssetKind::Image, "image/heic", false},
    {"tif", AssetKind::Image, "image/tiff", false},
    {"tiff", AssetKind::Image, "image/tiff", false},
    {"wav", AssetKind::Audio, "audio/wav"},
    {"mp3", AssetKind::Audio, "audio/mpeg"},
    {"m4a", AssetKind::Audio, "audio/mp4"},
    {"aac", AssetKind::Audio, "audio/mp4"},
    {"ogg", AssetKind::Audio, "audio/ogg"},
    {"opus", AssetKind::Audio, "audio/ogg"},
    {"flac", AssetKind::Audio, "audio/flac"},
    {"aif", AssetKind::Audio, "audio/aiff", false},
    {"aiff", AssetKind::Audio, "audio/aiff", false},
    {"wma", AssetKind::Audio, "audio/x-ms-wma", false},
    {"ttf", AssetKind::Font, "font/ttf"},
    {"otf", AssetKind::Font, "font/otf"},
    {"ttc", AssetKind::Font, "font/collection"},
};

// Returns nothing for other files. `name` may also be a path.
const FileKind* find_file_kind(std::string_view name);

}  // namespace app
