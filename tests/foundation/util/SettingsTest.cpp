/*
 * Checks the settings store, one shared instance that keeps key and value pairs in a JSON file
 * below the cache path. The tests put a file in place first and reach for the instance afterwards;
 * ReleaseInstance drops it, so that the next access loads the file anew. This is how they tell
 * what reached the disk from what is held in memory. The fixture points both the cache and the
 * shipped resources to one temporary folder.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "platform/Log.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::Common::SecretSettingFileHelper;
using Qz::Foundation::SimpleFileSystem;
using support::readFile;
using support::writeFile;

class Settings : public testing::Test {
 protected:
  Settings() {
    SimpleFileSystem::SetDataCachePath(folder_.path("cache"));
    SimpleFileSystem::SetDataStoragePath(folder_.path("assets"));
  }

  // The start value marks a missing key: GetValue has to leave it alone when it finds nothing, and
  // its result has to agree. No test may store the text "none" itself.
  static std::string get(const std::string& key) {
    std::string value = "none";
    const bool found = SecretSettingFileHelper::GetInstance()->GetValue(key, value);
    EXPECT_EQ(found, value != "none");
    return value;
  }

  support::TemporaryFolder folder_;
  const std::string file_ = folder_.path("cache/config/secretSettings.json");
  const std::string shipped_ = folder_.path("assets/secretSettings.json");
};

TEST_F(Settings, AnEmptyFileIsSeededFromTheResources) {
  writeFile(shipped_, R"({"EnableLog":"1"})");
  // A file of 100 zero bytes counts as empty, just like one of no length.
  for (const size_t zeros : {0, 100}) {
    writeFile(file_, std::string(zeros, '\0'));
    SecretSettingFileHelper::ReleaseInstance();
    // The key is found although its case differs from the shipped "EnableLog".
    EXPECT_EQ(get("enablelog"), "1");
    EXPECT_EQ(readFile(file_), readFile(shipped_));
  }
  EXPECT_EQ(SecretSettingFileHelper::GetInstance(), SecretSettingFileHelper::GetInstance());
}

TEST_F(Settings, AFileWithATypingErrorIsNeitherSeededNorReplaced) {
  writeFile(shipped_, R"({"EnableLog":"1"})");
  std::string logged;
  Qz::Platform::setLogHook(
      [&](auto, const std::string&, const std::string& text) { logged = text; });
  // What comes before the error decides: a complete object followed by junk still gives its "Map",
  // while an error inside the object loses "Map" too, though it stands before the fault.
  for (const auto& [text, map] : {std::pair("{half", "none"),
                                  {R"({"Map":"here"}, "A":"a", "B":"b"})", "here"},
                                  {R"({"Map":"here", "A" "a"})", "none"}}) {
    writeFile(file_, text);
    SecretSettingFileHelper::ReleaseInstance();
    // The first "none" shows that the shipped EnableLog was not taken over.
    EXPECT_EQ(get("EnableLog") + get("Map"), std::string("none") + map);
    // Emptying the text makes each round prove its own message.
    EXPECT_THAT(std::exchange(logged, ""), testing::HasSubstr(file_));
    EXPECT_TRUE(SecretSettingFileHelper::GetInstance()->SetValue("A", "x"));
    EXPECT_EQ(get("A"), "x");
    EXPECT_EQ(readFile(file_), text);
  }
  // The hook refers to a local string, so it has to go before the test returns.
  Qz::Platform::setLogHook({});
}

TEST_F(Settings, AChangeKeepsEverythingElse) {
  writeFile(file_, R"({"A":"1","Number":2,"B":"3"})");
  // A JSON number is not handed out as a value, but it stays in the file.
  EXPECT_EQ(get("Number"), "none");
  const auto settings = SecretSettingFileHelper::GetInstance();
  // "a" takes the place of "A" and brings its own spelling; the order of the entries stays.
  settings->SetValue("a", "x");
  settings->SetValue("Number", "y");
  settings->SetValue("C", "\"z\"");
  const std::string expected =
      "{\n\t\"a\":\t\"x\",\n\t\"Number\":\t\"y\",\n\t\"B\":\t\"3\",\n\t\"C\":\t\"\\\"z\\\"\"\n}";
  EXPECT_EQ(readFile(file_), expected);

  SecretSettingFileHelper::ReleaseInstance();
  EXPECT_EQ(get("Number") + get("C"), "y\"z\"");
}

TEST_F(Settings, JsonThatIsNoObjectTakesNoValues) {
  writeFile(file_, "[1]");
  EXPECT_FALSE(SecretSettingFileHelper::GetInstance()->SetValue("A", "b"));
  EXPECT_EQ(get("A"), "none");
  EXPECT_EQ(readFile(file_), "[1]");
}

TEST_F(Settings, AFileThatCantBeWrittenKeepsItsOldContent) {
  writeFile(file_, R"({"A":"1"})");
  // A folder of that name makes the write fail; the new value then lives in memory alone, and
  // SetValue still returns true.
  std::filesystem::create_directory(file_ + ".new");  // where the next content is written first
  EXPECT_TRUE(SecretSettingFileHelper::GetInstance()->SetValue("A", "2"));
  EXPECT_EQ(get("A"), "2");
  EXPECT_EQ(readFile(file_), R"({"A":"1"})");
}

TEST_F(Settings, AFileKeepsItsPermissionsAndAReadOnlyOneItsContent) {
  using std::filesystem::perms;
  // Putting a new file in place of the old needs no write permission on the old one, so both the
  // mode and the refusal at 0444 have to be checked apart.
  for (const auto& [mode, kept] : {std::pair(0600, "2"), std::pair(0444, "1")}) {
    writeFile(file_, R"({"A":"1"})");
    std::filesystem::permissions(file_, perms(mode));
    SecretSettingFileHelper::GetInstance()->SetValue("A", "2");
    SecretSettingFileHelper::ReleaseInstance();
    EXPECT_EQ(get("A"), kept);
    EXPECT_EQ(std::filesystem::status(file_).permissions(), perms(mode));
  }
}

TEST_F(Settings, AFileThatCantBeReadIsNeitherSeededNorReplaced) {
  writeFile(shipped_, R"({"EnableLog":"1"})");
  std::filesystem::create_directories(folder_.path("cache/config"));
  std::filesystem::create_symlink(file_, file_);  // not even the superuser can read it
  EXPECT_TRUE(SecretSettingFileHelper::GetInstance()->SetValue("A", "b"));
  // "b" comes from memory and "1" from the shipped file, whose values serve without being written.
  EXPECT_EQ(get("A") + get("EnableLog"), "b1");
  EXPECT_TRUE(std::filesystem::is_symlink(file_));
}

}  // namespace
