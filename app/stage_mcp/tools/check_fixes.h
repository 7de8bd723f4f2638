// Suggests to an agent how to fix a finding: a hint, and an example for stage_batch.
#pragma once

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace app {

struct ExampleFix {
    stage::JsonValue::Array commands;
    std::string_view hint;
};
ExampleFix fix_of_issue(const stage::Issue& issue, const stage::Project& project);
ExampleFix fix_of_media(const stage::DocMedia& media);
ExampleFix fix_of_font(const stage::DocFont& font);
ExampleFix fix_of_soundtrack();

}  // namespace app
