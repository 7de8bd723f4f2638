// How the program speaks to the process of an unseen page. Each message is a line of JSON:
//
//     to it     {"do":"open","window":L,"page":P,"width":W,"height":H,"flat":B}, once
//               {"do":"size","width":W,"height":H}
//               {"do":"capture","id":N,"width":W,"height":H,"mark":M,"file":F}   F: a file of the program's
//               {"do":"reply","id":N,"status":S,"type":T,"size":B}, then B bytes
//               {"do":"quit"}
//     from it   {"is":"captured","id":N,"done":true}, without "done" when the mark didn't show, or with
//     "error"
//               {"is":"call","id":N,"window":L,"name":COMMAND,"args":TEXT}
//               {"is":"ended"}: the page's own process; it is loaded again
#pragma once

namespace app {

// Names the program's process to its child.
inline constexpr const char* render_process_variable = "STAGE_RENDER_PAGES_OF";

}  // namespace app
