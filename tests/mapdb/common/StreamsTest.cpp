/*
 * Tests reading and writing below the map files: input streams, handles on sets of files, bit
 * fields, a growing memory block and a file composed in memory. Both stream classes run through
 * one template, so a difference between reading from disk and from memory fails the same checks.
 * The bit streams take the highest bit of a byte first, whereas ReadBits of the input streams and
 * the memory file start at the lowest.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "mapdb/common/BitStream.h"
#include "mapdb/common/CachedInputStream.h"
#include "mapdb/common/FileInputStream.h"
#include "mapdb/common/OrvikMemoryFile.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/files/IoLayer.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

class StreamsTest : public testing::Test {
 protected:
  StreamsTest() { support::writeFile(path, content); }

  // Members are initialised in the order of declaration, so folder has to stand before path, which
  // uses it.
  support::TemporaryFolder folder;
  const std::string path = folder.path("data");
  // The length of 21 is needed because the text has a zero at position 16, where a string built
  // from the literal alone would end.
  const std::string content = std::string("0123456789abcdef\0tail", 21);
};

// Both kinds of streams answer alike.
template <typename Stream>
void readEverything(const std::string& path, const std::string& content) {
  Stream stream;
  EXPECT_EQ(stream.Open(path + "?"), ResultCode::cannotOpen);
  EXPECT_FALSE(stream.IsOpen());
  ASSERT_EQ(stream.Open(path), ResultCode::success);
  EXPECT_EQ(stream.GetFileSize(), content.size());

  char buffer[16];
  size_t copied = 0;
  // Ten bytes are asked for at position 17, where four are left; copied tells the real count. A
  // read that starts at the end fails instead.
  EXPECT_TRUE(stream.Read(buffer, 10, content.size() - 4, &copied)) << "shortened at the end";
  EXPECT_EQ(std::string(buffer, copied), "tail");
  EXPECT_FALSE(stream.Read(buffer, 1, content.size()));
  EXPECT_FALSE(stream.Read(buffer, 0, 0));

  EXPECT_EQ(std::memcmp(stream.ReadBuf(2, 5), "23456", 5), 0);
  EXPECT_EQ(stream.ReadBuf(content.size() - 4, 5), nullptr) << "never shortened";
  // 0xFFFFFFFF + 2 wraps to 1 in 32 bits, so a plain sum would look as if it lay inside the file.
  EXPECT_EQ(stream.ReadBuf(0xFFFFFFFF, 2), nullptr);
  EXPECT_EQ(std::memcmp(stream.ReadBuf(2, 5), "23456", 5), 0) << "after a failure";

  EXPECT_STREQ(stream.ReadString(10), "abcdef");
  EXPECT_EQ(stream.ReadString(17), nullptr) << "no zero before the end";
  EXPECT_EQ(stream.ReadString(content.size()), nullptr);

  uint8_t bits = 0xFF;
  // Reads five bits of byte 1 from bit 3 on, counted from the lowest. 0x31 >> 3 is 6, and the
  // upper bits of the 0xFF set before must be cleared.
  EXPECT_TRUE(stream.ReadBits(&bits, 5, 1, 3));
  EXPECT_EQ(bits, '1' >> 3);
  EXPECT_TRUE(stream.Cache(0, 8));
  // Positions 4 to 7 are in the cached part and 8 to 13 lie behind it.
  EXPECT_TRUE(stream.Read(buffer, 10, 4));
  EXPECT_EQ(std::string(buffer, 10), "456789abcd") << "partly cached";
  stream.Close();
  EXPECT_FALSE(stream.IsOpen());
  EXPECT_EQ(stream.GetFileSize(), 0u);
}

TEST_F(StreamsTest, FilesReadFromDiskAndFromMemoryAlike) {
  readEverything<FileInputStream>(path, content);
  readEverything<FullCacheInputStream>(path, content);
}

TEST_F(StreamsTest, AHandleKeepsThePlaceOfAFileThatCannotBeOpened) {
  IoLayer layer;
  // Streams are numbered in the order of registration. The file that is missing keeps index 1 as a
  // null stream, so the third file stays at index 2.
  for (const char* const name : {"data", "missing", "data"})
    layer.RegisterFile(ORVIK_OPEN_MODE::File, folder.path(name));
  const auto handle = layer.GenHandle();
  ASSERT_TRUE(handle);
  EXPECT_NE(handle->GetIStream(0), nullptr);
  EXPECT_EQ(handle->GetIStream(1), nullptr);
  EXPECT_NE(handle->GetIStream(2), nullptr);
  EXPECT_EQ(handle->GetIStream(3), nullptr);

  support::writeFile(folder.path("missing"), "came later");
  // Passing the old handle takes over its open streams, and the file that could not be opened is
  // tried again.
  const auto next = layer.GenHandle(handle.get());
  EXPECT_EQ(next->GetIStream(0), handle->GetIStream(0)) << "open streams are kept";
  EXPECT_NE(next->GetIStream(1), nullptr);

  std::unique_ptr<InputStream> stream;
  EXPECT_EQ(layer.OpenStream(stream, path, ORVIK_OPEN_MODE::Memory, false),
            ResultCode::notSupported);
}

TEST(BitStreamTest, ReadsTheHighestBitFirstAndNeverPastTheEnd) {
  const std::string bytes = support::bytes("A5 0F");
  BitStream stream;
  stream.SetReadStream(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  EXPECT_EQ(stream.ReadBits(4), 0xAu);
  // The field crosses a byte border: 5 from the end of A5, then 0 from the start of 0F.
  EXPECT_EQ(stream.ReadBits(8), 0x50u);
  EXPECT_EQ(stream.ReadBits(8), 0xFu) << "only four were left";
  EXPECT_EQ(stream.ReadBits(1), 0u);
  stream.SeekRead(7);
  // From bit 7 on come the last bit of A5 and two zeros of 0F: 100, which is 4.
  EXPECT_EQ(stream.ReadBits(3), 4u);
}

TEST(BitStreamTest, WrittenFieldsComeBackAndTheRestIsDropped) {
  uint8_t bytes[12] = {};
  BitStream stream;
  stream.SetWriteStream(bytes, sizeof bytes);
  stream.WriteBits(5, 3);
  EXPECT_EQ(bytes[0], 0xA0);
  const uint16_t numbers[] = {0x1234, 0xFFFF};
  stream.WriteData(numbers, 2);
  stream.WriteDWord(0x89ABCDEF);
  // 3 + 32 + 32 + 32 bits make 99, but twelve bytes hold 96. The lowest three bits are lost, and
  // reading gives the other 29 as a number, hence the shift below.
  stream.WriteDWord(0x12345678);  // three bits have no room
  stream.SetReadStream(bytes, sizeof bytes);
  EXPECT_EQ(stream.ReadBits(3), 5u);
  uint16_t back[2];
  stream.ReadData(back, 2);
  EXPECT_EQ(back[0], 0x1234);
  EXPECT_EQ(back[1], 0xFFFF);
  EXPECT_EQ(stream.ReadDWord(), 0x89ABCDEFu);
  EXPECT_EQ(stream.ReadDWord(), 0x12345678u >> 3);
}

TEST(ByteMemoryBlockTest, GrowsInWholeStepsAndKeepsItsBytes) {
  ByteMemoryBlock block(100);
  uint32_t offset = 7;
  // A request for no bytes still takes one, which is why 199 more bytes then need 200 in all.
  EXPECT_TRUE(block.Allocate(0, offset));
  EXPECT_EQ(offset, 0u);
  EXPECT_EQ(block.GetUsedSize(), 1u);
  EXPECT_EQ(block.GetCapacity(), 100u);
  EXPECT_TRUE(block.Allocate(199, offset));  // just a step is missing: it grows by two
  EXPECT_EQ(block.GetCapacity(), 300u);
  // The sum of the arguments does not fit in 32 bits, and the request is refused.
  EXPECT_FALSE(block.Reserve(0xFFFFFFFF, 10));
  EXPECT_EQ(block.Resize(50), 50u);
  EXPECT_EQ(block.GetUsedSize(), 50u);
}

TEST(OrvikMemoryFileTest, StoresWholeBytesThroughATemporaryFile) {
  const support::TemporaryFolder folder;
  const std::string path = folder.path("file");
  OrvikMemoryFile file(64);
  ASSERT_TRUE(file.WriteToFile(path));
  EXPECT_EQ(support::readFile(path), "");

  EXPECT_TRUE(file.WriteBytes("12345", 5));
  // Only the lowest three bits of 0xFD, 101, are written; once the byte is filled up with zeros it
  // is 5.
  EXPECT_TRUE(file.WriteBitsData(0xFD, 3));
  ASSERT_TRUE(file.WriteToFile(path));
  EXPECT_EQ(support::readFile(path), "12345") << "the last byte is not complete";
  EXPECT_EQ(file.ByteAlign(), 5u);
  EXPECT_EQ(file.ByteAlign(), 0u);
  ASSERT_TRUE(file.WriteToFile(path));
  EXPECT_EQ(support::readFile(path), "12345\x05");

  // SetAlignMode returns the mode it replaces: 1 at first, then 4, so the 5 was stored as 4. Align
  // moves the cursor from 6 to 8.
  EXPECT_EQ(file.SetAlignMode(5), 1u);
  EXPECT_EQ(file.SetAlignMode(5), 4u);
  EXPECT_TRUE(file.Align());
  // The count of 3 includes the closing zero.
  EXPECT_EQ(file.WriteString("ab"), 3);
  EXPECT_TRUE(file.WriteData(1, "xy", 2));
  EXPECT_EQ(file.GetCursorPos(), 11u) << "writing further in front moves nothing";
  // Goes back from 11 to 8, so the number below overwrites the string; its lowest byte comes first
  // and reads as abcd.
  EXPECT_TRUE(file.MoveCursor(3, -1));
  EXPECT_FALSE(file.MoveCursor(100, 1));
  EXPECT_TRUE(file.WriteData(0x64636261));
  ASSERT_TRUE(file.WriteToFile(path));
  EXPECT_EQ(support::readFile(path), std::string("1xy45\x05\0\0abcd", 12));
  EXPECT_FALSE(std::ifstream(path + ".tmp").is_open());
}

}  // namespace
