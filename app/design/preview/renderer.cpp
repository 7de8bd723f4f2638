/*
 * Turns one packet from the page into one rendered frame. The packet is checked, its scene is
 * taken out of the renderer or started empty, the changes are applied, and the picture is drawn
 * through a cache or directly. Meanwhile the scene is a local value that goes back into the map
 * only at the end, so an early return drops it. Stamps come from one counter for all sessions:
 * they tie a packet to the frame it builds on and tell which scene is oldest.
 */
#include "design/preview/renderer.h"

#include <algorithm>

#include "stage-engine/scene/build.h"

namespace app::preview {

using namespace stage;

namespace {

// The conditions say what must hold, so a NaN in the background or the determinant fails them. The
// lower bound on the determinant keeps the view invertible, which the search for visible items
// relies on. A transient packet can't have a base, because it starts from an empty scene.
Drawn<void> check_packet(const Packet& packet) {
    constexpr uint32_t tiles[] = {0, 256, 512, 1024};
    const auto is_side = [](uint32_t side) { return side >= 1 && side <= max_side; };
    const auto is_part = [](float v) { return v >= 0 && v <= 1; };
    const Rgba& back = packet.background;
    const bool good =
        is_side(packet.width) && is_side(packet.height) && packet.width * packet.height <= max_area &&
        packet.regions.size() <= 2 && packet.count <= max_items && packet.changes.size() <= packet.count &&
        packet.session.size() <= 160 && std::ranges::find(tiles, packet.tile) != std::end(tiles) &&
        is_part(back.r) && is_part(back.g) && is_part(back.b) && is_part(back.a) &&
        !(packet.transient && packet.base) && is_within(packet.view, max_number) &&
        std::abs(packet.view.determinant()) >= 1e-10;
    if (!good) return refuse("장면 한도 초과");
    return {};
}

// Takes the scene that the packet changes out of the renderer, so that it is dropped after an error.
Drawn<SessionScene> take_scene(DesignRenderer& renderer, const Packet& packet) {
    if (packet.transient) return SessionScene();
    const auto at = renderer.scenes.find(packet.session);
    if (packet.base) {
        // The changes only make sense on top of the very frame that the page built on, so the
        // stamp has to match exactly. This refusal leaves the stored scene where it is.
        if (at == renderer.scenes.end() || at->second.p3 != packet.p3 || at->second.stamp != *packet.base)
            return refuse("미리보기 동기화 필요");
        return std::move(renderer.scenes.extract(at).mapped());
    }
    if (at != renderer.scenes.end()) renderer.scenes.erase(at);
    return SessionScene();
}

// take_scene has already removed the session's own entry, so the map holds only other sessions
// here. If there are four, the one with the lowest stamp goes, and the new scene makes four again.
void keep_scene(DesignRenderer& renderer, const std::string& session, SessionScene scene) {
    constexpr size_t max_others = 3;
    auto& scenes = renderer.scenes;
    if (scenes.size() > max_others)
        scenes.erase(
            std::ranges::min_element(scenes, {}, [](const auto& entry) { return entry.second.stamp; }));
    scenes.insert_or_assign(session, std::move(scene));
}

// Tells whether the frame only pans, so that the next one can be foreseen.
bool is_pan(const SessionScene& scene, const Packet& packet) {
    constexpr uint32_t worth_it = 32'768;  // pixels
    // Has to be asked before update_scene, which brings the background and the item count in line
    // with the packet and would make both comparisons true. A picture of 256 by 128 pixels is just
    // large enough.
    return !packet.zooming && packet.tile == 256 && packet.base && packet.changes.empty() &&
           packet.count == scene.canvas.items.all.size() && scene.background == packet.background &&
           packet.width * packet.height >= worth_it;
}

Drawn<void> update_scene(DrawingTools& tools, SessionScene& scene, const Packet& packet) {
    const TileDrawer draw_tile = [&](const CanvasItems& items, std::span<const Affine> views,
                                     PictureSize size) -> Drawn<SharedBytes> {
        return shared_bytes(TRY(render_pattern_tile(tools, items, views, size)));
    };
    const Changed changed = TRY(scene.canvas.apply(packet, draw_tile));
    // Cached pictures were drawn over the old background, so none can be reused. A new scene has
    // no background yet and comes through here too.
    if (scene.background != packet.background) {
        scene.background = packet.background;
        scene.tiles.clear();
        scene.composite.clear();
    }
    // The boxes cover replaced items both where they were and where they are now, so the places
    // they left are redrawn as well.
    scene.tiles.invalidate(changed);
    scene.composite.invalidate(changed);
    return {};
}

Drawn<Pixels> draw_scene(DrawingTools& tools, SessionScene& scene, const Packet& packet) {
    const CanvasPicture picture = {scene.canvas.items,
                                   packet.background,
                                   packet.view,
                                   {packet.width, packet.height},
                                   {.premultiplied = scene.premultiplied, .final_quality = packet.transient}};
    // This scene lasts for one frame, so filling a cache would gain nothing.
    if (packet.transient) return draw_directly(tools, picture);
    // Items that read their backdrop depend on what is drawn beneath them, so these frames use the
    // composite. The cache that isn't used is cleared, which frees its memory and lets write_head
    // tell from the composite's bytes which one drew the frame.
    if (scene.canvas.items.reading_backdrop > 0 && packet.tile != 0) {
        scene.tiles.clear();
        return scene.composite.draw(tools, picture);
    }
    scene.composite.clear();
    return scene.tiles.draw(tools, picture, packet.tile, scene.stamp, packet.zooming);
}

double ms(Clock::duration d) {
    return std::chrono::duration<double, std::milli>(d).count();
}

// Writes what the page is told about a frame, besides its picture.
std::string write_head(const SessionScene& scene, const Packet& packet, double culled,
                       std::span<const Clock::time_point, 4> moments) {
    // Set once, by the first frame that gets a head, and shared by all sessions from then on.
    static const auto begin_of_time = moments[0];
    // The position of a number is its only label, so the order matters: 5 numbers, 8 with
    // `metrics`, and 13 if `profile_pan` is set as well, which has no effect alone.
    std::vector<double> numbers = {double(scene.stamp), culled, ms(moments[1] - moments[0]),
                                   ms(moments[2] - moments[1]), ms(moments[3] - moments[2])};
    if (packet.metrics) {
        const TileCounts& tiles = scene.tiles.counts;
        const Composite& composite = scene.composite;
        const bool whole = composite.bytes() > 0;
        numbers.push_back(double(whole ? composite.reused : tiles.found));
        numbers.push_back(double(whole ? composite.redrawn : tiles.missing));
        numbers.push_back(double(scene.tiles.bytes() + composite.bytes()));
        if (packet.profile_pan) {
            const FrameTiming& timing = scene.timing;
            for (const double number :
                 {double(tiles.ahead), double(timing.busy), double(timing.refused_for_time),
                  double(timing.refused_for_device), ms(moments[2] - begin_of_time)})
                numbers.push_back(number);
        }
    }
    // The doubles go out as raw bytes in the machine's order, so 5 numbers make 40 bytes, and zero
    // bytes among them are normal.
    return std::string(reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(double));
}

// Packs the regions one after another into a picture with a single row. Regions of 10 by 2 and 5
// by 4 pixels give a row of 40, which can only be split again by knowing their sizes.
Drawn<Pixels> cut_regions(const Pixels& whole, std::span<const std::array<uint32_t, 4>> regions) {
    const auto& [whole_width, whole_height] = whole.size;
    uint64_t count = 0;
    for (const auto& [x, y, width, height] : regions) {
        // Added in 64 bits, because an x of 4294967295 and a width of 2 would wrap to 1 in 32 bits
        // and pass.
        if (width == 0 || height == 0 || uint64_t(x) + width > whole_width ||
            uint64_t(y) + height > whole_height)
            return refuse("픽셀 읽기 영역이 잘못되었습니다");
        count += uint64_t(width) * height;
    }
    // Overlapping regions count their shared pixels twice, so they can exceed this even though
    // each fits.
    if (count > uint64_t(whole_width) * whole_height) return refuse("픽셀 읽기 영역이 버퍼보다 큽니다");
    NewPixels all({uint32_t(count), 1});
    uint32_t* to = all.row(0);
    for (const auto& [x, y, width, height] : regions)
        for (uint32_t row = y; row < y + height; ++row) to = std::copy_n(whole.row(row) + x, width, to);
    return std::move(all).done();
}

Drawn<RenderedPacket> render(DesignRenderer& renderer, const Packet& packet, bool displayed) {
    std::array<Clock::time_point, 4> moments = {Clock::now()};
    TRY(check_packet(packet));
    SessionScene scene = TRY(take_scene(renderer, packet));
    // Counted up before the steps that follow, so a frame that fails in them still uses up its
    // number.
    scene.stamp = ++renderer.frame_stamp;
    scene.timing.note_frame(moments[0], scene.timing.load_is_new && !is_idle(renderer.tools));
    scene.p3 = packet.p3;
    scene.premultiplied = displayed;
    scene.may_look_ahead = is_pan(scene, packet);
    TRY(update_scene(renderer.tools, scene, packet));
    const PictureSize size = {packet.width, packet.height};
    // After update_scene there are exactly `count` items, so this can't drop below zero. Items
    // that draw nothing count as culled too.
    const size_t culled = displayed ? 0 : packet.count - scene.canvas.items.visible(packet.view, size).size();
    moments[1] = Clock::now();
    Pixels pixels = TRY(draw_scene(renderer.tools, scene, packet));
    age_memory(renderer.tools);
    moments[2] = Clock::now();
    if (!packet.regions.empty() && !displayed) pixels = TRY(cut_regions(pixels, packet.regions));
    moments[3] = Clock::now();
    // The head reads the scene, so it has to be written before the scene is moved into the map.
    RenderedPacket rendered = {scene.stamp, write_head(scene, packet, double(culled), moments),
                               std::move(pixels)};
    if (!packet.transient) keep_scene(renderer, packet.session, std::move(scene));
    return rendered;
}

}  // namespace

Drawn<RenderedPacket> render_design_packet(DesignRenderer& renderer, const Packet& packet, bool displayed) {
    // When memory runs out, unwinding destroys the scene that `render` holds, so no half-changed
    // scene gets back into the map.
    try {
        return render(renderer, packet, displayed);
    } catch (const std::bad_alloc&) {
        return refuse(fmt_engine_error(frame_memory_error().error()));
    }
}

}  // namespace app::preview
