// How the program speaks to the process that draws its unseen pages. Each message is a line of JSON:
//
//     to it     {"do":"open","window":L,"page":P,"width":W,"height":H}     {"do":"size",…}
//     {"do":"close","window":L}
//               {"do":"capture","id":N,"window":L,"width":W,"height":H,"mark":M,"file":F}   F: a file of the
//               program's
//               {"do":"reply","id":N,"status":S,"type":T,"size":B}, then B bytes             {"do":"quit"}
//     from it   {"is":"captured","id":N,"done":true}, without "done" when the mark didn't show, or with
//     "error"
//               {"is":"call","id":N,"window":L,"name":COMMAND,"args":TEXT}     {"is":"ended","window":L}
#pragma once

namespace app {

// Names the program's process to its child.
inline constexpr const char* render_process_variable = "STAGE_RENDER_PAGES_OF";

}  // namespace app
