// Packets as the page sends them, and the pictures that they must give.
#include <gtest/gtest.h>

#include <fstream>

#include "base/json/scan.h"
#include "base/message.h"
#include "design/preview/read.h"
#include "design/preview/renderer.h"

namespace app::preview {
namespace {

using namespace stage;

// Single quotes stand for double ones. Members that most packets share are filled in.
Drawn<Packet> read_packet(std::string_view members) {
    // The view changes nothing and the background is white, so pixels that no item covers come out
    // as '.' in letters().
    std::string text = "{'session':'a','width':8,'height':4,'view':[1,0,0,1,0,0],'background':[1,1,1,1]," +
                       std::string(members) + "}";
    std::ranges::replace(text, '\'', '"');
    const auto tree = scan_json(text);
    if (!tree) return refuse(tree.error().message);
    auto packet = read_json<Packet>(*tree, 0, JsonDialect::Command);
    if (!packet) return refuse(packet.error().message);
    return *std::move(packet);
}

// Covers the whole 8 by 4 picture in red unless told otherwise. The comma is added only along with
// further members, since JSON allows none before a closing brace.
std::string item(std::string_view members, std::string_view color = "[1,0,0,1]") {
    return fill("{'ellipse':false,'matrix':[1,0,0,1,0,0],'size':[8,4],'color':{}{}{}}", color,
                members.empty() ? "" : ",", members);
}

// A letter for each pixel.
std::string letters(const Pixels& pixels) {
    std::string text;
    for (uint32_t y = 0; y < pixels.size.height; ++y) {
        for (uint32_t x = 0; x < pixels.size.width; ++x) {
            // Alpha is in the highest byte and red in the lowest, so opaque red is 0xff0000ff.
            // Blends and translucent pixels show as '?', which makes a soft edge fail a
            // comparison.
            const uint32_t c = pixels.row(y)[x];
            text += c == 0xffffffff   ? '.'
                    : c == 0xff0000ff ? 'r'
                    : c == 0xff00ff00 ? 'g'
                    : c == 0xffff0000 ? 'b'
                    : c == 0xff000000 ? 'k'
                                      : '?';
        }
        text += '\n';
    }
    return text;
}

TEST(Preview, DrawsWhatPacketsSay) {
    struct Case {
        std::string_view name;
        std::string items;
        std::string_view picture;
    };
    const Case cases[] = {
        {"a box", item(""), "rrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\n"},
    };
    for (const Case& c : cases) {
        // Each case gets its own renderer, so no case can depend on what an earlier one left
        // behind.
        DesignRenderer renderer;
        // Sends one change, which puts the item at index 0 of a list of one.
        const auto packet = read_packet(fill("'count':1,'changes':[[0,{}]]", c.items));
        ASSERT_TRUE(packet) << c.name << ": " << packet.error();
        const auto drawn = render_design_packet(renderer, *packet);
        ASSERT_TRUE(drawn) << c.name << ": " << drawn.error();
        EXPECT_EQ(letters(drawn->pixels), c.picture) << c.name;
    }
}

}  // namespace
}  // namespace app::preview
