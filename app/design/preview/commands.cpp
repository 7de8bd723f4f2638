#include "design/preview/commands.h"

#include "base/message.h"
#include "design/preview/read.h"
#include "design/preview/renderer.h"

namespace app {

using namespace stage;
using namespace preview;

namespace {

using DisplayRect = std::array<double, 6>;
struct PreviewFrameArgs {
    Packet packet;
    std::optional<DisplayRect> display;
};
constexpr JsonMember frame_members[] = {
    json_member<&PreviewFrameArgs::packet>("packet", Required),
    json_member<&PreviewFrameArgs::display>("display", Always, or_null<json_form<DisplayRect>>),
};
constexpr JsonRecord frame_record = {"PreviewFrameArgs", frame_members};

}  // namespace
}  // namespace app
template <>
inline constexpr stage::JsonForm<app::PreviewFrameArgs> stage::json_form<app::PreviewFrameArgs> =
    record_form<app::PreviewFrameArgs>(app::frame_record);
namespace app {
namespace {

struct SharedRenderer {
    std::mutex lock;
    std::unique_ptr<DesignRenderer> renderer;
};
SharedRenderer& shared_renderer() {
    static auto* shared = new SharedRenderer;
    return *shared;
}

// Two windows never share a scene.
std::string session_key(const Caller& caller, std::string_view session) {
    return fill("{}:{}", caller.window, session);
}

Answer<PageBytes> design_preview_frame(Caller& caller, PreviewFrameArgs args) {
    Packet& packet = args.packet;
    packet.session = session_key(caller, packet.session);
    SharedRenderer& shared = shared_renderer();
    std::lock_guard lock(shared.lock);
    if (!shared.renderer) shared.renderer = std::make_unique<DesignRenderer>();
    RenderedPacket drawn = TRY(render_design_packet(*shared.renderer, packet));
    return PageBytes{.head = std::move(drawn.head),
                     .pixels = std::move(drawn.pixels.bytes),
                     .width = drawn.pixels.size.width,
                     .height = drawn.pixels.size.height};
}

constexpr CommandRow rows[] = {
    row<design_preview_frame>("design_preview_frame"),
};

}  // namespace

const std::span<const CommandRow> design_preview_commands = rows;

}  // namespace app
