#include "shell/commands.h"

#include "base/files.h"
#include "base/message.h"
#include "base/unicode.h"
#include "files/chosen_files.h"
#include "shell/lifecycle.h"
#include "system/tools.h"

namespace fs = std::filesystem;

namespace app {

using namespace stage;

struct SaveTextArgs {
    std::string path, contents;
};
constexpr JsonMember save_text_args_members[] = {json_member<&SaveTextArgs::path>("path", Required),
                                                 json_member<&SaveTextArgs::contents>("contents", Required)};
constexpr JsonRecord save_text_args = {"SaveTextArgs", save_text_args_members};
constexpr const JsonRecord& json_record(SaveTextArgs*) {
    return save_text_args;
}

struct AddressArgs {
    std::string url;
};
constexpr JsonMember address_args_members[] = {json_member<&AddressArgs::url>("url", Required)};
constexpr JsonRecord address_args = {"AddressArgs", address_args_members};
constexpr const JsonRecord& json_record(AddressArgs*) {
    return address_args;
}

struct TemplateArgs {
    std::string template_id;
};
constexpr JsonMember template_args_members[] = {
    json_member<&TemplateArgs::template_id>("templateId", Required)};
constexpr JsonRecord template_args = {"TemplateArgs", template_args_members};
constexpr const JsonRecord& json_record(TemplateArgs*) {
    return template_args;
}

namespace {

// Scripts in a page may write only where a person pointed, or among the application's own files.
bool may_write(Caller& caller, const fs::path& path) {
    if (caller.find<ChosenFiles>()->has(path)) return true;
    std::error_code error;
    const auto data = app_data_dir();
    const fs::path folder = fs::canonical(path.parent_path(), error);
    if (!data || error) return false;
    const fs::path own = fs::canonical(*data, error);
    return !error && !fs::is_symlink(path) && std::ranges::mismatch(own, folder).in1 == own.end();
}

Answer<void> save_text(Caller& caller, const SaveTextArgs& args) {
    if (!may_write(caller, args.path)) {
        return fail(Refusal(fill("{}: {}", args.path, std::generic_category().message(EACCES))));
    }
    const auto written = write_file(args.path, args.contents);
    if (!written) return fail(Refusal(fill("{}: {}", args.path, written.error())));
    return {};
}

Answer<void> open_external(Caller& caller, const AddressArgs& args) {
    if (!args.url.starts_with("https://") && !args.url.starts_with("http://")) {
        return fail(Refusal("http(s) 주소만 열 수 있어요"));
    }
    if (const auto opened = caller.find<Platform>()->open_external(args.url); !opened) {
        return fail(Refusal(opened.error()));
    }
    return {};
}

// Any other page may have less to save.
Answer<void> app_quit_ready(Caller& caller) {
    if (caller.window == "main") finish_exit(caller.app);
    return {};
}

// The resources lie beside the program, or where its package puts them.
std::optional<fs::path> find_resource(const fs::path& name) {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error).parent_path();
    for (const fs::path& folder : {program / "resources", program / "../share/stage"}) {
        if (fs::is_regular_file(folder / name, error)) return folder / name;
    }
    return {};
}

Answer<std::string> template_soundtrack_path(Caller&, const TemplateArgs& args) {
    if (args.template_id != "figma-concept") return fail(Refusal("이 템플릿에는 원본 음원이 없어요"));
    const auto file = find_resource("templates/figma-concept.m4a");
    if (!file) return fail(Refusal("템플릿 원본 음원 파일을 찾지 못했어요. 앱을 다시 빌드해 주세요"));
    std::error_code error;
    const fs::path path = fs::canonical(*file, error);
    if (error) return fail(Refusal(fill("템플릿 음원 경로를 읽지 못했어요: {}", error.message())));
    return to_utf8(path.string());
}

constexpr CommandRow rows[] = {
    row<save_text>("save_text", Thread::Main),
    row<open_external>("open_external", Thread::Main),
    row<app_quit_ready>("app_quit_ready", Thread::Main),
    row<template_soundtrack_path>("template_soundtrack_path", Thread::Main),
};

}  // namespace

const std::span<const CommandRow> shell_commands = rows;

}  // namespace app
