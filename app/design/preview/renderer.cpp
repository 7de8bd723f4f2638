#include "design/preview/renderer.h"

#include <algorithm>
#include <cstring>

namespace app::preview {

using namespace stage;

namespace {

Drawn<void> check_packet(const Packet& packet) {
    constexpr uint32_t max_side = 8192, max_area = 12'000'000, max_items = 100'000;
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

// The scene that the packet changes, taken out of the renderer: after an error it is gone.
Drawn<SessionScene> take_scene(DesignRenderer& renderer, const Packet& packet) {
    if (packet.transient) return SessionScene{};
    const auto at = renderer.scenes.find(packet.session);
    if (packet.base) {
        if (at == renderer.scenes.end() || at->second.p3 != packet.p3 || at->second.stamp != *packet.base)
            return refuse("미리보기 동기화 필요");
        return std::move(renderer.scenes.extract(at).mapped());
    }
    if (at != renderer.scenes.end()) renderer.scenes.erase(at);
    return SessionScene{};
}

void keep_scene(DesignRenderer& renderer, const Packet& packet, SessionScene scene) {
    if (packet.transient) return;
    constexpr size_t max_others = 3;
    auto& scenes = renderer.scenes;
    if (scenes.size() > max_others)
        scenes.erase(
            std::ranges::min_element(scenes, {}, [](const auto& entry) { return entry.second.stamp; }));
    scenes.insert_or_assign(packet.session, std::move(scene));
}

std::string write_head(std::span<const double> numbers) {
    return std::string(reinterpret_cast<const char*>(numbers.data()), numbers.size_bytes());
}

}  // namespace

Drawn<RenderedPacket> render_design_packet(DesignRenderer& renderer, const Packet& packet) {
    const auto ms = [](Clock::duration d) { return std::chrono::duration<double, std::milli>(d).count(); };
    const auto start = Clock::now();
    TRY(check_packet(packet));
    SessionScene scene = TRY(take_scene(renderer, packet));
    scene.stamp = ++renderer.frame_stamp;
    scene.p3 = packet.p3;
    const TileDrawer draw_tile = [&](const CanvasItems& items, std::span<const Affine> views,
                                     PictureSize size) -> Drawn<SharedBytes> {
        const Pixels drawn = TRY(render_pattern_tile(renderer.tools, items, views, size));
        return std::make_shared<const std::vector<uint8_t>>(drawn.bytes.get(),
                                                            drawn.bytes.get() + drawn.byte_count());
    };
    TRY(scene.canvas.apply(packet, draw_tile));
    const PictureSize size = {packet.width, packet.height};
    const auto shown = scene.canvas.items.visible(packet.view, size);
    const auto culled = Clock::now();
    Pixels pixels = TRY(render_design_layers(renderer.tools, scene.canvas.items, shown, packet.background,
                                             packet.view, size));
    const auto drawn = Clock::now();
    const double numbers[] = {double(scene.stamp), double(packet.count - shown.size()), ms(culled - start),
                              ms(drawn - culled), 0};
    RenderedPacket rendered = {scene.stamp, write_head(numbers), std::move(pixels)};
    keep_scene(renderer, packet, std::move(scene));
    return rendered;
}

}  // namespace app::preview
