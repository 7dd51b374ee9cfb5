/*
 * Runs the real protoc and the wrapper generator on small schemas in a temporary folder, and
 * checks the header that comes out or the complaint on refusal. One accepted schema comes first,
 * so the refusals can not be put down to the package or the command.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "support/TemporaryFolder.h"

namespace {

// The result of the generator for a schema with this text, or what it complained about.
std::string generate(const std::string& package, const std::string& message) {
  // Declared first, so the folder outlives the commands and the reading of their results.
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("Some.proto"),
                     "syntax = \"proto2\"; package " + package + "; " + message);
  const std::string protoc = PROTOC " --include_imports --descriptor_set_out=set Some.proto";
  // PROTOC and WRAPPERS must be string literals from the build, as they are joined to their
  // neighbours. The redirection covers the generator alone, not the messages of protoc.
  const std::string command =
      "cd " + folder.path() + " && " + protoc + " && " WRAPPERS " set Some.proto . 2>complaint";
  return std::system(command.c_str()) == 0 ? support::readFile(folder.path("Some.h"))
                                           : support::readFile(folder.path("complaint"));
}

TEST(Generator, RefusesWhatValueClassesDoNotKnow) {
  EXPECT_THAT(generate("A.Impl", "message M { repeated int32 F = 1; }"),
              testing::HasSubstr("M& appendF(int value);"));
  const char* const unknown[] = {
      "message M { repeated double F = 1; }",   "message M { repeated bytes F = 1; }",
      "message M { map<int32, int32> F = 1; }", "message M { oneof O { int32 F = 1; } }",
      "message M { message Inner {} }",         "message M { extensions 4 to 9; }",
  };
  for (const char* const message : unknown) {
    EXPECT_THAT(generate("A.Impl", message), testing::StartsWith("wrappers: A.Impl.M")) << message;
  }
  // The same kind of message in a package without Impl has no value classes.
  EXPECT_EQ(generate("A", "message M {}"), "wrappers: Some.proto has no value classes\n");
}

}  // namespace
