# Most of a build's time goes into headers and their templates, once for each source. Sources that are
# joined into one unit share that work.

# join_files(result unit folder file...): writes a source that includes the files, and gives its path.
# It names them from the folder, which is put on the include path of whoever builds it: CMake's own
# unity files hold whole paths, and the compiler cache would miss them in every other clone.
function(join_files result unit folder)
  set(text "")
  foreach(file ${ARGN})
    cmake_path(RELATIVE_PATH file BASE_DIRECTORY ${folder})
    string(APPEND text "#include \"${file}\"\n")
  endforeach()
  set(path ${PROJECT_BINARY_DIR}/joined/${unit}.cpp)
  file(CONFIGURE OUTPUT ${path} CONTENT "${text}")
  set_source_files_properties(${ARGN} PROPERTIES HEADER_FILE_ONLY ON)
  set_source_files_properties(${path} PROPERTIES INCLUDE_DIRECTORIES ${folder}
                              COMPILE_OPTIONS -Wno-subobject-linkage) # it takes them for headers
  set(${result} ${path} PARENT_SCOPE)
endfunction()

# join_folders(target [folder...]): with JOIN_FOLDERS, builds each folder of the target as one unit, but
# for those named. It waits for the end of the calling list, which may still set some sources aside.
function(join_folders target)
  if(JOIN_FOLDERS)
    cmake_language(EVAL CODE "cmake_language(DEFER CALL join_folders_now ${target} [[${ARGN}]])")
  endif()
endfunction()

function(join_folders_now target apart)
  get_target_property(sources ${target} SOURCES)
  set(folders "")
  foreach(source ${sources})
    get_property(left_out SOURCE ${source} PROPERTY HEADER_FILE_ONLY)
    get_property(own_flags SOURCE ${source} PROPERTY COMPILE_DEFINITIONS)
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${PROJECT_SOURCE_DIR})
    if(NOT left_out AND NOT own_flags AND NOT folder IN_LIST apart)
      list(APPEND folders ${folder})
      list(APPEND files_of_${folder} ${source})
    endif()
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    join_files(unit ${target}/${folder} ${PROJECT_SOURCE_DIR} ${files_of_${folder}})
    target_sources(${target} PRIVATE ${unit})
  endforeach()
endfunction()
