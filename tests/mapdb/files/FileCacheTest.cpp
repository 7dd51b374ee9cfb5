/*
 * Checks a page cache over a file: which requests cause a read, which page leaves first, what lies
 * past the end of the file, and how long returned pointers stay good. The fixture writes 10000
 * known bytes and reads them through a stream that counts its calls, so a test can tell a hit from
 * a read. Evicted memory goes by way of RetiredBuffers, which the cache shares with the holds.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "mapdb/common/FileInputStream.h"
#include "mapdb/files/FileCache.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

class CountedStream : public FileInputStream {
 public:
  bool Read(void* buffer, size_t length, uint64_t offset, size_t* copied) override {
    ++reads;
    return FileInputStream::Read(buffer, length, offset, copied);
  }
  int reads = 0;
};

class FileCacheTest : public testing::Test {
 protected:
  FileCacheTest() {
    // The pattern repeats after 251 bytes, which does not divide a page of 1024, so a wrong page
    // shows: byte 1024 is 20, not 0.
    for (int i = 0; i < 10000; ++i) content += static_cast<char>(i % 251);
    support::writeFile(folder.path("data"), content);
    stream.Open(folder.path("data"));
  }

  const uint8_t* get(uint64_t offset, size_t length) {
    return cache.GetRawData(stream, 0, offset, length);
  }
  bool finds(size_t offset, size_t length) {
    const uint8_t* const bytes = get(offset, length);
    return bytes && std::memcmp(bytes, &content[offset], length) == 0;
  }

  support::TemporaryFolder folder;
  std::string content;
  CountedStream stream;
  // Must stay declared before cache, which is built with it and has to be destroyed first.
  RetiredBuffers retired;
  FileCache cache{retired, 1024};
};

TEST_F(FileCacheTest, PagesAreReadOnceAndLeaveByAge) {
  cache.SetCacheSize(2500);
  EXPECT_EQ(cache.GetCacheSize(), 2048u);
  EXPECT_TRUE(finds(100, 100));
  EXPECT_EQ(get(150, 10), get(100, 100) + 50) << "a pointer into the page";
  EXPECT_TRUE(finds(924, 100)) << "up to the page's end";
  EXPECT_EQ(stream.reads, 1);
  EXPECT_TRUE(finds(1000, 100)) << "across pages";
  EXPECT_EQ(stream.reads, 2);
  // Makes page 0 the more recently used one, so offset 3000, in page 2, pushes out page 1.
  EXPECT_TRUE(finds(0, 10));
  EXPECT_TRUE(finds(3000, 10));  // page 1 goes
  EXPECT_TRUE(finds(0, 10));
  EXPECT_EQ(stream.reads, 3);
  EXPECT_TRUE(finds(1500, 10));
  EXPECT_EQ(stream.reads, 4);
  EXPECT_TRUE(finds(500, 5000)) << "larger than the cache";
  cache.SetCacheSize(1024);
  EXPECT_EQ(cache.GetBytesHeld(), 1024u);
}

TEST_F(FileCacheTest, BehindTheEndOfTheFileLieZeros) {
  for (const size_t capacity : {0, 4096}) {
    cache.SetCacheSize(capacity);
    // Ten bytes are left in the file, so the other 4086 must be zeros, even with a capacity of 0.
    const uint8_t* const tail = get(content.size() - 10, 4096);
    ASSERT_TRUE(tail);
    EXPECT_EQ(std::string(tail, tail + 4096),
              content.substr(content.size() - 10) + std::string(4086, 0));
    EXPECT_EQ(get(content.size(), 1), nullptr);
    EXPECT_EQ(get(5, size_t{1} << 31), nullptr);
  }
}

TEST_F(FileCacheTest, HeldBytesOutliveTheirPage) {
  cache.SetCacheSize(1024);
  const uint64_t generation = retired.generation();
  {
    const RetiredBuffers::Hold hold(retired);
    const uint8_t* const page = get(0, 100);
    const uint8_t* const across = get(1000, 100);
    // With room for a single page, these two requests push out what page and across were read
    // from.
    EXPECT_TRUE(finds(5000, 100));
    EXPECT_TRUE(finds(3000, 100));
    EXPECT_EQ(std::memcmp(page, &content[0], 100), 0);
    EXPECT_EQ(std::memcmp(across, &content[1000], 100), 0);
  }
  EXPECT_NE(retired.generation(), generation);
}

}  // namespace
