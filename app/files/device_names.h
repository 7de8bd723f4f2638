// Names that mean devices on other machines, whatever ending follows them.
#pragma once

#include <string_view>

namespace app {

// `is_port` tells which characters number a port, as in COM1.
bool is_device_name(std::string_view stem, bool (*is_port)(char32_t));

}  // namespace app
