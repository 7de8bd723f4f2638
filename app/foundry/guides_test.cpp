/*
 * Checks that agents and models get the same guide apart from the section on saving, and that
 * kinds written only as code get no template section.
 */
#include "foundry/guides.h"

#include <gmock/gmock.h>

namespace app {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(Guides, AgentsAndModelsReadTheSameButForTheirWayToSave) {
    const std::string tools = editor_module_contract_text(false), answer = editor_module_contract_text(true);
    EXPECT_THAT(tools, StartsWith("\n[Mivex 모듈의 두 형식 — 먼저 형식을 골라라]\n"));
    EXPECT_THAT(answer, HasSubstr("\n[새 모듈을 답에 적는 법]\n"));
    // A model that writes its module into the answer must not read about tools that belong to the
    // other way.
    for (const char* tool : {"save_custom_module", "check_module_code", "edit_module_code"}) {
        EXPECT_THAT(tools, HasSubstr(tool));
        EXPECT_THAT(answer, Not(HasSubstr(tool)));
    }
    constexpr std::string_view shared =
        "\n[Mivex 템플릿 형식 (`format: \"html\"`) — HTML 칸 · CSS 칸 · JS 칸]\n";
    // Has to stop the test here, since substr throws if it is given npos.
    ASSERT_NE(tools.find(shared), tools.npos);
    EXPECT_EQ(tools.substr(tools.find(shared)), answer.substr(answer.find(shared)));
}

TEST(Guides, SomeKindsAreNeverTemplates) {
    const std::string camera = module_synthesis_guide("camera");
    // The blank line arises because the first line ends in a line feed and the next section starts
    // with one.
    EXPECT_THAT(camera, StartsWith("\n- `kind = camera` 는 언제나 `code_js` 형식으로 쓴다.\n\n[새 모듈을"));
    EXPECT_THAT(camera, Not(HasSubstr(template_format_guide())));
    // Kinds are compared with their letter case, so this one counts as an ordinary kind.
    EXPECT_EQ(module_synthesis_guide("Camera"), editor_module_contract_text(true));
}

}  // namespace app
