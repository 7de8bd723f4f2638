# Writes the shader FROM as the text NAME into the header TO.
file(READ ${FROM} text)
file(WRITE ${TO} "#pragma once\n#include <string_view>\n\nnamespace stage::shaders {\n"
  "inline constexpr std::string_view ${NAME} = R\"wgsl(${text})wgsl\";\n}\n")
