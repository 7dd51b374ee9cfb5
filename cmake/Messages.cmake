# Message schemas, and what is generated from them at build time.
#
# To add a schema, put a .proto file anywhere below src/messages; nothing else is to be done.
#   syntax = "proto2";  option optimize_for = LITE_RUNTIME;
#   import "messages/public/NavigationSDKBase/Location.proto";    paths start at src/
# It gives "messages/<folder>/<Name>.pb.h". Where the package ends in .Impl it also gives the value
# classes, in "messages/<folder>/<Name>.h" and in the package's namespace without Impl. Services
# include only the latter.

find_package(Protobuf REQUIRED)

# add_schemas(target root folder): a library of everything generated from root/folder/**/*.proto.
# Imports and includes are relative to root; schemas of src/ can be imported from anywhere.
function(add_schemas target root folder)
  file(GLOB_RECURSE schemas CONFIGURE_DEPENDS RELATIVE ${root} ${root}/${folder}/*.proto)
  set(into ${PROJECT_BINARY_DIR}/generated)
  set(import_path -I${root} -I${PROJECT_SOURCE_DIR}/src)
  list(REMOVE_DUPLICATES import_path)
  set(sources "")
  foreach(schema ${schemas})
    string(REGEX REPLACE "\\.proto$" "" name ${schema})
    set(made ${into}/${name}.pb.cc ${into}/${name}.pb.h)
    set(wrap "")
    file(STRINGS ${root}/${schema} wrapped REGEX "^package .*\\.Impl;")
    if(wrapped)
      set(wrap DEPENDS wrappers COMMAND wrappers ${into}/${name}.descriptors ${schema} ${into})
      list(APPEND made ${into}/${name}.cpp ${into}/${name}.h)
    endif()
    get_filename_component(place ${into}/${name} DIRECTORY)
    file(MAKE_DIRECTORY ${place})
    add_custom_command(
      OUTPUT ${made} ${into}/${name}.descriptors
      COMMAND protobuf::protoc ${import_path} --cpp_out=${into} --include_imports
              --descriptor_set_out=${into}/${name}.descriptors
              --dependency_out=${into}/${name}.d ${root}/${schema}
      ${wrap}
      DEPENDS ${root}/${schema} protobuf::protoc
      DEPFILE ${into}/${name}.d
      COMMENT "Generating from ${schema}"
      VERBATIM)
    list(APPEND sources ${made})
  endforeach()
  add_library(${target} STATIC EXCLUDE_FROM_ALL ${sources})
  list(FILTER sources EXCLUDE REGEX "\\.h$")
  while(sources) # four at a time: most of the work goes into the headers of protobuf
    list(SUBLIST sources 0 4 batch)
    list(REMOVE_ITEM sources ${batch})
    list(LENGTH sources left)
    join_files(unit ${target}/${left} ${into} ${batch})
    target_sources(${target} PRIVATE ${unit})
  endwhile()
  add_dependencies(generated_sources ${target})
  target_include_directories(${target} SYSTEM PUBLIC ${into})
  target_link_libraries(${target} PUBLIC protobuf::libprotobuf-lite bus)
  target_compile_options(${target} PRIVATE -w)
endfunction()
