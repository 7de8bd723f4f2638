// Names in one text, as messages list them.
#pragma once

#include <string>
#include <string_view>

namespace stage {

template <class Names>
std::string join(const Names& names, std::string_view between = ", ") {
    std::string text;
    for (std::string_view name : names) {
        if (!text.empty()) text += between;
        text += name;
    }
    return text;
}

}  // namespace stage
