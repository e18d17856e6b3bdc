# A room is a folder (or a few) whose sources form one object library. Object libraries keep the static objects by
# which components, slots and control types register themselves; an archive would drop them.

function(add_room name)
  cmake_parse_arguments(ROOM "" "" "FOLDERS;LIBRARIES" ${ARGN})
  set(sources)
  foreach(folder IN LISTS ROOM_FOLDERS)
    file(GLOB found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
    list(APPEND sources ${found})
  endforeach()
  add_library(${name} OBJECT ${sources})
  target_link_libraries(${name} PUBLIC ${ROOM_LIBRARIES} Threads::Threads ${CMAKE_DL_LIBS})
endfunction()

# Links a program or test with rooms: their objects and what they need. An object library hands on its objects only to
# those that link it directly, so list every room that is used.
function(use_rooms target)
  target_link_libraries(${target} PRIVATE ${ARGN})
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
