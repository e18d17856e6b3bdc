# Compiles ordinary files into a program or library, where the program finds them by type and name (platform/modules.h).
#
#   add_resource(<target> <type> <name> <file>)
#   add_resources(<target> FOLDER <folder>)
#
# In a folder, a file's location determines its type and name:
#   <folder>/XML/main.xml    type "XML", name "main.xml"; the same for any other sub-folder. Nested folders are not part
#                            of the name: XML/common/common.xml is "common.xml".
#   <folder>/strings.txt     the string table: lines "128 DownloadManager"
#   <folder>/messages.txt    the message table: lines "0x80040201 Invalid item path"
# In both tables \n, \r, \t and \\ are escapes, and lines that do not begin with a number are comments. Drawings (*.svg)
# next to the pictures rendered from them are not compiled in.
#
# The files become records in a section of their own, which platform/posix/resourcefile.cpp reads. A changed, added or removed
# file is compiled with the next build.

# The further arguments are the type, name and file of each resource.
function(compile_resources target sourceName)
  set(records)
  set(files)
  while(ARGN)
    list(POP_FRONT ARGN type name file)
    string(APPEND records ".balign 8\n.quad 2f - 1f\n.asciz \"${type}\"\n.asciz \"${name}\"\n"
           ".balign 8\n1: .incbin \"${file}\"\n2:\n")
    list(APPEND files ${file})
  endwhile()

  set(source ${CMAKE_CURRENT_BINARY_DIR}/${sourceName})
  file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
       "asm(R\"(\n.pushsection resources, \"a\", %progbits\n@records@.balign 8\n.popsection\n)\");\n")
  set_source_files_properties(${source} TARGET_DIRECTORY ${target} PROPERTIES OBJECT_DEPENDS "${files}")
  target_sources(${target} PRIVATE ${source})
endfunction()

function(add_resource target type name file)
  compile_resources(${target} ${target}_${name}.cpp ${type} ${name} ${file})
endfunction()

function(add_resources target)
  cmake_parse_arguments(RESOURCES "" "FOLDER" "" ${ARGN})
  get_filename_component(folder ${RESOURCES_FOLDER} ABSOLUTE)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/*)
  list(FILTER files EXCLUDE REGEX "\\.svg$")

  set(resources)
  set(keys)
  foreach(file IN LISTS files)
    if(file STREQUAL "strings.txt")
      set(type STRINGTABLE)
      set(name 1)
    elseif(file STREQUAL "messages.txt")
      set(type MESSAGETABLE)
      set(name 1)
    elseif(file MATCHES "^([^/]+)/(.+/)?([^/]+)$")
      set(type ${CMAKE_MATCH_1})
      set(name ${CMAKE_MATCH_3})
    else()
      message(FATAL_ERROR "${folder}/${file}: a resource lies in a folder that is named after its type")
    endif()
    string(TOLOWER "${type}/${name}" key)
    if(key IN_LIST keys)
      message(FATAL_ERROR "${folder}/${file}: there is another resource ${type} ${name}")
    endif()
    list(APPEND keys ${key})
    list(APPEND resources ${type} ${name} ${folder}/${file})
  endforeach()
  compile_resources(${target} ${target}_resources.cpp ${resources})
endfunction()
