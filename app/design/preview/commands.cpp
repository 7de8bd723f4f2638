/*
 * Implements the commands with which a page draws design previews, renders ahead, presents a frame
 * and releases a session. A frame goes either to the display or back to the page as pixels, and
 * each way has its own renderer behind its own lock. There is one display at a time, and a frame
 * for another session replaces it. Scenes and the display are found by a key made of window and
 * session, and release drops both for that key.
 */
#include "design/preview/commands.h"

#include "base/message.h"
#include "design/preview/display.h"
#include "design/preview/lookahead.h"
#include "design/preview/read.h"

namespace app {

using namespace stage;
using namespace preview;

namespace {

struct PreviewFrameArgs {
    Packet packet;
    // If set, the frame goes to the display and the reply carries no pixels.
    std::optional<PreviewArea> display;
};
constexpr auto json_record(PreviewFrameArgs*) {
    return json_members(
        "PreviewFrameArgs", json_member<&PreviewFrameArgs::packet>("packet", Required),
        json_member<&PreviewFrameArgs::display>("display", Always, or_null<json_form<PreviewArea>>));
}

struct PrefetchArgs {
    std::string session;
    uint64_t token = 0;
    PanDirection direction = {};
    bool direct = false;
};
constexpr JsonForm<int8_t> step_form = signed_form<int8_t>("i8");
constexpr auto json_record(PrefetchArgs*) {
    return json_members("PrefetchArgs", json_member<&PrefetchArgs::session>("session", Required),
                        json_member<&PrefetchArgs::token>("token", Required),
                        json_member<&PrefetchArgs::direction>("direction", Required, array_of<step_form, 2>),
                        json_member<&PrefetchArgs::direct>("direct", Required));
}

// Shared by the whole program and created when it is first needed. No thread ever holds both locks.
template <class T>
struct Shared {
    // Guards the object as well as the pointer, so hold it for as long as the object is in use.
    std::mutex lock;
    std::unique_ptr<T> value;
};
struct Previews {
    Shared<DesignDisplay> display;
    Shared<DesignRenderer> renderer;
};
Previews& previews() {
    // Never deleted, so a thread that is still drawing when the program exits doesn't lose the
    // lock it holds.
    static auto* all = new Previews;
    return *all;
}

// Includes the window, so that two windows never share a scene.
std::string session_key(const Caller& caller, std::string_view session) {
    // Window "main" and session "s1" give "main:s1". Each command has to build its key this way,
    // or it won't find what another one stored.
    return fill("{}:{}", caller.window, session);
}

PageBytes reply(RenderedPacket drawn) {
    return {.head = std::move(drawn.head),
            .pixels = std::move(drawn.pixels.bytes),
            .width = drawn.pixels.size.width,
            .height = drawn.pixels.size.height};
}

bool shows_designs(const Caller& caller, const Platform& platform) {
    std::string page = platform.shown_page(caller.window);
    // Cuts off the query or fragment, and the loop then drops slashes at the end: "/design/?a=1"
    // becomes "/design". If neither sign occurs, min turns npos into the size and nothing is
    // erased.
    page.erase(std::min(page.find_first_of("?#"), page.size()));
    while (page.ends_with('/')) page.pop_back();
    return caller.window == "main" && page == "/design";
}

Answer<PageBytes> display_frame(Caller& caller, const Packet& packet, const PreviewArea& area) {
    const auto platform = caller.find<Platform>();
    if (!platform || !shows_designs(caller, *platform)) return fail(Refusal("디자인 창 전용 출력"));
    auto& [lock, display] = previews().display;
    std::lock_guard guard(lock);
    // If opening fails, TRY returns before the assignment, so the earlier display stays.
    if (!display || display->session != packet.session)
        display = TRY(open_design_display(*platform, caller.window, packet.session, area));
    std::string reply = TRY(render_to_display(*display, *platform, packet, area));
    return PageBytes{.head = std::move(reply)};
}

Answer<PageBytes> design_preview_frame(Caller& caller, PreviewFrameArgs args) {
    Packet& packet = args.packet;
    // Done before the ways part, so that both renderers know the session by the same key.
    packet.session = session_key(caller, packet.session);
    if (args.display) return display_frame(caller, packet, *args.display);
    if (packet.transient) {  // uses whichever renderer has a device already
        auto& [lock, display] = previews().display;
        std::lock_guard guard(lock);
        // Without a display the guard ends with this block, so the first lock is free before the
        // second is taken.
        if (display) return reply(TRY(render_design_packet(display->renderer, packet)));
    }
    auto& [lock, renderer] = previews().renderer;
    std::lock_guard guard(lock);
    if (!renderer) renderer = std::make_unique<DesignRenderer>();
    return reply(TRY(render_design_packet(*renderer, packet)));
}

// Never waits for a lock, since whoever holds it may be drawing a frame.
Answer<bool> design_preview_prefetch(Caller& caller, const PrefetchArgs& args) {
    const std::string session = session_key(caller, args.session);
    if (args.direct) {
        auto& [lock, display] = previews().display;
        std::unique_lock guard(lock, std::try_to_lock);
        // The order matters: `display` may be read only once the lock is held. A busy lock,
        // another session or a pending frame gives false, not an error.
        return guard && display && display->session == session && !display->pending &&
               run_lookahead(display->renderer, session, args.token, args.direction);
    }
    auto& [lock, renderer] = previews().renderer;
    std::unique_lock guard(lock, std::try_to_lock);
    // No renderer is created just for rendering ahead; without one the answer is false.
    return guard && renderer && run_lookahead(*renderer, session, args.token, args.direction);
}

Answer<int64_t> design_preview_present(Caller& caller, const std::string& session, uint64_t token) {
    auto& [lock, display] = previews().display;
    std::lock_guard guard(lock);
    if (!display || display->session != session_key(caller, session)) return fail(Refusal("표시 세션 없음"));
    return TRY(present_display(*display, *caller.find<Platform>(), token));
}

Answer<void> design_preview_release(Caller& caller, const std::string& name) {
    const std::string session = session_key(caller, name);
    {
        // The inner block gives this lock back before the renderer's lock is taken.
        auto& [lock, display] = previews().display;
        std::lock_guard guard(lock);
        if (display && display->session == session) display.reset();
        // The view is detached even if the display belongs to another session by now. The lambda
        // holds its own copies, so it doesn't depend on this call's variables.
        if (const auto platform = caller.find<Platform>())
            platform->on_main([platform, session] { platform->detach_preview_view(session); });
    }
    auto& [lock, renderer] = previews().renderer;
    std::lock_guard guard(lock);
    if (!renderer) return {};
    renderer->scenes.erase(session);
    // The last scene takes the renderer with it, and the next frame that needs one creates it
    // again.
    if (renderer->scenes.empty()) renderer.reset();
    return {};
}

// The last two take plain parameters, so their JSON names are given here in the parameters' order.
// The first two take a struct whose json_record holds the names.
constexpr CommandRow rows[] = {
    row<design_preview_frame>("design_preview_frame"),
    row<design_preview_prefetch>("design_preview_prefetch"),
    row<design_preview_present, "session", "token">("design_preview_present"),
    row<design_preview_release, "session">("design_preview_release"),
};

}  // namespace

const std::span<const CommandRow> design_preview_commands = rows;

}  // namespace app
