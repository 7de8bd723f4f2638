// Operations that the shell itself offers to pages: windows, dialogs, events, and pictures beneath the page.
#include <charconv>

#include "base/files.h"
#include "base/message.h"
#include "files/chosen_files.h"
#include "platform/clipboard.h"
#include "shell/access.h"
#include "shell/app.h"
#include "system/tools.h"

namespace app {

using namespace stage;

// Stands outside the unnamed namespace below on purpose: argument-dependent lookup searches the
// namespace of FileFilter itself and doesn't look into unnamed namespaces inside it. The other
// records here have types from the unnamed namespace, so theirs are found there.
constexpr auto json_record(FileFilter*) {
    return json_members("FileFilter", json_member<&FileFilter::name>("name", Required),
                        json_member<&FileFilter::extensions>("extensions", Always));
}

namespace {

// Without a name, the caller's own window is used.
using WindowName = std::optional<std::string>;
// Doesn't check that the window exists. A page "agent-chat" that sends {} gets "agent-chat", and
// with {"window":"main"} it gets "main".
std::string target(const Caller& caller, const WindowName& window) {
    return window.value_or(caller.window);
}

// ---- The application

Answer<std::string> app_name(Caller&) {
    return std::string(product_name);
}
Answer<std::string> version(Caller&) {
    return std::string(app_version);
}
Answer<std::string> identifier(Caller&) {
    return std::string(app_identifier);
}

// ---- Events between pages

struct EmitArgs {
    std::string event;
    JsonValue payload;
};
constexpr auto json_record(EmitArgs*) {
    return json_members("EmitArgs", json_member<&EmitArgs::event>("event", Required),
                        json_member<&EmitArgs::payload>("payload", Always));
}

struct EmitToArgs {
    std::string window, event;
    JsonValue payload;
};
constexpr auto json_record(EmitToArgs*) {
    return json_members("EmitToArgs", json_member<&EmitToArgs::window>("window", Required),
                        json_member<&EmitToArgs::event>("event", Required),
                        json_member<&EmitToArgs::payload>("payload", Always));
}

// The payload travels on as JSON text. The comma runs the call first and then yields the empty
// answer.
Answer<void> emit(Caller& caller, EmitArgs args) {
    return caller.app.events.emit(std::move(args.event), json_text(args.payload)), Answer<void>();
}

Answer<void> emit_to(Caller& caller, EmitToArgs args) {
    // A menu belongs to the window that opens it.
    if (args.event == "context-menu:open") {
        // Has to come before the event is sent: args.window is moved away below, and the menu
        // should have its place when its page hears that it opens.
        caller.find<Platform>()->place_popover(args.window, caller.window, 0, 0);
    }
    caller.app.events.emit_to(std::move(args.window), std::move(args.event), json_text(args.payload));
    return {};
}

// ---- Dialogs

struct OpenFilesArgs {
    std::string title;
    bool many = false;
    std::vector<FileFilter> filters;
    bool keep = false;  // for the page to read or import them one by one
};
constexpr auto json_record(OpenFilesArgs*) {
    return json_members("OpenFilesArgs", json_member<&OpenFilesArgs::title>("title", Always),
                        json_member<&OpenFilesArgs::many>("many", Always),
                        json_member<&OpenFilesArgs::filters>("filters", Always),
                        json_member<&OpenFilesArgs::keep>("keep", Sparse));
}

struct SaveFileArgs {
    std::string title, name;
    std::vector<FileFilter> filters;
};
constexpr auto json_record(SaveFileArgs*) {
    return json_members("SaveFileArgs", json_member<&SaveFileArgs::title>("title", Always),
                        json_member<&SaveFileArgs::name>("name", Always),
                        json_member<&SaveFileArgs::filters>("filters", Always));
}

// Relies on the implicit conversion of a path to its native string, which is std::string on POSIX
// systems. The bytes of the names stay as they are.
std::vector<std::string> texts(const std::vector<std::filesystem::path>& files) {
    return {files.begin(), files.end()};
}

// Waits for the person's choice. If nothing comes back, the page gets an empty list and not a
// refusal.
Answer<std::vector<std::string>> open_files(Caller& caller, OpenFilesArgs args) {
    const auto kind = args.many ? FileQuestion::OpenMany : FileQuestion::Open;
    const auto platform = caller.find<Platform>();
    const auto files = platform->ask_for_files(
        {.title = args.title, .filters = std::move(args.filters), .kind = kind, .window = caller.window});
    // Kept files can be asked for by index afterwards, through offer_file and read_kept_file.
    if (args.keep) platform->keep_files(files);
    return texts(files);
}

// Keeps files that were copied in another program.
Answer<std::vector<std::string>> paste_files(Caller& caller) {
    // There may be no clipboard at all, which counts as one without files.
    const auto clipboard = caller.app.state.find<Clipboard>();
    const auto files = clipboard ? clipboard->files() : std::vector<std::filesystem::path>();
    // An empty clipboard doesn't reach keep_files, so a paste without files leaves alone what was
    // kept before.
    if (!files.empty()) caller.find<Platform>()->keep_files(files);
    return texts(files);
}

// Files that were dropped, pasted or chosen together are imported one by one.
Answer<bool> offer_file(Caller& caller, uint64_t index) {
    return caller.find<Platform>()->offer_kept(index);
}

// For pages that show the file themselves.
Answer<PageBytes> read_kept_file(Caller& caller, uint64_t index) {
    // 32 << 20 is 33,554,432 bytes, or 32 MiB.
    constexpr uint64_t most = 32 << 20;
    const auto platform = caller.find<Platform>();
    // Offering comes first and makes the file the answer to the next question for files, so that
    // the call below gets it as if it had been chosen. In the other order there would be nothing
    // to pick up.
    if (!platform->offer_kept(index)) return fail(Refusal("there is no such file"));
    const auto files = platform->ask_for_files({.title = "", .window = caller.window});
    if (files.empty()) return fail(Refusal("there is no such file"));
    auto bytes = read_file(files.front(), most);
    if (!bytes) return fail(Refusal(bytes.error()));
    // Moves the bytes out of the result, so that up to 32 MiB aren't copied.
    return PageBytes{.head = *std::move(bytes)};
}

// Only asks where to save and writes nothing itself. Without a choice the answer is null, which a
// page can tell from a refusal.
Answer<std::optional<std::string>> save_file(Caller& caller, SaveFileArgs args) {
    const auto files = caller.find<Platform>()->ask_for_files({.title = args.title,
                                                               .filters = std::move(args.filters),
                                                               .name = args.name,
                                                               .kind = FileQuestion::Save,
                                                               .window = caller.window});
    if (files.empty()) return std::nullopt;
    // Notes that a person pointed at this path. Otherwise the page's later save_text to a place
    // outside the data folder would be refused.
    caller.find<ChosenFiles>()->add(files.front());
    return files.front().string();
}

// ---- Windows

Answer<std::vector<std::string>> list_windows(Caller& caller) {
    return caller.find<Platform>()->window_labels();
}

// The action is a template argument, so that each row of the table gets a plain function of its
// own from this one body.
template <WindowAction action>
Answer<void> act(Caller& caller, const WindowName& window) {
    // A name without a window isn't reported here, whereas window_value refuses it.
    return caller.find<Platform>()->act_on_window(target(caller, window), action), Answer<void>();
}

// Shared by the operations that ask for one fact about a window. The type of the answer follows
// from the reader: a list of numbers for size_of, a string for theme_of. The WindowState in
// decltype is never created.
template <auto read>
auto window_value(Caller& caller, const WindowName& window) -> Answer<decltype(read(WindowState()))> {
    const auto state = caller.find<Platform>()->window_state(target(caller, window));
    if (!state) return fail(Refusal("window not found"));
    return read(*state);
}
// Plain auto returns a copy, which is needed because the state is a local variable of
// window_value.
template <auto member>
auto member_of(const WindowState& state) {
    return state.*member;
}
std::string theme_of(const WindowState& state) {
    return state.dark ? "dark" : "light";
}
// Gives a list of width and height, in this order, such as [1280,720]. It isn't the outer size,
// which save_window stores.
std::vector<uint32_t> size_of(const WindowState& state) {
    return {uint32_t(state.width), uint32_t(state.height)};
}

Answer<void> set_window_size(Caller& caller, const WindowName& window, double width, double height) {
    // Clamps before the conversion, because turning a double that doesn't fit into an int is
    // undefined. 1300.4 becomes 1300, 1e9 becomes 8192 and 0 becomes 1.
    const auto pixels = [](double size) { return int(std::clamp(size, 1.0, 8192.0)); };
    caller.find<Platform>()->resize_window(target(caller, window), pixels(width), pixels(height));
    return {};
}

// Only menus can be placed, at a point of the page that opens them.
Answer<void> set_window_position(Caller& caller, const WindowName& window, double x, double y) {
    // Negative places are allowed, to the left of or above the origin. The conversion cuts towards
    // zero, so -3.7 becomes -3.
    const auto pixels = [](double at) { return int(std::clamp(at, -8192.0, 8192.0)); };
    // Names no opener, unlike the call in emit_to, which passes the caller's window.
    caller.find<Platform>()->place_popover(target(caller, window), {}, pixels(x), pixels(y));
    return {};
}

enum class Theme : uint8_t { Light, Dark };
// Must stay in the order of Theme, as the position in this list stands for the enumerator.
constexpr std::string_view theme_names[] = {"light", "dark"};
constexpr JsonForm<Theme> theme_form = choice_form<Theme>(theme_names);
struct ThemeArgs {
    std::optional<Theme> theme;  // unset to follow the desktop's
};
constexpr auto json_record(ThemeArgs*) {
    return json_members("ThemeArgs",
                        json_member<&ThemeArgs::theme>("theme", Sparse, optional_of<theme_form>));
}

Answer<void> set_window_theme(Caller& caller, const ThemeArgs& args) {
    // Maps three cases: dark gives true, light gives false, and an unset theme gives nullopt. No
    // window is named, so this concerns the platform as a whole.
    caller.find<Platform>()->set_dark(args.theme ? std::optional(*args.theme == Theme::Dark) : std::nullopt);
    return {};
}

Answer<void> set_background(Caller& caller, const std::string& color) {
    uint32_t rgb = 0;
    // Leaves out the "#". Even for an empty string both pointers may be formed, as its data ends
    // in a null character, and they aren't used before the length is checked.
    const char *begin = color.data() + 1, *end = color.data() + color.size();
    // from_chars stops at the first character that is no hex digit, so reaching the end proves
    // that all six are digits. "#f0f1f2" gives 0xf0f1f2, while "#12345" is too short and "#12x456"
    // stops at the x. Six digits always fit into 32 bits.
    const bool is_color =
        color.size() == 7 && color[0] == '#' && std::from_chars(begin, end, rgb, 16).ptr == end;
    if (!is_color) return fail(Refusal("a color is #rrggbb"));
    caller.find<Platform>()->set_background(caller.window, rgb);
    return {};
}

// ---- Pictures beneath the page

// Both places are left, top, width and height in the page: first of the whole picture, then of the visible
// part.
Answer<void> place_picture(Caller& caller, uint64_t channel, const std::vector<float>& frame,
                           const std::vector<float>& clip) {
    // Must precede the copies, which write into places of fixed size and would run past their end
    // with longer lists.
    if (frame.size() != 4 || clip.size() != 4) return fail(Refusal("a place has four numbers"));
    Platform::Place place, seen;
    std::ranges::copy(frame, place.begin());
    std::ranges::copy(clip, seen.begin());
    // The page's number goes through caller.channel, just as in remove_picture; both have to do so
    // to mean the same picture.
    caller.find<Platform>()->place_picture(caller.channel({channel}), place, seen);
    return {};
}

Answer<void> remove_picture(Caller& caller, ChannelId channel) {
    return caller.find<Platform>()->remove_picture(caller.channel(channel)), Answer<void>();
}

// Ties the names that pages use to the functions. Strings in the template arguments name the JSON
// members for the parameters after the caller, in their order; a function that takes a whole
// record needs none. Rows without Thread::Main take the default of row: among them, open_files and
// save_file wait for a person, and read_kept_file reads from the disk.
constexpr CommandRow rows[] = {
    row<app_name>("app_name", Thread::Main),
    row<version>("app_version", Thread::Main),
    row<identifier>("app_identifier", Thread::Main),
    row<emit>("emit", Thread::Main),
    row<emit_to>("emit_to", Thread::Main),
    row<open_files>("open_files"),
    row<paste_files>("paste_files"),
    row<offer_file, "index">("offer_file", Thread::Main),
    row<read_kept_file, "index">("read_kept_file"),
    row<save_file>("save_file"),
    row<list_windows>("list_windows", Thread::Main),
    row<act<WindowAction::Show>, "window">("show_window", Thread::Main),
    row<act<WindowAction::Hide>, "window">("hide_window", Thread::Main),
    row<act<WindowAction::Focus>, "window">("focus_window", Thread::Main),
    row<act<WindowAction::ToggleMaximized>, "window">("toggle_maximized", Thread::Main),
    row<window_value<member_of<&WindowState::title>>, "window">("window_title", Thread::Main),
    row<window_value<theme_of>, "window">("window_theme", Thread::Main),
    row<window_value<member_of<&WindowState::scale>>, "window">("window_scale_factor", Thread::Main),
    row<window_value<size_of>, "window">("window_inner_size", Thread::Main),
    row<window_value<member_of<&WindowState::visible>>, "window">("window_is_visible", Thread::Main),
    row<window_value<member_of<&WindowState::focused>>, "window">("window_is_focused", Thread::Main),
    row<window_value<member_of<&WindowState::maximized>>, "window">("window_is_maximized", Thread::Main),
    row<window_value<member_of<&WindowState::fullscreen>>, "window">("window_is_fullscreen", Thread::Main),
    row<set_window_size, "window", "width", "height">("set_window_size", Thread::Main),
    row<set_window_position, "window", "x", "y">("set_window_position", Thread::Main),
    row<set_window_theme>("set_window_theme", Thread::Main),
    row<set_background, "color">("set_background", Thread::Main),
    row<place_picture, "channel", "frame", "clip">("place_picture", Thread::Main),
    row<remove_picture>("remove_picture", Thread::Main),
};

}  // namespace

// The table is built at the first call and then shared; C++ makes that initialization happen once
// even if threads race for it. The lists are static as well, so the table can go on referring to
// them.
const CommandTable& shell_operations() {
    static constexpr std::span<const CommandRow> lists[] = {rows};
    static const CommandTable table(lists);
    return table;
}

void answer_operation(App& app, PageRequest request) {
    // Looked up before the request is moved away at the end.
    const bool exists = shell_operations().find(request.name);
    // A window without access gets the same refusal whether the operation exists or not. For the
    // others, "close_window" is neither offered nor granted and ends here, whereas "tray_new" is
    // granted but not offered and gets the answer below.
    if (!has_shell_access(request.window) || (!exists && !is_granted(request.name))) {
        return request.answer(fail(Refusal(fill("Command {} not allowed by ACL", request.name))));
    }
    if (!exists) return request.answer(fail(Refusal("이 시스템에서는 쓸 수 없는 기능이에요.")));
    shell_operations().handle(app, std::move(request));
}

}  // namespace app
