// Runs the program from the start of the process to its end.
#include <malloc.h>

#include <algorithm>
#include <cstdio>

#include "base/files.h"
#include "base/message.h"
#include "files/chosen_files.h"
#include "platform/assets.h"
#include "platform/render_windows.h"
#include "shell/app.h"
#include "shell/examples.h"
#include "shell/instance.h"
#include "shell/lifecycle.h"
#include "shell/policy.h"
#include "shell/saved_window.h"
#include "stage_bridge/bridge.h"
#include "system/tools.h"

namespace fs = std::filesystem;

namespace app {

using namespace stage;

namespace {

// For arguments. This is enough for a film with 300 MB of media, exported by the editor as a single HTML
// file.
constexpr uint64_t max_json = 512 << 20;

// Prepares everything that pages and agents need from their first request on.
Result<void, std::string> app_setup(App& app) {
    for (const FolderLife* folder : folder_lives) {
        if (folder->start) TRY(folder->start(app));
    }
    return {};
}

WebReply load_stage_frame(App& app, std::string_view path) {
    WebReply reply = {.headers = {{"Access-Control-Allow-Origin", "*"}, {"Cache-Control", "no-store"}}};
    path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
    auto frame = path == "frame" ? app.state.find<StageBridge>()->take_frame() : std::nullopt;
    if (!frame) reply.status = 204;
    reply.body = std::move(frame).value_or(PageBytes());
    return reply;
}

// Pages may load files from the folder "videos" in the application's data, even through links.
WebReply load_local_file(const std::string& path) {
    std::error_code error;
    const fs::path folder = fs::canonical(app_data_dir().value_or("") / "videos", error);
    const fs::path file = error ? fs::path() : fs::canonical(percent_decoded(path), error);
    const bool is_inside = !error && std::ranges::mismatch(folder, file).in1 == folder.end();
    if (!is_inside || !fs::is_regular_file(file, error))
        return {.status = 403, .body = {.type = "text/plain"}};
    auto bytes = read_file(file);
    if (!bytes) return {.status = 404, .body = {.type = "text/plain", .head = bytes.error()}};
    return {.headers = {{"Access-Control-Allow-Origin", std::string(page_origin)}},
            .body = {.type = std::string(asset_type(file.string())), .head = std::move(*bytes)}};
}

uint64_t max_body(const std::string& command) {
    const CommandRow* row = app_commands().find(command);
    return row && row->max_upload ? row->max_upload : max_json;
}

void open_windows(App& app, const std::string& page) {
    const auto platform = app.state.find<Platform>();
    WindowSettings main = {.label = "main",
                           .title = std::string(product_name),
                           .page = page,
                           .min_width = 960,  // half of the most common screen
                           .min_height = 640,
                           .menu_bar = true,
                           .runs_hidden = true};
    restore_window(*platform, main);
    platform->open_window(main);
    platform->open_window({.label = "context-menu",
                           .title = "menu",
                           .page = "/window/menu",
                           .width = 320,
                           .height = 420,
                           .visible = false,
                           .popover = true});
}

PageHost make_host(App& app, const AppSetup& setup) {
    return {
        .start =
            [&] {
                if (setup.has_windows) open_windows(app, setup.page);
                if (setup.started) setup.started(app);
            },
        .load = setup.load,
        .stage = [&](const std::string& path) { return load_stage_frame(app, path); },
        .asset = load_local_file,
        .max_body = max_body,
        .command = [&](PageRequest request) { app_commands().handle(app, std::move(request)); },
        .operation = [&](PageRequest request) { answer_operation(app, std::move(request)); },
        .closing = [&](const std::string& window) { return may_close(app, window); },
        .closed = [&](const std::string& window) { tell_of_closed(app, window); },
        .quit = [&] { quit(app); },
        .page_ended =
            [&](const std::string& window) {
                for (const FolderLife* folder : folder_lives) {
                    if (folder->page_ended) folder->page_ended(app, window);
                }
            },
    };
}

int report(std::string_view message) {
    std::fputs(fill("{}\n", message).c_str(), stderr);
    return 101;
}

}  // namespace

WebReply load_page_file(const std::string& path) {
    const auto asset = get_frontend_asset(path);
    if (!asset) return {.status = 500, .body = {.type = "text/plain", .head = "not found: " + path}};
    WebReply reply = {.headers = {{"X-Content-Type-Options", "nosniff"}},
                      .body = {.type = std::string(asset_type(asset->key)), .head = *asset->bytes}};
    if (asset->is_page()) {
        reply.headers.emplace_back("Content-Security-Policy", content_policy(asset_csp_hashes(*asset)));
    }
    return reply;
}

int app_run(AppSetup setup) {
    if (is_render_process()) return run_render_pages(setup.load);
    // Returns large blocks to the system immediately. Otherwise the limit rises with their size, and the
    // memory kept between smaller blocks adds up over a long day.
    mallopt(M_MMAP_THRESHOLD, 4 << 20);
    // Never destroyed, since threads may still use it while the process ends.
    App& app = *new App;
    const auto data = app_data_dir();
    if (!data) return report(fill("Failed to setup app: {}", data.error()));
    std::error_code error;
    (void)make_app_data_dir();
    const auto again = [&app](const std::string& permission) { reopen(app, permission); };
    if (!become_only_instance(*data, permission_to_focus(), again)) {
        return report("The program runs already; its window comes to the front."), 0;
    }
    fs::current_path(*data, error);  // so that an empty entry in PATH doesn't find foreign programs
    copy_examples(examples_folder(), *data / "stage-projects");

    app.state.manage(std::make_shared<Lifecycle>());
    if (!setup.has_windows) app.state.find<Lifecycle>()->patience = {};  // there are no pages to wait for
    app.state.manage(std::make_shared<ChosenFiles>());
    manage_stage_tools(app);
    if (setup.prepare) setup.prepare(app);
    if (const auto done = app_setup(app); !done) {
        return report(fill("Failed to setup app: {}", done.error()));
    }
    const auto platform = setup.make_platform();
    if (!platform) return report("error while running the application: there is no display");
    app.state.manage(platform);
    const auto on_main = [&app, platform = platform.get()](PageRequest request) {
        platform->on_main([&app, request = std::move(request)]() mutable {
            app_commands().handle(app, std::move(request));
        });
    };
    app.state.manage(std::make_shared<RenderWindows>(on_main));
    const int code = platform->run(app, make_host(app, setup));
    if (setup.has_windows) save_window(*platform);
    return code;
}

}  // namespace app
