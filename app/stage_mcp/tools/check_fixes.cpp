/*
 * Turns a finding into example commands and a hint that tell an agent how to repair the film.
 * fix_of_issue picks a row of a table by words in the finding's message, and falls back on the
 * finding's prop and target when no row fits. The helpers translate what a finding names into what
 * a command needs, such as a part's id or a property's long name. Missing files have functions of
 * their own, which check_files calls directly.
 */
#include "stage_mcp/tools/check_fixes.h"

#include "stage-doc/records/find.h"
#include "stage-kinds/layer_props.h"

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;

JsonValue or_null(const std::optional<std::string>& text) {
    return text ? JsonValue(*text) : JsonValue();
}

// Returns the first layer that shows the artboard.
JsonValue layer_showing(const Project& project, const std::optional<std::string>& artboard) {
    // An unset `artboard` equals no layer's artboard, so the search then ends with null, as it
    // does for an artboard that no layer shows.
    for (const DocArtboard& board : project.artboards) {
        for (const LayerPtr& layer : board.layers) {
            const auto* shown = std::get_if<layer_kind::Artboard>(&layer->kind);
            if (shown && shown->artboard == artboard) return layer->id;
        }
    }
    return {};
}

// Findings about a layer's place in space use its short names, and commands the long ones.
std::string prop_in_commands(const Issue& issue, const Project& project) {
    // The prop must be set, as it is dereferenced unchecked. If the target's transform_3d holds a
    // prop "z" that its kind of layer doesn't define, the result is "transform_3d.z". If the kind
    // defines "z" too, the short name stays, since it already means the layer's own property.
    for (const DocArtboard& board : project.artboards) {
        for (const LayerPtr& layer : board.layers) {
            if (layer->id != issue.target || !layer->transform_3d) continue;
            const auto& [props, channels] = *layer->transform_3d;
            const bool is_there = props.contains(*issue.prop) || channels.contains(*issue.prop);
            if (is_there && !find_layer_prop_def(layer_type(layer->kind), *issue.prop))
                return "transform_3d." + *issue.prop;
        }
    }
    return *issue.prop;
}

// Findings of the engine are about a layer, but their messages may name one of its parts.
std::string part_of_issue(const Issue& issue, const Project& project) {
    // The message is cut into runs of these characters, and the first run that is the id of a part
    // wins. Korean text separates the runs, since its UTF-8 bytes are outside this set: "부품
    // fill-1" gives just "fill-1". With no such run, the issue's target is used, or an empty text.
    constexpr std::string_view letters = "abcdefghijklmnopqrstuvwxyz0123456789_-";
    const std::string_view message = issue.message;
    for (size_t at = 0; (at = message.find_first_of(letters, at)) != message.npos;) {
        const size_t end = std::min(message.find_first_not_of(letters, at), message.size());
        const std::string_view id = message.substr(at, end - at);
        if (find_part(project.artboards, id)) return std::string(id);
        at = end;
    }
    return issue.target.value_or("");
}

// The target is ignored because it may be the layer, while remove_part needs the id of the part
// inside it.
Object remove_part(const JsonValue&, const Issue& issue, const Project& project) {
    return {{"op", "remove_part"}, {"part", part_of_issue(issue, project)}};
}

Object reset_prop(const JsonValue& target, const Issue& issue, const Project& project) {
    return {{"op", "reset_prop"},
            {"path", Object{{"target", target}, {"prop", prop_in_commands(issue, project)}}}};
}

struct Fix {
    std::string_view words;  // part of the finding's message
    // A plain function pointer is enough because the lambdas in the table capture nothing, and it
    // lets the table be constexpr.
    Object (*command)(const JsonValue& target, const Issue& issue, const Project& project);
    std::string_view hint;
};

// Gives lambdas the parameter types that Fix::command demands while showing that they don't use
// the argument.
template <class T>
using Unused = const T&;

constexpr std::string_view shape_places =
    "경로와 경로 변형, 채우기와 선은 shape 안에, 붓과 점선은 채우기나 선 안에 둡니다. move_part로 옮기세요. "
    "예시는 부품을 지웁니다.";

// The first row whose words occur in the message is used.
constexpr Fix fixes[] = {
    {"셰이더를 받을 수 없다",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         return Object{{"op", "reset_prop"}, {"path", Object{{"target", target}, {"prop", "wgsl"}}}};
     },
     "알린 줄을 고쳐 wgsl을 set_prop으로 다시 넣으세요. 규칙은 stage_guide의 shader에 있습니다. 예시는 "
     "코드를 기본으로 되돌립니다."},
    // Works with any font.
    {"글꼴에서 찾지 못했다",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         // This changes how missing letters are drawn, not the font, so the example needs no font
         // file to exist.
         return Object{{"op", "set_prop"},
                       {"path", Object{{"target", target}, {"prop", "text.missing"}}},
                       {"value", Object{{"text", "notdef"}}}};
     },
     "예시는 없는 글자를 빈 네모로 그립니다. 글자를 그대로 보이려면 그 글자가 있는 글꼴 파일을 "
     "stage_assets에서 "
     "찾아 add_font로 더하거나 글을 바꾸세요."},
    {"고정 값이 쓰이지 않는다", reset_prop, "예시는 쓰이지 않는 고정 값만 지우고 키는 그대로 둡니다."},
    {"쓰지 않는 미디어",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         return Object{{"op", "remove_media"}, {"media", target}};
     },
     "미사용 등록입니다. 앞으로 쓰지 않을 때만 등록을 제거하세요."},
    {"쓰지 않는 그림판",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         return Object{{"op", "remove_artboard"}, {"artboard", target}};
     },
     "미사용 그림판입니다. 내용을 확인하고 필요한 경우에만 지우세요."},
    {"프레임이 하나도 없는 장면",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         // Placing with "push" can move later scenes, which is why the hint asks to check their
         // times.
         return Object{{"op", "resize_scene"}, {"scene", target}, {"duration", 1}, {"placement", "push"}};
     },
     "한 프레임 이상으로 늘리고 뒤 장면 시각을 확인하세요."},
    {"배경색",
     [](const JsonValue&, Unused<Issue>, Unused<Project>) {
         // The background belongs to the project, so the target isn't needed. The example would
         // also turn the background black, so the hint asks to keep the original colour and change
         // only its last two digits.
         return Object{{"op", "set_project"}, {"background", "#000000ff"}};
     },
     "원래 배경색의 마지막 두 자리를 ff로 바꾸세요."},
    {"그룹이나 루트에 직접 둘 수 없다", remove_part, shape_places},
    {"경로 연산이 아니다", remove_part, shape_places},
    {"마스크 부품", remove_part,
     "masks에는 path_mask만 두고, mask_feather_point는 그 안에 넣으세요. 예시는 부품을 지웁니다."},
    {"마스크",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         return Object{{"op", "set_mask"}, {"layer", target}, {"mask", nullptr}};
     },
     "레이어 마스크를 해제하면 화면이 달라집니다. 사용자에게 확인하세요."},
    {"블렌드",
     [](const JsonValue& target, Unused<Issue>, Unused<Project>) {
         return Object{{"op", "set_layer"}, {"layer", target}, {"blend", "normal"}};
     },
     "그룹 자체의 혼합 모드를 normal로 바꾸세요."},
    {"중첩",
     [](const JsonValue&, const Issue& issue, const Project& project) {
         // The finding's target is the nested artboard, but the command needs the layer that shows
         // it, so that layer is searched for. It is null if there is none. "flat-board" is an
         // invented id that the agent has to replace.
         return Object{{"op", "set_layer_artboard"},
                       {"layer", layer_showing(project, issue.target)},
                       {"artboard", "flat-board"}};
     },
     "중첩이 얕은 다른 그림판을 준비하고 실제 ID로 바꾸세요."},
    {"부품", remove_part, "엔진에 등록된 부품인지 확인하세요. 제거 전 사용자에게 확인하세요."},
};

}  // namespace

ExampleFix fix_of_issue(const Issue& issue, const Project& project) {
    const JsonValue target = or_null(issue.target);
    // The order of the rows matters, because a short text can occur inside a longer one. A message
    // with "마스크 부품" also contains "마스크" and "부품", so the row for the longer words stands before
    // both. In front of it, "마스크" would answer with removing the whole layer mask instead of one
    // part.
    for (const Fix& fix : fixes) {
        if (issue.message.find(fix.words) != issue.message.npos) {
            return {{fix.command(target, issue, project)}, fix.hint};
        }
    }
    // Reached only when no row matched, so a letter missing from a font gets the fix from the
    // table even if its prop is "font.family".
    if (issue.prop == "font.family") {
        return {{Object{{"op", "add_font"}, {"family", "Fallback"}, {"path", "assets/font.ttf"}}},
                "글꼴 파일과 글자 지원 범위를 확인하세요. 예시 경로를 stage_assets의 실제 파일로 바꾸세요."};
    }
    // Commands name a property. Without one, only a look at the object helps.
    if (!issue.target || !issue.prop) return {{}, "stage_get으로 원인을 확인하세요."};
    // The return above guarantees a prop here, which reset_prop dereferences.
    return {{reset_prop(target, issue, project)},
            "stage_get으로 원인을 확인하세요. 속성 초기화는 키도 지우므로 사용자 확인 후 적용하세요."};
}

ExampleFix fix_of_media(const DocMedia& media) {
    // Indexed by the media kind. The assert pins pictures to 1 and sounds to 2, which leaves 0 for
    // clips. A further kind needs its own entry, as the assert wouldn't notice that one is
    // missing.
    constexpr std::string_view paths[] = {"assets/clip.mp4", "assets/picture.png", "assets/sound.wav"};
    static_assert(size_t(MediaKind::Image) == 1 && size_t(MediaKind::Audio) == 2);
    return {{Object{{"op", "set_media_path"}, {"media", media.id}, {"path", paths[size_t(media.kind)]}}},
            "stage_assets에서 같은 종류의 원본을 찾아 예시 경로를 바꾸세요."};
}

ExampleFix fix_of_font(const DocFont& font) {
    // The order counts: the new family has to be registered before a layer can be switched to it,
    // and the old one goes last, once layers no longer use it. Only one layer, "title", is
    // switched here, so the hint asks to repeat that step for the others.
    return {{Object{{"op", "add_font"}, {"family", "Replacement"}, {"path", "assets/font.ttf"}},
             Object{{"op", "set_prop"},
                    {"path", Object{{"target", "title"}, {"prop", "font.family"}}},
                    {"value", Object{{"text", "Replacement"}}}},
             Object{{"op", "remove_font"}, {"family", font.family}}},
            "원래 파일을 복구하거나 새 글꼴을 등록하세요. 예시의 경로와 title을 실제 값으로 바꾸고 이 글꼴을 "
            "쓰는 모든 글 레이어를 바꾼 뒤 기존 등록을 지우세요."};
}

ExampleFix fix_of_soundtrack() {
    // The soundtrack is a single value of the project, so setting it to null removes it without
    // naming an id.
    return {{Object{{"op", "set_project"}, {"soundtrack", nullptr}}},
            "소리 파일을 복구하거나 배경음을 해제하세요."};
}

}  // namespace app
