// Recognises the pictures, films and sounds that a design can show, by their bytes alone.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace app {

enum class DesignAssetKind : uint8_t { Png, Jpeg, Webp, Gif, Svg, Mp4, Quicktime, Webm, Wav, Mp3 };

struct DesignAssetForm {
    std::string_view extension, mime;
};
// Indexed by kind.
inline constexpr std::array<DesignAssetForm, 10> design_asset_forms = {{
    {"png", "image/png"},
    {"jpg", "image/jpeg"},
    {"webp", "image/webp"},
    {"gif", "image/gif"},
    {"svg", "image/svg+xml"},
    {"mp4", "video/mp4"},
    {"mov", "video/quicktime"},
    {"webm", "video/webm"},
    {"wav", "audio/wav"},
    {"mp3", "audio/mpeg"},
}};
constexpr const DesignAssetForm& form_of(DesignAssetKind kind) {
    return design_asset_forms[size_t(kind)];
}

struct SniffedAsset {
    DesignAssetKind kind;
    std::optional<std::array<double, 2>> size = {};  // in pixels, as it is shown
    bool operator==(const SniffedAsset&) const = default;
};
std::optional<SniffedAsset> sniff_asset(std::string_view bytes);
// Returns nothing unless the bytes are a PNG that isn't empty.
std::optional<std::array<uint32_t, 2>> png_size(std::string_view bytes);

}  // namespace app
