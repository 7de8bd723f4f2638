#include "stage_mcp/step_names.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "system/embedded.h"

// Names of properties, as the editor shows them.
EMBEDDED_FILE(property_names, "labels.json")

namespace app {

using namespace stage;

namespace {

constexpr std::pair<std::string_view, std::string_view> names[] = {
    {"annotate", "표시 바꾸기"},
    {"set_project", "영상 설정 바꾸기"},
    {"set_optics", "광학 바꾸기"},
    {"add_font", "글꼴 더하기"},
    {"remove_font", "글꼴 지우기"},
    {"add_media", "자료 더하기"},
    {"set_media_path", "자료 파일 바꾸기"},
    {"remove_media", "자료 지우기"},
    {"add_scene", "장면 더하기"},
    {"duplicate_scene", "장면 복제"},
    {"move_scene", "장면 옮기기"},
    {"resize_scene", "장면 길이 바꾸기"},
    {"remove_scene", "장면 지우기"},
    {"rename_scene", "장면 이름 바꾸기"},
    {"set_scene_artboard", "장면의 그림판 바꾸기"},
    {"add_artboard", "그림판 만들기"},
    {"set_artboard", "그림판 바꾸기"},
    {"remove_artboard", "그림판 지우기"},
    {"add_layer", "레이어 더하기"},
    {"duplicate_layer", "레이어 복제"},
    {"remove_layer", "레이어 지우기"},
    {"set_layer", "레이어 바꾸기"},
    {"set_locked", "잠금 바꾸기"},
    {"set_layer_range", "레이어 길이 바꾸기"},
    {"reorder_layer", "레이어 순서 바꾸기"},
    {"set_parent", "부모 바꾸기"},
    {"set_mask", "마스크 바꾸기"},
    {"set_shape", "모양 바꾸기"},
    {"set_layer_media", "레이어의 자료 바꾸기"},
    {"set_layer_artboard", "레이어의 그림판 바꾸기"},
    {"add_part", "부품 더하기"},
    {"remove_part", "부품 지우기"},
    {"move_part", "부품 옮기기"},
    {"duplicate_part", "부품 복제"},
    {"set_part", "부품 바꾸기"},
    {"set_prop", "{} 바꾸기"},
    {"reset_prop", "{} 처음대로"},
    {"set_text_styles", "글자 꾸미기"},
    {"set_key", "{} 키 넣기"},
    {"remove_key", "{} 키 지우기"},
    {"move_key", "{} 키 옮기기"},
    {"set_key_interp", "{} 키의 빠르기 바꾸기"},
    {"set_key_tangent", "{} 키의 손잡이 바꾸기"},
    {"set_channel", "{} 움직임 바꾸기"},
    {"clear_channel", "{} 움직임 지우기"},
    {"align_layers", "레이어 맞추기"},
    {"paste_keys", "키 붙이기"},
    {"import_keys", "키 가져오기"},
    {"edit_vertex", "점 바꾸기"}};

}  // namespace

std::string step_name(const JsonValue::Array& commands) {
    if (commands.empty()) return {};
    const std::string_view op = text_at(commands.front(), {"op"});
    const auto* name = std::ranges::find(names, op, &std::pair<std::string_view, std::string_view>::first);
    if (name == std::end(names)) return {};
    static const JsonValue properties = embedded_json(embedded::property_names());
    const std::string_view prop = text_at(commands.front(), {"path", "prop"});
    const std::string first = fill(name->second, text_at(properties, {prop}, "값"));
    return commands.size() == 1 ? first : fill("{} 외 {}개", first, commands.size() - 1);
}

}  // namespace app
