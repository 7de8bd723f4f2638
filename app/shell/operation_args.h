// Arguments of the shell's own operations. Without `window` the caller's own is meant.
#pragma once

#include "platform/platform.h"

namespace app {

// Arguments of operations that need no more than a window. Each record in this header has the same
// three parts: a struct, an array that ties JSON keys to its fields, and an overload of
// json_record that leads from the type to both.
struct WindowArgs {
    std::optional<std::string> window;
};
// The keys are written out beside the member pointers, so renaming a field leaves the JSON that
// pages send as it is. The array is a variable of its own because the record below is built from
// it.
inline constexpr stage::JsonMember window_args_members[] = {
    stage::json_member<&WindowArgs::window>("window", stage::Sparse)};
inline constexpr stage::JsonRecord window_args = {"WindowArgs", window_args_members};
// The pointer is never read: its type alone picks the overload, and argument-dependent lookup
// finds it in this namespace. Returning a reference is sound because the record is an inline
// variable that lives as long as the program.
constexpr const stage::JsonRecord& json_record(WindowArgs*) {
    return window_args;
}

struct PositionArgs {
    std::optional<std::string> window;
    // Both are doubles, so a page may send fractions; rounding and limits are up to the operation.
    double x = 0, y = 0;
};
inline constexpr stage::JsonMember position_args_members[] = {
    stage::json_member<&PositionArgs::window>("window", stage::Sparse),
    stage::json_member<&PositionArgs::x>("x", stage::Required),
    stage::json_member<&PositionArgs::y>("y", stage::Required)};
inline constexpr stage::JsonRecord position_args = {"PositionArgs", position_args_members};
constexpr const stage::JsonRecord& json_record(PositionArgs*) {
    return position_args;
}

// Has the shape of PositionArgs, but with keys of its own, so that a size can't be taken for a
// position.
struct SizeArgs {
    std::optional<std::string> window;
    double width = 0, height = 0;
};
inline constexpr stage::JsonMember size_args_members[] = {
    stage::json_member<&SizeArgs::window>("window", stage::Sparse),
    stage::json_member<&SizeArgs::width>("width", stage::Required),
    stage::json_member<&SizeArgs::height>("height", stage::Required)};
inline constexpr stage::JsonRecord size_args = {"SizeArgs", size_args_members};
constexpr const stage::JsonRecord& json_record(SizeArgs*) {
    return size_args;
}

enum class Theme : uint8_t { Light, Dark };
// The order must follow the enumerators, since choice_form gets nothing but these names: Light is
// 0 and "light", Dark is 1 and "dark".
inline constexpr std::string_view theme_names[] = {"light", "dark"};
inline constexpr stage::JsonForm<Theme> theme_form = stage::choice_form<Theme>(theme_names);
struct ThemeArgs {
    std::optional<Theme> theme;  // none: the desktop's
};
// The form is passed explicitly: theme_form knows the two names, and optional_of adds the case
// that no theme is set.
inline constexpr stage::JsonMember theme_args_members[] = {
    stage::json_member<&ThemeArgs::theme>("theme", stage::Sparse, stage::optional_of<theme_form>)};
inline constexpr stage::JsonRecord theme_args = {"ThemeArgs", theme_args_members};
constexpr const stage::JsonRecord& json_record(ThemeArgs*) {
    return theme_args;
}

struct ColorArgs {
    std::string color;  // "#rrggbb"
};
// The record asks for a string and no more; whether it has the form "#rrggbb" is for the operation
// to find out.
inline constexpr stage::JsonMember color_args_members[] = {
    stage::json_member<&ColorArgs::color>("color", stage::Required)};
inline constexpr stage::JsonRecord color_args = {"ColorArgs", color_args_members};
constexpr const stage::JsonRecord& json_record(ColorArgs*) {
    return color_args;
}

struct EmitArgs {
    std::string event;
    // Can be whatever JSON the sender likes; the shell passes it on without looking into it.
    stage::JsonValue payload;
};
inline constexpr stage::JsonMember emit_args_members[] = {
    stage::json_member<&EmitArgs::event>("event", stage::Required),
    stage::json_member<&EmitArgs::payload>("payload", stage::Always)};
inline constexpr stage::JsonRecord emit_args = {"EmitArgs", emit_args_members};
constexpr const stage::JsonRecord& json_record(EmitArgs*) {
    return emit_args;
}

struct EmitToArgs {
    // The window is a plain string and Required here, so there is no falling back to the caller's
    // own as with WindowArgs.
    std::string window, event;
    stage::JsonValue payload;
};
inline constexpr stage::JsonMember emit_to_args_members[] = {
    stage::json_member<&EmitToArgs::window>("window", stage::Required),
    stage::json_member<&EmitToArgs::event>("event", stage::Required),
    stage::json_member<&EmitToArgs::payload>("payload", stage::Always)};
inline constexpr stage::JsonRecord emit_to_args = {"EmitToArgs", emit_to_args_members};
constexpr const stage::JsonRecord& json_record(EmitToArgs*) {
    return emit_to_args;
}

// FileFilter is described through a form instead of an overload of json_record. The lists of
// filters below take that form as a template argument, which is why it has to be constexpr.
inline constexpr stage::JsonMember filter_members[] = {
    stage::json_member<&FileFilter::name>("name", stage::Required),
    stage::json_member<&FileFilter::extensions>("extensions", stage::Always)};
inline constexpr stage::JsonRecord filter_record = {"FileFilter", filter_members};
inline constexpr stage::JsonForm<FileFilter> filter_form = stage::record_form<FileFilter>(filter_record);

struct OpenFilesArgs {
    std::string title;
    // Chooses between a dialog for one file and one for several; the answer is a list in both
    // cases.
    bool many = false;
    std::vector<FileFilter> filters;
    bool keep = false;  // as if they had been dropped
};
inline constexpr stage::JsonMember open_files_args_members[] = {
    stage::json_member<&OpenFilesArgs::title>("title", stage::Always),
    stage::json_member<&OpenFilesArgs::many>("many", stage::Always),
    stage::json_member<&OpenFilesArgs::filters>("filters", stage::Always, stage::list_of<filter_form>),
    stage::json_member<&OpenFilesArgs::keep>("keep", stage::Sparse)};
inline constexpr stage::JsonRecord open_files_args = {"OpenFilesArgs", open_files_args_members};
constexpr const stage::JsonRecord& json_record(OpenFilesArgs*) {
    return open_files_args;
}

struct KeptFileArgs {
    // Tells which of the kept files is meant.
    uint64_t index = 0;
};
inline constexpr stage::JsonMember kept_file_args_members[] = {
    stage::json_member<&KeptFileArgs::index>("index", stage::Required)};
inline constexpr stage::JsonRecord kept_file_args = {"KeptFileArgs", kept_file_args_members};
constexpr const stage::JsonRecord& json_record(KeptFileArgs*) {
    return kept_file_args;
}

// None of the three is Required, unlike the fields of a position or a size.
struct SaveFileArgs {
    std::string title, name;
    std::vector<FileFilter> filters;
};
inline constexpr stage::JsonMember save_file_args_members[] = {
    stage::json_member<&SaveFileArgs::title>("title", stage::Always),
    stage::json_member<&SaveFileArgs::name>("name", stage::Always),
    stage::json_member<&SaveFileArgs::filters>("filters", stage::Always, stage::list_of<filter_form>)};
inline constexpr stage::JsonRecord save_file_args = {"SaveFileArgs", save_file_args_members};
constexpr const stage::JsonRecord& json_record(SaveFileArgs*) {
    return save_file_args;
}

// Both are left, top, width and height in the page: of the whole picture, and of what may be seen of it.
struct PlacePictureArgs {
    uint64_t channel = 0;
    // Vectors don't fix the length, so the operation has to check for four numbers. For example, a
    // frame of 10, 20, 640, 360 with a clip of 10, 20, 640, 100 shows the upper 100 of a picture
    // 360 high.
    std::vector<float> frame, clip;
};
inline constexpr stage::JsonMember place_picture_args_members[] = {
    stage::json_member<&PlacePictureArgs::channel>("channel", stage::Required),
    stage::json_member<&PlacePictureArgs::frame>("frame", stage::Required),
    stage::json_member<&PlacePictureArgs::clip>("clip", stage::Required)};
inline constexpr stage::JsonRecord place_picture_args = {"PlacePictureArgs", place_picture_args_members};
constexpr const stage::JsonRecord& json_record(PlacePictureArgs*) {
    return place_picture_args;
}

}  // namespace app
