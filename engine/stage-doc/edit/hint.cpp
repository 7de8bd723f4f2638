/*
 * Maps each kind of refused edit to advice on what to look up or do next. The choice depends only
 * on the type of the error, not on its members, so the returned view points to a constant text and
 * outlives the error.
 */
#include "stage-doc/edit/hint.h"

namespace stage {

// True if Error is exactly one of Kinds.
template <class Error, class... Kinds>
constexpr bool is_one_of = (std::same_as<Error, Kinds> || ...);

std::string_view edit_error_hint(const EditError& error) {
    using namespace edit_error;
    return std::visit(
        []<class Kind>(const Kind&) -> std::string_view {
            if constexpr (is_one_of<Kind, Locked>) {
                return "locked_by 대상의 잠금을 확인하세요. 사용자 허락 없이 잠금을 풀지 마세요.";
            } else if constexpr (is_one_of<Kind, IdTaken, ReservedId, RetiredId>) {
                return "다른 ID를 정하거나 생성을 요청할 때 id를 생략하고 changes에서 자동 ID를 읽으세요.";
            } else if constexpr (is_one_of<Kind, NoSuchProp, BadValue, BadKeys>) {
                return "stage_props에서 이 종류의 속성, 값 범위와 키 허용 여부를 확인하세요.";
            } else if constexpr (is_one_of<Kind, NoSuchPartProp, UnknownKind>) {
                return "stage_props에서 kind를 parts로 지정해 등록된 종류와 속성을 확인하세요. 빈 표이면 "
                       "아직 "
                       "부품을 추가할 수 없습니다.";
            } else if constexpr (is_one_of<Kind, StaleRevision>) {
                return "stage_summary로 최신 개정과 ID를 읽고 변경을 다시 계획하세요.";
            } else if constexpr (is_one_of<Kind, NothingToUndo, NothingToRedo>) {
                return "stage_read에서 실행 취소와 다시 실행 가능 여부를 확인하세요.";
            } else {
                // Every kind not listed above ends up here, so a new error compiles without a hint
                // of its own and gets this general one.
                return "stage_summary로 ID를, stage_help로 명령의 칸과 순서를 확인하세요.";
            }
        },
        error);
}

}  // namespace stage
