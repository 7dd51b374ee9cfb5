# Rooms are the folders of src/. Each is one static library, made by one line:
#
#   add_room(name [DEPENDS room...] [USES library...] [FLOORS folder...] [REACHES reach...]
#            [APART folder...])
#
# DEPENDS names the only other rooms whose headers it may include; a test holds every file to it.
# USES names the installed libraries that it calls.
# FLOORS names its folders from the lowest up; a file includes nothing from a higher one. The files
# that lie in the room itself are the floor ".", which is the highest unless it is named.
# REACHES lists the exceptions, each as "floor folder/Header.h: the reason".
# APART names the folders whose files cannot be joined (Join.cmake), mostly because each has its own
# log topic under one name.

# The sources below a folder, less what the cache variable ONLY leaves out.
function(sources_below folder result)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(ONLY)
    list(FILTER found INCLUDE REGEX "${ONLY}")
  endif()
  set(${result} ${found} PARENT_SCOPE)
endfunction()

function(add_room name)
  cmake_parse_arguments(ROOM "" "" "DEPENDS;USES;FLOORS;REACHES;APART" ${ARGN})
  sources_below(${PROJECT_SOURCE_DIR}/src/${name} sources)
  if(sources)
    add_library(${name} STATIC ${sources})
    list(TRANSFORM ROOM_APART PREPEND src/${name}/)
    list(TRANSFORM ROOM_APART REPLACE "/\\.$" "")
    join_folders(${name} ${ROOM_APART})
    set(scope PUBLIC)
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} ${scope} ${ROOM_DEPENDS} ${ROOM_USES})
  set_property(GLOBAL APPEND PROPERTY ROOMS ${name})

  string(JOIN " " depends ${name} depends ${ROOM_DEPENDS})
  string(JOIN " " floors ${name} floors ${ROOM_FLOORS})
  set_property(GLOBAL APPEND_STRING PROPERTY ROOM_TABLE "${depends}\n${floors}\n")
  foreach(reach ${ROOM_REACHES})
    if(NOT reach MATCHES "^([^ ]+ [^ ]+): .")
      message(FATAL_ERROR "${name}: write a reach as \"floor folder/Header.h: the reason\"")
    endif()
    set_property(GLOBAL APPEND_STRING PROPERTY ROOM_TABLE "${name} reach ${CMAKE_MATCH_1}\n")
  endforeach()
endfunction()
