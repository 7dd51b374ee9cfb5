# embed_texts(target folder file...): compiles text files in. Who links the target finds each as a
# string literal in "<folder>/<file's name>.inc".
function(embed_texts target folder)
  set(into ${PROJECT_BINARY_DIR}/embedded)
  foreach(file ${ARGN})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
    cmake_path(GET file FILENAME name)
    file(READ ${file} text)
    file(CONFIGURE OUTPUT ${into}/${folder}/${name}.inc CONTENT "R\"text(@text@)text\"\n" @ONLY)
  endforeach()
  add_library(${target} INTERFACE)
  target_include_directories(${target} INTERFACE ${into})
endfunction()
