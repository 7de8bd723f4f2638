// Writes packets for tests, as a page would.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "base/json/scan.h"
#include "base/message.h"
#include "design/preview/read.h"
#include "design/preview/renderer.h"

namespace app::preview {

// Reads a packet that is written with single quotes instead of double ones.
inline Drawn<Packet> read_packet(std::string text) {
    std::ranges::replace(text, '\'', '"');
    const auto tree = stage::scan_json(text);
    if (!tree) return refuse(tree.error().message);
    auto packet = stage::read_json<Packet>(*tree, 0, stage::JsonDialect::Command);
    if (!packet) return refuse(packet.error().message);
    return *std::move(packet);
}

// Writes a box of 8 x 4 units at the origin, unless `members` say otherwise.
inline std::string box(std::string_view color, std::string_view members = {},
                       std::string_view matrix = "1,0,0,1,0,0", std::string_view size = "8,4") {
    return stage::fill("{'ellipse':false,'matrix':[{}],'size':[{}],'color':[{}]{}{}}", matrix, size, color,
                       members.empty() ? "" : ",", members);
}

// Writes a whole scene on white. `members` are added to the packet.
inline std::string packet_of(const std::vector<std::string>& items,
                             std::string_view members = "'width':8,'height':4") {
    std::string changes;
    for (size_t i = 0; i < items.size(); ++i) changes += stage::fill("{}[{},{}]", i ? "," : "", i, items[i]);
    return stage::fill(
        "{'session':'a','view':[1,0,0,1,0,0],'background':[1,1,1,1],'count':{},'changes':[{}],{}}",
        items.size(), changes, members);
}

}  // namespace app::preview
