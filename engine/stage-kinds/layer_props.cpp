/*
 * Holds the tables of properties for layers, for animated character ranges and for text styles.
 * `props_of` puts the common rows before those of the layer's type, and `layer_prop_defs` does
 * this for all types at its first call and keeps the result. Lookups by name search these kept
 * tables, so the pointers and references handed out stay valid while the program runs. The style
 * table is picked from the text rows, which gives both the same labels, defaults and ranges.
 */
#include "stage-kinds/layer_props.h"
#include "stage-core/limits.h"

#include "stage-kinds/rows.h"

namespace stage {
namespace {

using namespace rows;

// clang-format off: one row a line.
Rows common_props() {
    // Of the time rows, only time.remap can have keys. Rows without a minimum and maximum, such as
    // position.x or time.speed, get no range at all. The skews stop short of 90 degrees, where the
    // tangent that a skew uses grows without bound; at 89.9 it is about 573.
    return {
        fixed(number("time.source_in", "원본 시작 시각", 0, Seconds, 0, 86400)),
        fixed(number("time.speed", "재생 배율", 1, Ratio)),
        number("time.remap", "키로 정하는 원본 시각", 0, Seconds, 0, 86400),
        fixed(number("time.loop_start", "반복 시작", 0, Seconds, 0, 86400)),
        fixed(number("time.loop_end", "반복 끝", 0, Seconds, 0, 86400)),
        fixed(flag("time.frame_blending", "프레임 혼합")),
        number("position.x", "기준점이 놓이는 부모 좌표의 x", 0, Pixels),
        number("position.y", "기준점이 놓이는 부모 좌표의 y", 0, Pixels),
        number("anchor.x", "자기 좌표의 기준점 x. 회전과 크기의 중심", 0, Pixels),
        number("anchor.y", "자기 좌표의 기준점 y", 0, Pixels),
        number("scale.x", "가로 크기 배율. 1이 원래 크기, 음수는 뒤집기", 1, Ratio),
        number("scale.y", "세로 크기 배율", 1, Ratio),
        number("rotation", "회전. 도 단위, 화면에서 시계 방향이 양수", 0, Degrees),
        number("skew.x", "가로 기울이기(CSS skewX). 회전과 크기 사이에 건다. 0이면 지금과 같다", 0, Degrees,
               -89.9, 89.9),
        number("skew.y", "세로 기울이기(CSS skewY)", 0, Degrees, -89.9, 89.9),
        number("opacity", "불투명도. 0은 투명, 1은 불투명", 1, Ratio, 0, 1),
    };
}

Rows shape_props() {
    // A new shape is a white box of 100 by 100 pixels without a line. To show one, both the
    // stroke's width and its color have to change, because the default color is transparent.
    return {
        number("size.width", "도형 상자의 너비", 100, Pixels, 0, 100000),
        number("size.height", "도형 상자의 높이", 100, Pixels, 0, 100000),
        number("corner.radius", "사각형 모서리의 반지름. 타원에는 쓰지 않는다", 0, Pixels, 0, 100000),
        color("fill.color", "채우기 색", "#ffffffff"),
        color("stroke.color", "선 색", "#00000000"),
        number("stroke.width", "선 굵기. 0이면 선을 그리지 않는다", 0, Pixels, 0, 100000),
    };
}

Rows solid_props() {
    // Unlike a shape, a solid can't have a side of 0, and its sides end at `max_frame_side`
    // instead of 100000.
    return {
        number("size.width", "단색 너비", 100, Pixels, 1, max_frame_side),
        number("size.height", "단색 높이", 100, Pixels, 1, max_frame_side),
        color("fill.color", "단색 채우기", "#ffffffff"),
    };
}

Rows text_props() {
    // The first name of each choice is its default, so putting another name first changes what new
    // texts get. All choices and the flag are fixed, and so are font.family, text.max_lines and
    // paragraph.level; the other rows can have keys. Rows listed in `style_names` can't be renamed
    // or removed here alone, because `style_props` looks them up by name.
    return {
        text("text", "문구. 키는 hold만 쓴다"),
        fixed(text("font.family", "글꼴 이름. 프로젝트 fonts의 family 가운데 하나. 비우면 fonts의 첫 글꼴")),
        number("font.size", "글자 크기", 64, Pixels, 1, 4000),
        number("font.weight", "글자 굵기. 400이 보통, 700이 굵게", 400, None, 1, 1000),
        color("fill.color", "글자 색", "#ffffffff"),
        number("text.line_height", "줄 높이. 글자 크기에 대한 배율", 1.2, Ratio, 0.1, 10),
        number("text.letter_spacing", "자간. 글자 사이에 더하는 픽셀", 0, Pixels, -100000, 100000),
        fixed(choice("text.align", "줄 정렬. justify는 마지막 줄과 강제 줄바꿈 앞 줄을 빼고 양끝을 맞춘다",
                     one_of<"left", "center", "right", "justify">)),
        number("text.width",
               "줄바꿈 너비. 0이면 줄을 바꾸지 않는다. text.box가 auto_height·fixed면 상자 폭이다", 0, Pixels,
               0, 100000),
        fixed(
            choice("text.box",
                   "글 상자. none은 지금 방식(text.width로 줄바꿈, 정렬 기준점이 x). "
                   "auto·auto_height·fixed는 합성 경로(글자 범위 스타일·문단·상자)이고 상자 왼쪽 위가 레이어 "
                   "원점이다. auto_height·fixed의 폭은 text.width",
                   one_of<"none", "auto", "auto_height", "fixed">)),
        number("text.height", "fixed 상자의 높이", 0, Pixels, 0, 100000),
        fixed(choice("text.layout_rules",
                     "배치 규칙. legacy는 엔진 규칙, figma는 디자인 툴(피그마)과 같은 줄바꿈·줄 높이·기준선",
                     one_of<"legacy", "figma">)),
        fixed(choice("text.vertical_align", "상자 안 세로 정렬. fixed 상자에서 쓴다",
                     one_of<"top", "middle", "bottom">)),
        fixed(choice("text.overflow",
                     "넘친 글. hidden은 넘친 줄을 감추고, clip은 상자 밖을 자르고, ellipsis는 마지막 줄 끝을 "
                     "…로 줄인다",
                     one_of<"visible", "hidden", "clip", "ellipsis">)),
        fixed(number("text.max_lines", "최대 줄 수. 0이면 제한 없음. overflow가 hidden·ellipsis일 때 쓴다", 0,
                     None, 0, 100000)),
        fixed(choice("text.trim",
                     "세로 다듬기. cap은 첫 줄 위를 대문자 높이, 마지막 줄 아래를 기준선에 맞춘다",
                     one_of<"none", "cap">)),
        fixed(choice("text.direction", "문단 기본 방향. auto는 첫 강한 방향 글자를 따른다",
                     one_of<"auto", "ltr", "rtl">)),
        fixed(choice("text.missing",
                     "글꼴에 없는 글자. error는 문서 검사 오류, notdef는 빈 상자로 그리고 문서를 막지 "
                     "않는다(두 경로 모두)",
                     one_of<"error", "notdef">)),
        fixed(flag("font.italic", "기울임. 기울임 글꼴이 없으면 가짜 기울임으로 그린다")),
        fixed(
            choice("text.line_height_unit",
                   "줄 높이 단위. ratio는 text.line_height 배율, px는 text.line_height_px, auto는 글꼴 기본",
                   one_of<"ratio", "px", "auto">)),
        number("text.line_height_px", "줄 높이(픽셀). text.line_height_unit이 px일 때 쓴다", 0, Pixels, 0,
               100000),
        fixed(choice("text.decoration", "밑줄 또는 취소선", one_of<"none", "underline", "strikethrough">)),
        fixed(choice("text.case", "대소문자. 그리는 글자만 바꾸고 글자 번호는 원래 글의 것이다",
                     one_of<"as_is", "upper", "lower", "small_caps">)),
        number("paragraph.space_after", "문단 뒤 간격. 마지막 문단 뒤에는 넣지 않는다", 0, Pixels, 0, 100000),
        number("paragraph.indent", "문단 첫 줄 들여쓰기", 0, Pixels, -100000, 100000),
        fixed(number("paragraph.level", "들여쓰기 단계. 한 단계가 글자 크기 1.5배다. 목록은 1 이상으로 본다",
                     0, None, 0, 5)),
        fixed(choice("list.type", "목록. ordered는 번호, unordered는 글머리 기호",
                     one_of<"none", "ordered", "unordered">)),
        number("list.spacing", "목록 항목 사이 간격. 목록끼리는 문단 간격 대신 쓴다", 0, Pixels, 0, 100000),
    };
}

Rows media_props() {
    // Only audio.volume can have keys. media.speed starts at 0.01, so it can neither stop a clip
    // nor play it backwards.
    return {
        number("audio.volume", "클립 음량 배율. 1은 원음, 키는 그림판 시각", 1, Ratio, 0, 16),
        fixed(number("audio.pan", "좌우 균형. -1은 왼쪽, 1은 오른쪽", 0, Ratio, -1, 1)),
        fixed(number("audio.fade_in", "소리가 커지는 시간", 0, Seconds, 0, 86400)),
        fixed(number("audio.fade_out", "소리가 작아지는 시간", 0, Seconds, 0, 86400)),
        fixed(flag("audio.muted", "클립 음소거")),
        fixed(number("media.source_in", "레이어가 시작하는 순간에 트는 원본 시각", 0, Seconds, 0, 86400)),
        fixed(number("media.speed", "재생 빠르기. 1이 원래 빠르기", 1, Ratio, 0.01, 100)),
    };
}

Rows char_props() {
    // The defaults change nothing: 0 where a value is added, 1 where it is multiplied. A new row
    // needs such a default too, or ranges that don't set it would look different. As the label of
    // opacity says, it multiplies: 0.5 on a layer of 0.8 gives 0.4.
    return {
        number("offset.x", "글자 범위를 원래 자리에서 옮기는 x", 0, Pixels),
        number("offset.y", "글자 범위를 원래 자리에서 옮기는 y", 0, Pixels),
        number("rotation", "글자마다 더하는 회전", 0, Degrees),
        number("scale", "글자마다 곱하는 크기 배율", 1, Ratio),
        number("opacity", "레이어 불투명도에 곱하는 글자 불투명도", 1, Ratio, 0, 1),
    };
}

// Each name has to be a row of `text_props`, and the style table keeps the order given here. Rows
// about the whole text, such as text.align, text.width or text.box, are left out.
constexpr auto style_names =
    one_of<"font.family", "font.size", "font.weight", "font.italic", "fill.color", "text.letter_spacing",
           "text.line_height", "text.line_height_unit", "text.line_height_px", "text.decoration", "text.case",
           "paragraph.space_after", "paragraph.indent", "paragraph.level", "list.type", "list.spacing">;
// clang-format on

Rows props_of(LayerType type) {
    // Types without a case get the common rows alone, and so would a newly added type, with no
    // error to point that out.
    switch (type) {
        case LayerType::Shape:
            return join(common_props(), shape_props());
        case LayerType::Solid:
            return join(common_props(), solid_props());
        case LayerType::Text:
            return join(common_props(), text_props());
        case LayerType::Media:
            return join(common_props(), media_props());
        default:
            return common_props();
    }
}

Rows style_props() {
    // This table lasts only as long as the call, so the rows are copied out of it. Their choices
    // stay valid, because they refer to the constant arrays of `one_of`.
    const Rows text = text_props();
    Rows style;
    // The result of the lookup is used without a check for nullptr, which is why a name that isn't
    // in the text table must not get into `style_names`.
    for (std::string_view name : style_names) style.push_back(*find_prop_def_in_list(text, name));
    return style;
}

}  // namespace

const std::vector<PropDef>& layer_prop_defs(LayerType type) {
    // The position in the array is the value of the enum. So the values of LayerType have to run
    // from 0 without gaps, and `layer_type_names` needs one entry for each; otherwise the index
    // below would miss its table.
    static const auto tables = [] {
        std::array<Rows, layer_type_names.size()> all;
        for (size_t i = 0; i < all.size(); ++i) all[i] = props_of(LayerType(i));
        return all;
    }();
    return tables[size_t(type)];
}

// Each type has its own copy of the common rows: position.x of a shape and of a text are equal
// rows at different addresses. Compare names, not pointers, across types.
const PropDef* find_layer_prop_def(LayerType type, std::string_view name) {
    return find_prop_def_in_list(layer_prop_defs(type), name);
}

const std::vector<PropDef>& char_prop_defs() {
    static const Rows props = char_props();
    return props;
}

// Builds its own text table rather than using that of `layer_prop_defs`, so its rows are separate
// objects from those of text layers.
const std::vector<PropDef>& text_style_prop_defs() {
    static const Rows props = style_props();
    return props;
}

}  // namespace stage
