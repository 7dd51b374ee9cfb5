# Rooms are the folders of src/. Each is one static library, made by one line:
#
#   add_room(name [DEPENDS room...] [USES library...])
#
# DEPENDS names the only other rooms whose headers it may include; a test holds every file to it.
# USES names the installed libraries that it calls.

# The sources below a folder, less what the cache variable ONLY leaves out.
function(sources_below folder result)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(ONLY)
    list(FILTER found INCLUDE REGEX "${ONLY}")
  endif()
  set(${result} ${found} PARENT_SCOPE)
endfunction()

function(add_room name)
  cmake_parse_arguments(ROOM "" "" "DEPENDS;USES" ${ARGN})
  sources_below(${PROJECT_SOURCE_DIR}/src/${name} sources)
  if(sources)
    add_library(${name} STATIC ${sources})
    set(scope PUBLIC)
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} ${scope} ${ROOM_DEPENDS} ${ROOM_USES})
  string(JOIN " " line ${name} ${ROOM_DEPENDS})
  set_property(GLOBAL APPEND PROPERTY ROOMS ${name})
  set_property(GLOBAL APPEND_STRING PROPERTY ROOM_TABLE "${line}\n")
endfunction()
