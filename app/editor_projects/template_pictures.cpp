// The pictures that templates show until the user chooses others. They are built into the pages, but projects
// need files.
#include "base/files.h"
#include "base/message.h"
#include "editor_projects/commands.h"
#include "media/server.h"
#include "platform/assets.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Copies the picture to a folder that all projects share, and returns its path.
Answer<std::string> template_picture(Caller&, const std::string& name) {
    const auto picture = is_store_id(name) ? asset_get(fill("/studio-templates/{}.jpg", name)) : std::nullopt;
    if (!picture) return fail("없는 그림이에요");
    const fs::path folder = TRY(make_app_data_dir()) / "templates";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(error.message());
    const fs::path kept = folder / (name + ".jpg");
    if (fs::file_size(kept, error) != picture->bytes->size() || error) {
        TRY(write_file(kept, *picture->bytes));
    }
    return kept.string();
}

constexpr CommandRow rows[] = {row<template_picture, "name">("template_picture")};

}  // namespace

const std::span<const CommandRow> template_commands = rows;

}  // namespace app
