#include "base/message.h"

namespace stage {

std::string fill_pattern(std::string_view pattern, std::initializer_list<MessageValue> values) {
    std::string out;
    size_t at = 0;
    for (const MessageValue& value : values) {
        size_t gap = pattern.find("{}", at);
        if (gap == std::string_view::npos) break;
        out.append(pattern, at, gap - at).append(value.view());
        at = gap + 2;
    }
    return out.append(pattern, at);
}

}  // namespace stage
