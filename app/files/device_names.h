// Names that mean devices on other systems, whatever extension follows.
#pragma once

#include <string_view>

namespace app {

// `is_port` tells which characters can be a port's number, as in COM1.
bool is_device_name(std::string_view stem, bool (*is_port)(char32_t));

}  // namespace app
