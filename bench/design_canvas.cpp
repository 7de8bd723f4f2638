// link: design_preview
// A canvas of 10,000 items as sent by the design page, in 1920 x 1080: opened, panned, zoomed, and with one
// item dragged across it. Each figure is the time from the text of the packet to the picture.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <functional>
#include <random>

#include "base/json/scan.h"
#include "base/message.h"
#include "design/preview/read.h"
#include "design/preview/renderer.h"

using namespace stage;
using namespace app::preview;

namespace {

// 125 x 80 gives the 10,000 items. They are numbered row by row, and each run of 12 numbers forms
// a frame.
constexpr int columns = 125, rows = 80;  // of items, with 12 in each frame
constexpr double cell = 64;

// Buttons, placeholders for photos, round marks and letters, in frames that clip them.
Item make_item(int index, std::mt19937& random) {
    std::uniform_real_distribution<double> unit;
    const auto part = [&] { return float(unit(random)); };
    // The integer division gives the row before it is scaled: item 5001 is in column 1 of row 40,
    // at (64, 2560).
    const double x = index % columns * cell, y = index / columns * cell;
    Item item = {.effect = {},
                 .scopes = {},
                 .matrix = {1, 0, 0, 1, x, y},
                 .size = {52, 44},
                 .color = {part(), part(), part(), 1},
                 .parts = {}};
    const int frame = index / 12;
    // Only even frames clip. The items of odd ones keep an empty list of scopes, which add_effects
    // looks for.
    if (frame % 2 == 0) {
        // Each item carries the scopes of its frame, with the same id for all of them. The clip is
        // 768 wide, which is 12 cells of 64, and starts at the column of the frame's first item.
        item.scopes = {Blend{fill("f{}", frame), "NORMAL"},
                       Clip{fill("f{}", frame),
                            "M 0 0 L 768 0 L 768 60 L 0 60 Z",
                            {1, 0, 0, 1, double(frame * 12 % columns) * cell, y},
                            false}};
    }
    switch (index % 5) {
        // Stays a plain rectangle, drawn from size and colour without parts.
        case 0:
            break;
        case 1:
            item.ellipse = true;
            break;
        case 2:
            item.parts = {
                {.gradient = {},
                 .pattern = {},
                 .path =
                     "M 8 0 L 44 0 Q 52 0 52 8 L 52 36 Q 52 44 44 44 L 8 44 Q 0 44 0 36 L 0 8 Q 0 0 8 0 Z",
                 .color = item.color}};
            break;
        case 3:
            item.parts = {
                {.gradient =
                     Gradient{
                         "GRADIENT_LINEAR", {}, {52, 0, 0, 44, 0, 0}, {{0, item.color}, {1, {1, 1, 1, 1}}}},
                 .pattern = {},
                 .path = "M 0 0 L 52 0 L 52 44 L 0 44 Z",
                 .color = {0, 0, 0, 1}}};
            break;
        default:  // text
            std::string path;
            // Six arches, each an outer curve and an inner one back, joined into a single path.
            // They are 8.5 apart and 7 wide, so the last ends at 49.5, inside the item's 52.
            for (int letter = 0; letter < 6; ++letter) {
                const double at = letter * 8.5;
                path += fill("{}M {} 30 C {} 12 {} 12 {} 30 L {} 30 C {} 18 {} 18 {} 30 Z", letter ? " " : "",
                             at, at, at + 7, at + 7, at + 5, at + 5, at + 2, at + 2);
            }
            item.parts = {{.gradient = {}, .pattern = {}, .path = path, .color = {0.1f, 0.1f, 0.1f, 1}}};
    }
    return item;
}

// Plays the part of the page for one renderer. Callers put changed items into the packet's changes
// and set its view, and send then writes, reads and draws the packet. Only the items whose changes
// are listed are sent, so a change made to items alone doesn't reach the renderer.
struct Canvas {
    std::vector<Item> items;
    DesignRenderer renderer;
    uint64_t stamp = 0;
    Packet packet = {.session = "bench",
                     .tile = 256,
                     .metrics = true,
                     .regions = {},
                     .images = {},
                     .base = {},
                     .width = 1920,
                     .height = 1080,
                     .view = {},
                     .background = {0.9f, 0.9f, 0.9f, 1},
                     .count = 0,
                     .changes = {}};

    // Returns the milliseconds from text to picture, and prints the details only when given a
    // name. Any error ends the program.
    double send(const std::string& name = {}) {
        packet.count = items.size();
        // Names the picture that the changes build on. The first packet has none and so has to
        // bring all items.
        packet.base = stamp ? std::optional(stamp) : std::nullopt;
        JsonWriter out;
        write_json(out, packet);
        const std::string text = out.take();
        // The clock starts after the text is written, as that is the page's work.
        const auto start = Clock::now();
        const auto tree = scan_json(text);
        auto read = read_json<Packet>(*tree, 0, JsonDialect::Command);
        if (!read) std::printf("%s\n", read.error().message.c_str()), std::exit(1);
        const auto parsed = Clock::now();
        const auto drawn = render_design_packet(renderer, *read);
        const auto end = Clock::now();
        if (!drawn) std::printf("%s\n", drawn.error().c_str()), std::exit(1);
        // The next packet builds on this picture, so its stamp is kept and the changes it already
        // contains are dropped.
        stamp = drawn->stamp;
        packet.changes.clear();
        const auto ms = [](auto d) { return std::chrono::duration<double, std::milli>(d).count(); };
        const auto* head = reinterpret_cast<const double*>(drawn->head.data());
        if (!name.empty())
            std::printf("%-28s %7.1f ms, %.1f MB of text read in %.1f ms, scene %.1f, drawing %.1f\n",
                        name.c_str(), ms(end - start), double(text.size()) / 1e6, ms(parsed - start), head[2],
                        head[3]);
        return ms(end - start);
    }

    // Draws the frames of one gesture.
    void play(const char* name, int frames, const std::function<void(int)>& step) {
        std::vector<double> times;
        // This counts processor time of the whole process over all threads, so it can exceed the
        // time elapsed. Unlike the times of send, it includes changing the items and writing the
        // text.
        const std::clock_t begin = std::clock();
        for (int i = 0; i < frames; ++i) {
            step(i);
            times.push_back(send());
        }
        const double busy = double(std::clock() - begin) * 1000 / CLOCKS_PER_SEC / frames;
        // Sorting gives the median in the middle and the slowest frame at the end. There must be
        // at least one frame.
        std::ranges::sort(times);
        std::printf("%-28s %7.1f ms a frame, %.1f at most, %.1f of all cores together\n", name,
                    times[times.size() / 2], times.back(), busy);
    }
};

// Every fiftieth item of the visible frames has a shadow, and a few are blurred.
void add_effects(std::vector<Item>& items) {
    for (size_t i = 0; i < items.size(); i += 50) {
        // Leaves out the items of clipping frames. Of the 200 multiples of 50, 98 remain, and 10
        // of them are multiples of 500 and get the blur.
        if (!items[i].scopes.empty()) continue;
        Effect effect;
        effect.id = fill("e{}", i);
        if (i % 500 == 0) {
            effect.blur = 6;
        } else {
            effect.shadow = Shadow{{0, 4}, {0, 0, 0, 0.4f}, 12, 0, false, {}};
        }
        items[i].scopes.push_back(EffectGroup{std::move(effect)});
    }
}

// The steps build on each other: the view and the moved items carry over from one gesture to the
// next, so changing their order changes what is measured.
void measure(Canvas& canvas) {
    for (size_t i = 0; i < canvas.items.size(); ++i) canvas.packet.changes.push_back({i, canvas.items[i]});
    Affine& view = canvas.packet.view;
    // Fits the width of 125 cells, 8,000 units, into 1,920 pixels.
    const Affine all = {0.24, 0, 0, 0.24, 0, 0};
    view = all;
    canvas.send("open, all items seen");
    canvas.play("pan, all items seen", 60, [&](int) { view.e -= 9, view.f -= 5; });
    const auto zoom = [&](double by) {
        // Scales around the middle of the picture, which stays in place. The factors stand left of
        // the view, so they act on pixels after it.
        view = Affine::translate({960, 540}) * Affine::scale(by, by) * Affine::translate({-960, -540}) * view;
    };
    canvas.packet.zooming = true;
    view = all;
    canvas.play("zoom, all items seen", 30, [&](int) { zoom(0.99); });
    // Goes on from the end of the last gesture: 0.24 shrunk by 0.99 thirty times is about 0.18,
    // and sixty steps of 1.05 bring it to about 3.3, the scale of the close pan below.
    canvas.play("zoom in", 60, [&](int) { zoom(1.05); });
    canvas.packet.zooming = false;
    canvas.send("first frame at rest");
    canvas.play("pan, close", 60, [&](int) { view.e -= 23, view.f -= 11; });
    const auto drag = [&](int) {
        // Changes the stored item, so that each frame moves it on from where the last one left it.
        Item& item = canvas.items[5001];
        item.matrix.e += 12;
        item.matrix.f += 5;
        canvas.packet.changes = {{5001, item}};
    };
    view = all;
    // Draws the new view once, so that the jump to it isn't counted in the first frame of the
    // drag.
    canvas.send();
    canvas.play("drag, all items seen", 60, drag);
    const auto drag_all = [&](int) {
        for (size_t i = 0; i < canvas.items.size(); ++i) {
            canvas.items[i].matrix.e += 3;
            // Adding to the list works because send empties it after each frame.
            canvas.packet.changes.push_back({i, canvas.items[i]});
        }
    };
    canvas.play("drag of all items", 10, drag_all);
    drag_all(0);
    canvas.send("one step of it");
    // Follows the dragged item. After 60 steps of its own and 11 of all items it is at 64 + 720 +
    // 33 = 817 across and 2,860 down, which this view puts at (17, 560) in the picture.
    view = {1, 0, 0, 1, -800, -2300};
    canvas.send();
    canvas.play("drag, close", 60, drag);
}

}  // namespace

int main() {
    std::mt19937 random(1);
    std::vector<Item> items;
    for (int i = 0; i < columns * rows; ++i) items.push_back(make_item(i, random));
    Canvas plain;
    // Copied, so that the dragging in measure doesn't move the items of the next canvas, which
    // also starts with a renderer of its own.
    plain.items = items;
    measure(plain);
    std::puts("\nwith 100 effects");
    add_effects(items);
    Canvas effects;
    effects.items = items;
    measure(effects);
    std::puts("\nand a frosted panel above");
    Effect frost;
    // The box of the backdrop is that of the panel below: 1,000 x 800 from (3000, 2000).
    frost.id = "frost", frost.gain = 4, frost.backdrop = Backdrop{20, {{3000, 2000}, {4000, 2800}}, {}, {}};
    // Added at the end, so that the other items keep their numbers and 5001 is still the one
    // dragged.
    items.push_back(make_item(0, random));
    items.back().matrix = {1, 0, 0, 1, 3000, 2000};
    items.back().size = {1000, 800};
    items.back().color = {1, 1, 1, 0.25f};
    // Replaces the scopes that item 0 has from its frame, whose clip would cut the panel off.
    items.back().scopes = {EffectGroup{frost}};
    Canvas panel;
    panel.items = items;
    measure(panel);
}
