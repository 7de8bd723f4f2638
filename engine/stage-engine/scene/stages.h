// Attaches to a layer what it does to its own picture.
#pragma once

#include "base/result.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

// Combinations that aren't possible. The support check reports them before a frame does.
namespace refusal {
constexpr const char* plane_with_backdrop = "아직 지원하지 않음. 3D 평면과 뒤 그림 효과 또는 조정의 조합";
constexpr const char* continuous_with_work =
    "아직 지원하지 않음. 연속 래스터화는 로컬 마스크·효과·투영이 없는 벡터와 그림판에만 지정할 수 있다";
constexpr const char* blended_adjustment =
    "추가 세기는 Normal에서 0~1이며 조정 레이어는 기본 블렌드만 지원한다";
constexpr const char* expanded_with_canvas = "아직 지원하지 않음. 펼친 그림판 안의 뒤 그림 연산·매트·투영";
}  // namespace refusal

// Returns empty stages if the layer has none.
const Stages& stages_of(const LayerContent& content);
// Whether the layer's picture depends on what is below it.
bool reads_backdrop(const Stages& stages);

// Whether it can be drawn at the canvas's resolution.
bool is_vector_or_group(const LayerContent& content);

// Fails if the compositor can't combine these stages. If they are empty, the layer is returned unchanged.
Result<SceneLayer, EngineError> attach_layer_stages(SceneLayer layer, Stages stages);

}  // namespace stage
