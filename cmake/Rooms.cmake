# A room is a set of files whose sources form one object library. Object libraries keep the static objects by which
# components and slots register themselves; an archive would drop them.
#
#   add_room(<name>
#            FOLDERS <folder>...   every header and source directly in these folders
#            FILES <pattern>...    further files, as in common/zri/zri_app.*
#            USES <room>...        the rooms that it may include and needs to link, and with them the rooms those use
#            LIBRARIES <target>... installed libraries
#            RESOURCES <folder>    files to compile in (Resources.cmake)
#            INTERNAL)             only other INTERNAL rooms and tests may include its headers
#
# The test "rooms" (CheckRooms.cmake) compares every #include line with these declarations.

set(ROOM_LIST ${CMAKE_BINARY_DIR}/rooms.cmake)
file(WRITE ${ROOM_LIST} "")

# Returns the given targets and all rooms that they use.
function(rooms_with_those_used result)
  set(rooms ${ARGN})
  foreach(room IN LISTS ARGN)
    get_property(used TARGET ${room} PROPERTY USED_ROOMS)
    list(APPEND rooms ${used})
  endforeach()
  list(REMOVE_DUPLICATES rooms)
  set(${result} ${rooms} PARENT_SCOPE)
endfunction()

function(add_room name)
  cmake_parse_arguments(ROOM "INTERNAL" "RESOURCES" "FOLDERS;FILES;USES;LIBRARIES" ${ARGN})
  set(patterns ${ROOM_FILES})
  foreach(folder IN LISTS ROOM_FOLDERS)
    list(APPEND patterns ${folder}/*.h ${folder}/*.cpp)
  endforeach()
  set(files)
  if(patterns)
    file(GLOB files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${patterns})
  endif()

  if(files MATCHES "\\.cpp" OR ROOM_RESOURCES)
    add_library(${name} OBJECT ${files})
    target_link_libraries(${name} PUBLIC ${ROOM_LIBRARIES} Threads::Threads ${CMAKE_DL_LIBS})
  else()
    add_library(${name} INTERFACE)
  endif()
  if(ROOM_RESOURCES)
    add_resources(${name} FOLDER ${ROOM_RESOURCES})
  endif()

  rooms_with_those_used(used ${ROOM_USES})
  set_property(TARGET ${name} PROPERTY USED_ROOMS ${used})
  file(APPEND ${ROOM_LIST} "room(${name} \"${files}\" \"${used}\" ${ROOM_INTERNAL})\n")
endfunction()

# Links a program with rooms and with all rooms that those use.
function(use_rooms target)
  rooms_with_those_used(rooms ${ARGN})
  target_link_libraries(${target} PRIVATE ${rooms})
endfunction()

# Compiles a shared library into a program, which loads it by name (platform/embeddedlibrary.h). The library consists of
# the given rooms and those that they use, less the rooms that the program has.
function(embed_library program name)
  cmake_parse_arguments(LIBRARY "" "" "ROOMS" ${ARGN})
  rooms_with_those_used(rooms ${LIBRARY_ROOMS})
  get_target_property(roomsOfProgram ${program} LINK_LIBRARIES)
  list(REMOVE_ITEM rooms ${roomsOfProgram})

  add_library(${name} MODULE)
  target_link_libraries(${name} PRIVATE ${rooms})
  target_link_options(${name} PRIVATE -Wl,-Bsymbolic-functions)
  set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX ".so")
  # The program copies the library at every start, so only a debug build compiles the symbols and line numbers in. In
  # any build <name>.so has them, and the build ID of the copy.
  set(copy ${CMAKE_CURRENT_BINARY_DIR}/${name}.embedded)
  add_custom_command(TARGET ${name} POST_BUILD BYPRODUCTS ${copy} COMMAND_EXPAND_LISTS VERBATIM
                     COMMAND ${CMAKE_OBJCOPY} $<$<NOT:$<CONFIG:Debug>>:--strip-all> $<TARGET_FILE:${name}> ${copy})
  add_dependencies(${program} ${name})
  add_resource(${program} LIBRARY ${name} ${copy})
endfunction()

# One test program for the sources of tests/<folder>; each test case runs on its own in ctest.
function(add_room_test name)
  cmake_parse_arguments(TEST "" "" "FOLDERS;ROOMS;LIBRARIES" ${ARGN})
  set(sources)
  foreach(folder IN LISTS TEST_FOLDERS)
    file(GLOB found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
    list(APPEND sources ${found})
  endforeach()
  add_executable(${name} ${sources})
  use_rooms(${name} ${TEST_ROOMS})
  target_link_libraries(${name} PRIVATE testsupport GTest::gtest GTest::gmock ${TEST_LIBRARIES})
  gtest_discover_tests(${name} TEST_PREFIX "${name}: " DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
endfunction()
