// Whether a film can use a new file, looked at before the film names it: what can't be drawn would stop the
// whole film later.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "files/names.h"

namespace app {

inline constexpr std::string_view too_large_picture =
    "그림이 너무 큽니다. 6,700만 화소까지, 한 변은 16,384화소까지 쓸 수 있습니다.";

// All of a picture is read, of films what stands in the file. The content is known to be of that kind.
ToolResult<void> check_asset_use(const std::filesystem::path& path, AssetKind kind);

// Under which name a film has a font: the wanted one, unless the file holds several families and none of that
// name.
ToolResult<std::string> family_in_font(std::string_view file, const std::string& wanted);

}  // namespace app
