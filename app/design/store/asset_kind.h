// Recognises the pictures, films and sounds that a design can show, by their bytes alone.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace app {

enum class DesignAssetKind : uint8_t { Png, Jpeg, Webp, Gif, Svg, Mp4, Quicktime, Webm, Wav, Mp3 };

inline constexpr std::array<std::string_view, 10> design_asset_extensions = {
    "png", "jpg", "webp", "gif", "svg", "mp4", "mov", "webm", "wav", "mp3"};
constexpr std::string_view extension_of(DesignAssetKind kind) {
    return design_asset_extensions[size_t(kind)];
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
