// The messages between the program and the process of a page that is never shown. Each is a line of JSON:
//
//     to it     {"do":"open","window":L,"page":P,"width":W,"height":H,"flat":B}, once
//               {"do":"size","width":W,"height":H}
//               {"do":"capture","id":N,"width":W,"height":H,"mark":M,"file":F}   F: a file of the program's
//               {"do":"reply","id":N,"status":S,"type":T,"size":B}, then B bytes
//               {"do":"quit"}
//     from it   {"is":"captured","id":N,"done":true}, without "done" if the mark didn't appear;
//               or with "error"
//               {"is":"call","id":N,"window":L,"name":COMMAND,"args":TEXT}
//               {"is":"ended"}: the page's own process has ended, and it is loaded again
#pragma once

namespace app {

// Tells the child the process ID of the program.
inline constexpr const char* render_process_variable = "STAGE_RENDER_PAGES_OF";

}  // namespace app
