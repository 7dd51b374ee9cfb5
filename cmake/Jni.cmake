# The Java development kit in use: JAVA_HOME, JAVAC and the headers of its native interface. The virtual
# machine itself is the host's; the library never links it.
find_program(JAVAC javac HINTS $ENV{JAVA_HOME}/bin REQUIRED)
file(REAL_PATH ${JAVAC} JAVA_HOME)
cmake_path(GET JAVA_HOME PARENT_PATH JAVA_HOME)
cmake_path(GET JAVA_HOME PARENT_PATH JAVA_HOME)

add_library(jni INTERFACE)
target_include_directories(jni SYSTEM INTERFACE ${JAVA_HOME}/include ${JAVA_HOME}/include/linux)
