// Checks whether a film can use a new file before the file is added, since something that can't be drawn
// would later stop the whole film.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "files/names.h"

namespace app {

inline constexpr std::string_view too_large_picture =
    "그림이 너무 큽니다. 6,700만 화소까지, 한 변은 16,384화소까지 쓸 수 있습니다.";
// Whether the picture has more pixels than any film can use. For one in memory, the first megabytes are
// enough.
bool has_too_many_pixels(std::string_view picture);
bool is_too_large_picture(const std::filesystem::path& file);

// Pictures are decoded completely; for films, only the file's information is read, and for sounds the
// beginning. The content must already match the kind.
ToolResult<void> check_asset_use(const std::filesystem::path& path, AssetKind kind);

// Returns the family name for the film: the wanted one, unless the file has several families and none with
// that name.
ToolResult<std::string> family_in_font(std::string_view file, const std::string& wanted);

}  // namespace app
