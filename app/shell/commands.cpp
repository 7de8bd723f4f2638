/*
 * Implements the shell's named commands and lists them in one table, through which the rest of the
 * program reaches them. Each function takes the caller and its arguments, and answers with a value
 * or with a refusal whose text says why. Commands that touch files or open addresses check their
 * argument first, and the work itself is left to the platform, the clipboard, the lifecycle or the
 * file helpers.
 */
#include "shell/commands.h"

#include "base/files.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "files/chosen_files.h"
#include "platform/clipboard.h"
#include "shell/lifecycle.h"
#include "stage_session/session.h"
#include "stage_studio/export_folder.h"
#include "system/tools.h"

namespace fs = std::filesystem;

namespace app {

using namespace stage;

namespace {

// If this can't be found out, writing will fail and give the reason.
bool is_link(const fs::path& path) {
    std::error_code error;
    return fs::is_symlink(path, error);
}

// Only files directly in the current export folder count, not those in folders below it. A link is
// refused because writing would follow it to another place.
bool is_among_exports(const Caller& caller, const fs::path& path) {
    const auto session = caller.find<StageSession>();
    const auto exports = session ? current_export_folder(session->projects()) : ToolResult<ExportFolder>();
    return exports && !exports->path.empty() && is_same_folder(exports->path, path.parent_path()) &&
           !is_link(path);
}

// Scripts in a page may only write to files that a person chose, or to the application's own.
bool may_write(Caller& caller, const fs::path& path) {
    if (caller.find<ChosenFiles>()->has(path) || is_among_exports(caller, path)) return true;
    std::error_code error;
    const auto data = app_data_dir();
    // The folder is resolved and not the file, which may not exist yet. This removes links and
    // ".." before the comparison; a folder that doesn't exist gives an error and so a refusal.
    const fs::path folder = fs::canonical(path.parent_path(), error);
    if (!data || error) return false;
    const fs::path own = fs::canonical(*data, error);
    // Compares whole parts of the paths, not letters: with /data/app as our own folder,
    // /data/app/x passes and /data/app2 doesn't.
    return !error && !is_link(path) && std::ranges::mismatch(own, folder).in1 == own.end();
}

Answer<void> save_text(Caller& caller, const std::string& path, const std::string& contents) {
    if (!may_write(caller, path)) {
        return fail(Refusal(fill("{}: {}", path, std::generic_category().message(EACCES))));
    }
    const auto written = write_file(path, contents);
    if (!written) return fail(Refusal(fill("{}: {}", path, written.error())));
    return {};
}

Answer<void> open_external(Caller& caller, const std::string& url) {
    if (!url.starts_with("https://") && !url.starts_with("http://")) {
        return fail(Refusal("http(s) 주소만 열 수 있어요"));
    }
    if (const auto opened = caller.find<Platform>()->open_external(url); !opened) {
        return fail(Refusal(opened.error()));
    }
    return {};
}

// The web view's paste event doesn't include pictures from other programs.
Answer<PageBytes> clipboard_picture(Caller& caller) {
    const auto clipboard = caller.app.state.find<Clipboard>();
    // Without a clipboard the answer is an empty picture, not an error.
    return PageBytes{.type = "image/png", .head = clipboard ? clipboard->picture() : ""};
}

// Only the main page counts, since others may have less to save.
Answer<void> app_quit_ready(Caller& caller) {
    // Other windows get a normal answer, but nothing happens. Even for the main one, finish_exit()
    // does nothing unless quitting was requested.
    if (caller.window == "main") finish_exit(caller.app);
    return {};
}

// Looks beside the program and where its package installs them.
std::optional<fs::path> find_resource(const fs::path& name) {
    std::error_code error;
    // Starts from the running program's own path, so the working directory doesn't matter. For
    // /usr/bin/x this looks in /usr/bin/resources, then in /usr/share/stage.
    const fs::path program = fs::read_symlink("/proc/self/exe", error).parent_path();
    for (const fs::path& folder : {program / "resources", program / "../share/stage"}) {
        if (fs::is_regular_file(folder / name, error)) return folder / name;
    }
    return {};
}

Answer<std::string> template_soundtrack_path(Caller&, const std::string& template_id) {
    if (template_id != "figma-concept") return fail(Refusal("이 템플릿에는 원본 음원이 없어요"));
    const auto file = find_resource("templates/figma-concept.m4a");
    if (!file) return fail(Refusal("템플릿 원본 음원 파일을 찾지 못했어요. 앱을 다시 빌드해 주세요"));
    std::error_code error;
    // Removes the ".." that the second folder of find_resource() leaves in the path.
    const fs::path path = fs::canonical(*file, error);
    if (error) return fail(Refusal(fill("템플릿 음원 경로를 읽지 못했어요: {}", error.message())));
    return to_utf8(path.string());
}

// The strings in angle brackets name the parameters after the caller, in their order, so a changed
// signature must be repeated here.
constexpr CommandRow rows[] = {
    row<save_text, "path", "contents">("save_text", Thread::Main),
    row<open_external, "url">("open_external", Thread::Main),
    row<clipboard_picture>("clipboard_picture"),
    row<app_quit_ready>("app_quit_ready", Thread::Main),
    row<template_soundtrack_path, "templateId">("template_soundtrack_path", Thread::Main),
};

}  // namespace

const std::span<const CommandRow> shell_commands = rows;

}  // namespace app
