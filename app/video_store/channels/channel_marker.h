// Stands for a channel whose name must not be shown.
#pragma once

#include "base/sha256.h"
#include "base/text/unicode.h"

namespace app {

inline std::string channel_marker(std::string_view channel) {
    const std::string_view name = stage::trim_white_space(channel);
    return name.empty() ? "" : "ch_" + stage::digest_hex(stage::sha256(name)).substr(0, 10);
}

}  // namespace app
