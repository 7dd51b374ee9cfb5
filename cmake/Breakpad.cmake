# The Breakpad client, which writes a minidump when the process crashes: built from the source below
# BREAKPAD_ROOT, by default what scripts/setup has fetched.
set(BREAKPAD_ROOT "$ENV{BREAKPAD_ROOT}" CACHE PATH "source of Breakpad; empty: the fetched one")

# Prints what a dump holds; for the tests.
find_program(MINIDUMP_STACKWALK minidump_stackwalk
             HINTS ${PROJECT_SOURCE_DIR}/build/deps/minidump/bin/linux-x64)

function(add_breakpad_client)
  set(root "${BREAKPAD_ROOT}")
  if(NOT root)
    set(root ${PROJECT_SOURCE_DIR}/build/deps/minidump/deps/breakpad)
  endif()
  if(NOT EXISTS ${root}/src/client/linux/handler/exception_handler.cc)
    message(FATAL_ERROR "No Breakpad source in ${root}: run scripts/setup, or set BREAKPAD_ROOT")
  endif()

  file(GLOB sources
    ${root}/src/client/minidump_file_writer.cc
    ${root}/src/client/linux/crash_generation/*.cc
    ${root}/src/client/linux/dump_writer_common/*.cc
    ${root}/src/client/linux/handler/*.cc
    ${root}/src/client/linux/log/*.cc
    ${root}/src/client/linux/microdump_writer/*.cc
    ${root}/src/client/linux/minidump_writer/*.cc
    ${root}/src/common/convert_UTF.cc
    ${root}/src/common/md5.cc
    ${root}/src/common/string_conversion.cc
    ${root}/src/common/linux/elf_core_dump.cc
    ${root}/src/common/linux/elfutils.cc
    ${root}/src/common/linux/file_id.cc
    ${root}/src/common/linux/guid_creator.cc
    ${root}/src/common/linux/linux_libc_support.cc
    ${root}/src/common/linux/memory_mapped_file.cc
    ${root}/src/common/linux/safe_readlink.cc)
  list(FILTER sources EXCLUDE REGEX "unittest")

  add_library(breakpad_client STATIC ${sources})
  # The system call support lies beside the package's copy, and below src/ in a checkout.
  target_include_directories(breakpad_client SYSTEM PUBLIC ${root}/src ${root}/..)
  target_compile_options(breakpad_client PRIVATE -w)
  target_compile_definitions(breakpad_client PRIVATE HAVE_GETCONTEXT)
  # Without -w, an optimising linker would compile it again and warn.
  set_target_properties(breakpad_client PROPERTIES COMPILE_WARNING_AS_ERROR OFF
                        INTERPROCEDURAL_OPTIMIZATION OFF)
endfunction()
add_breakpad_client()
