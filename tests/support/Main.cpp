#include <gmock/gmock.h>

#include <clocale>
#include <cstdio>

// What the C library never gives back of "LOCPATH".
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
  return "leak:argz_add_sep";
}

// Every test program begins here. Like a host's virtual machine, it takes the locale of its
// environment.
int main(int argc, char** argv) {
  if (!std::setlocale(LC_ALL, "")) {
    std::puts("there is no such locale");
    return 1;
  }
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
