// The process of a page that is never shown. render_protocol.h describes how the program talks to it.
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>

#include "base/json/member.h"
#include "base/message.h"
#include "base/process/process.h"
#include "platform/gtk/platform.h"
#include "platform/render_protocol.h"
#include "platform/render_windows.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

constexpr auto max_wait_for_mark = 5s;

// ---- The display

// The display ends with its last client. A small one is enough for pages of any size.
Result<ChildProcess, std::string> start_display() {
    ChildCommand command = {.program = "Xvfb", .output = true};
    command.add({"-displayfd", "1", "-screen", "0", "320x200x24", "-nolisten", "tcp", "-terminate"});
    auto display = start_child(command);
    if (!display) return fail(fill("Xvfb: {}", display.error().message()));
    std::string number;
    if (display->read_line(number, 10s).value_or(ChildLine::End) != ChildLine::Read) {
        return fail(std::string("Xvfb doesn't start"));
    }
    setenv("DISPLAY", (":" + number).c_str(), true);
    setenv("GDK_BACKEND", "x11", true);
    // Makes a pixel of the page one pixel of the picture, whatever the desktop's screen is like.
    for (const char* name : {"WAYLAND_DISPLAY", "GDK_SCALE", "GDK_DPI_SCALE"}) unsetenv(name);
    return std::move(*display);
}

// ---- Pictures

// Holds a page of any size and keeps what it would show. Its window is small and stays empty, which saves
// half of the drawing.
struct Darkroom {
    GtkWidget parent_instance;
    GtkWidget* page;
    int width, height;       // of the page
    GskRenderNode* picture;  // null until the page was painted
    std::function<void()>* changed;
};
using DarkroomClass = GtkWidgetClass;
G_DEFINE_TYPE(Darkroom, darkroom, GTK_TYPE_WIDGET)
void darkroom_init(Darkroom*) {}

void snapshot_darkroom(GtkWidget* widget, GtkSnapshot*) {
    auto* self = reinterpret_cast<Darkroom*>(widget);
    GtkSnapshot* apart = gtk_snapshot_new();
    gtk_widget_snapshot_child(widget, self->page, apart);
    g_clear_pointer(&self->picture, gsk_render_node_unref);
    self->picture = gtk_snapshot_free_to_node(apart);
    (*self->changed)();
}

void measure_darkroom(GtkWidget*, GtkOrientation, int, int* least, int* natural, int*, int*) {
    *least = *natural = 1;
}

void allocate_darkroom(GtkWidget* widget, int, int, int) {
    const auto* self = reinterpret_cast<Darkroom*>(widget);
    int least = 0;  // GTK requires a place for it
    gtk_widget_measure(self->page, GTK_ORIENTATION_HORIZONTAL, -1, &least, nullptr, nullptr, nullptr);
    gtk_widget_allocate(self->page, self->width, self->height, -1, nullptr);
}

void dispose_darkroom(GObject* object) {
    auto* self = reinterpret_cast<Darkroom*>(object);
    g_clear_pointer(&self->page, gtk_widget_unparent);
    g_clear_pointer(&self->picture, gsk_render_node_unref);
    delete std::exchange(self->changed, nullptr);
    G_OBJECT_CLASS(darkroom_parent_class)->dispose(object);
}

void darkroom_class_init(DarkroomClass* type) {
    type->snapshot = snapshot_darkroom;
    type->measure = measure_darkroom;
    type->size_allocate = allocate_darkroom;
    G_OBJECT_CLASS(type)->dispose = dispose_darkroom;
}

// The page also contains the strip with the mark.
void resize_page(Darkroom* room, uint32_t width, uint32_t height) {
    room->width = int(std::max(width, mark_width));
    room->height = int(height + mark_height);
    gtk_widget_queue_allocate(GTK_WIDGET(room));
}

// Replaces the page in its window, and holds it.
Darkroom* move_to_darkroom(const PageWindow& window, std::function<void()> changed) {
    auto* room = static_cast<Darkroom*>(g_object_new(darkroom_get_type(), nullptr));
    GtkWidget* page = GTK_WIDGET(window.view);
    room->changed = new std::function(std::move(changed));
    room->page = page;
    g_object_ref(page);
    gtk_overlay_remove_overlay(GTK_OVERLAY(window.overlay), page);
    gtk_widget_set_parent(page, GTK_WIDGET(room));
    g_object_unref(page);
    gtk_overlay_add_overlay(GTK_OVERLAY(window.overlay), GTK_WIDGET(room));
    gtk_widget_set_visible(widget_of(window.pictures), false);
    return room;
}

// A requested capture that isn't finished.
struct Wanted {
    uint64_t id = 0;
    uint32_t width = 0, height = 0;
    uint16_t mark = 0;
    int file = -1;
};

void draw(GskRenderNode* node, uint8_t* pixels, uint32_t width, uint32_t height, uint32_t top) {
    cairo_surface_t* surface = cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_ARGB32, int(width),
                                                                   int(height), int(width) * 4);
    cairo_t* context = cairo_create(surface);
    cairo_set_operator(context, CAIRO_OPERATOR_CLEAR);
    cairo_paint(context);
    cairo_set_operator(context, CAIRO_OPERATOR_OVER);
    cairo_translate(context, 0, -double(top));
    gsk_render_node_draw(node, context);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}

// Returns nothing if a cell is neither white nor black, as the page is then still being drawn, or isn't ours.
std::optional<uint16_t> read_frame_marker(GskRenderNode* node, uint32_t height) {
    uint8_t row[mark_width * 4];
    draw(node, row, mark_width, 1, height + mark_height / 2);
    uint16_t mark = 0;
    for (uint32_t cell = 0; cell < 16; ++cell) {
        const uint8_t green = row[(cell * mark_cell + mark_cell / 2) * 4 + 1];
        if (green > 55 && green < 200) return {};
        mark |= uint16_t((green >= 200) << cell);
    }
    return mark;
}

// Keeps the program's memory mapped for the next pictures, since mapping it takes longer than drawing one.
class SharedMemory {
  public:
    uint8_t* find(int file, size_t size) {
        struct stat info;
        if (fstat(file, &info) != 0 || size_t(info.st_size) != size) return nullptr;
        const auto known = std::ranges::find(mapped_, info.st_ino, &Mapping::file);
        if (known != mapped_.end()) return known->pixels;
        void* pixels = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, file, 0);
        if (pixels == MAP_FAILED) return nullptr;
        if (mapped_.size() == max_mapped) drop_first();
        return mapped_.push_back({info.st_ino, static_cast<uint8_t*>(pixels), size}), mapped_.back().pixels;
    }

  private:
    struct Mapping {
        ino_t file;
        uint8_t* pixels;
        size_t size;
    };
    static constexpr size_t max_mapped = 16;  // a few per window
    void drop_first() {
        munmap(mapped_.front().pixels, mapped_.front().size);
        mapped_.pop_front();
    }
    std::deque<Mapping> mapped_;
};

struct RenderPage {
    GtkPlatform platform;
    SharedMemory memory = {};
    std::string label = {};
    Darkroom* room = nullptr;  // null until the window is open
    std::optional<Wanted> wanted = {};
    std::map<uint64_t, std::function<void(Answer<PagePayload>)>> calls = {};
    uint64_t last_call = 0;
    pid_t program = 0;
    FILE* output = nullptr;

    void tell(const JsonValue::Object& message) {
        std::fputs((json_text(JsonValue(message)) + "\n").c_str(), output);
        std::fflush(output);
    }

    // ---- Messages from the program, on the main thread

    void obey(const JsonValue& message, std::string body) {
        const auto text = [&](std::string_view name) { return std::string(text_at(message, {name})); };
        const auto number = [&](std::string_view name) { return uint64_t(whole_at(message, {name})); };
        const std::string what = text("do");
        const auto width = uint32_t(number("width")), height = uint32_t(number("height"));
        if (what == "open") {
            const JsonValue* flat = message.find("flat");
            return open(text("window"), text("page"), width, height,
                        flat && flat->get<bool>() && *flat->get<bool>());
        }
        if (what == "size" && room) return resize_page(room, width, height);
        if (what == "quit") return platform.exit(0);
        if (what == "capture") {
            const std::string path = fill("/proc/{}/fd/{}", program, number("file"));
            return capture({.id = number("id"),
                            .width = width,
                            .height = height,
                            .mark = uint16_t(number("mark")),
                            .file = ::open(path.c_str(), O_RDWR | O_CLOEXEC)});
        }
        auto call = calls.extract(number("id"));
        if (!call) return;
        if (number("status") != 200) return call.mapped()(fail(Refusal::object(std::move(body))));
        const std::string type = text("type");
        if (type == "application/json") return call.mapped()(PagePayload(std::move(body)));
        call.mapped()(PagePayload(PageBytes{.type = type, .head = std::move(body)}));
    }

    void open(const std::string& name, const std::string& page, uint32_t width, uint32_t height, bool flat) {
        label = name;
        platform.open_window({.label = label,
                              .title = label,
                              .page = page,
                              .width = 16,
                              .height = 16,
                              .runs_hidden = true,
                              .unseen = true,
                              .flat = flat});
        room =
            move_to_darkroom(*platform.find(label), [this] { platform.on_main([this] { look_again(); }); });
        resize_page(room, width, height);
    }

    // ---- Captures

    void capture(const Wanted& want) {
        if (wanted) give_up({});
        wanted = want;
        if (want.file < 0 || !room) return give_up("화면을 캡처하지 못했어요");
        look_again();
        g_timeout_add_full(
            G_PRIORITY_DEFAULT, guint(std::chrono::milliseconds(max_wait_for_mark).count()),
            [](gpointer id) -> gboolean {
                const auto& wanted = shared->wanted;
                if (wanted && wanted->id == *static_cast<uint64_t*>(id)) shared->give_up({});
                return G_SOURCE_REMOVE;
            },
            new uint64_t(want.id), [](gpointer id) { delete static_cast<uint64_t*>(id); });
    }

    // Checks each time the page was painted, since it may still show an earlier picture.
    void look_again() {
        if (!wanted || !room) return;
        const bool fits = room->width == int(std::max(wanted->width, mark_width)) &&
                          room->height == int(wanted->height + mark_height);
        if (!room->picture || !fits) return;
        if (read_frame_marker(room->picture, wanted->height) == wanted->mark) take();
    }

    void take() {
        const Wanted want = *std::exchange(wanted, std::nullopt);
        uint8_t* pixels = memory.find(want.file, size_t(want.width) * want.height * 4);
        ::close(want.file);
        if (!pixels) return tell({{"is", "captured"}, {"id", want.id}, {"error", "메모리가 모자라요"}});
        draw(room->picture, pixels, want.width, want.height, 0);
        tell({{"is", "captured"}, {"id", want.id}, {"done", true}});
    }

    void give_up(std::string_view error) {
        const Wanted want = *std::exchange(wanted, std::nullopt);
        if (want.file >= 0) ::close(want.file);
        JsonValue::Object answer = {{"is", "captured"}, {"id", want.id}};
        if (!error.empty()) answer["error"] = error;
        tell(answer);
    }

    // ---- Requests from the page to the program

    void pass_on(PageRequest request) {
        calls[++last_call] = std::move(request.answer);
        tell({{"is", "call"},
              {"id", last_call},
              {"window", request.window},
              {"name", request.name},
              {"args", request.upload.bytes}});
    }

    // Runs on a thread of its own. If the program is gone, this process ends too.
    void listen() {
        char* line = nullptr;
        size_t room = 0;
        for (ssize_t length; (length = getline(&line, &room, stdin)) > 0;) {
            const auto message = parse_json({line, size_t(length)});
            if (!message) continue;
            std::string body(size_t(whole_at(*message, {"size"})), '\0');
            if (std::fread(body.data(), 1, body.size(), stdin) != body.size()) break;
            platform.on_main([this, message = *message, body = std::move(body)]() mutable {
                obey(message, std::move(body));
            });
        }
        platform.exit(0);
    }

    static RenderPage* shared;
};
RenderPage* RenderPage::shared = nullptr;

}  // namespace

bool is_render_process() {
    return std::getenv(render_process_variable) != nullptr;
}

int run_render_pages(std::function<WebReply(const std::string&)> load) {
    // Lower priority than the editor, and than the encoder, for which all windows wait.
    std::ignore = nice(5);
    // Keeps whatever libraries print out of the messages.
    FILE* output = fdopen(fcntl(1, F_DUPFD_CLOEXEC, 3), "w");
    dup2(2, 1);
    auto display = start_display();
    if (!display) return std::fputs((display.error() + "\n").c_str(), stderr), 1;
    // Without a graphics card, the processor paints tiles faster than GL does, with the same pixels.
    setenv("WEBKIT_SKIA_ENABLE_CPU_RENDERING", "1", false);
    gtk_disable_setlocale();
    if (!gtk_init_check()) return 1;
    RenderPage& page = *(RenderPage::shared = new RenderPage{});
    page.program = pid_t(std::atoi(std::getenv(render_process_variable)));
    page.output = output;
    const auto nothing = [](const std::string&) { return WebReply{.status = 403}; };
    PageHost host = {.start = [&] { std::thread([&page] { page.listen(); }).detach(); },
                     .load = std::move(load),
                     .stage = nothing,
                     .asset = nothing,
                     .max_body = [](const std::string&) { return uint64_t(1) << 20; },
                     .command = [&](PageRequest request) { page.pass_on(std::move(request)); },
                     .operation = [](PageRequest request) { request.answer(fail(Refusal("not offered"))); },
                     .closing = [](const std::string&) { return true; },
                     .closed = [](const std::string&) {},
                     .quit = [&] { page.platform.exit(0); },
                     .page_ended =
                         [&](const std::string&) {
                             page.tell({{"is", "ended"}});
                         }};
    page.platform.run(*new App, std::move(host));
    // The display then ends by itself and removes its files.
    page.room = nullptr;
    page.platform.close_window(page.label);
    gdk_display_close(gdk_display_get_default());
    display->wait_group(2s);
    return 0;
}

}  // namespace app
