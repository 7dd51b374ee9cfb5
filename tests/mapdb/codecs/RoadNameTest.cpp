/*
 * Tests the decoding of road names that mix words of a shared vocabulary with words spelled out in
 * the name. The fixture builds the key and header codes, and commonData packs them with the
 * vocabulary into the bytes that a param loads through a file stream. A decoder is then
 * initialised from the param and reads names that the tests encode with the same coders.
 * NameToolkit's decoder works on the same keys but finds the end of a name by a key instead of a
 * header.
 */
#include <gtest/gtest.h>

#include "mapdb/codecs/GroupCoder.h"
#include "mapdb/codecs/HuffmanCoder.h"
#include "mapdb/codecs/LzTrieBytes.h"
#include "mapdb/codecs/RoadName.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/common/FileInputStream.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace Qz::MapDb {
namespace {

using CodeHeader = RoadNameCodecParam::CodeHeader;

// The vocabulary: MAIN 0, ST 1; 2 stands for a word in the name.
std::string vocabulary() {
  // The root is position 0 and M is position 1; its sibling S lies 4 positions further on, at 5.
  // Passing over M passes over one word, MAIN, and so ST gets the number 1.
  return lzTrieBytes(2, {{.hasChild = true},
                         {'M', true, false, 4, 1},
                         {'A', true, false},
                         {'I', true, false},
                         {'N', false, true},
                         {'S', true, false},
                         {'T', false, true}});
}

// Returns just the four-byte length, not the bytes themselves, because the lengths of all tables
// stand before the first table.
std::string sized(const std::string& bytes) {
  std::string out;
  AppendLittle(out, static_cast<uint32_t>(bytes.size()));
  return out;
}

class RoadName : public testing::Test {
 protected:
  RoadName() {
    // -1 is the key that ends a name in the NameToolkit test; road names have a word count in
    // their header and do without it.
    for (const int32_t key : {-1, 0, 1, 2}) keys_.AddData(key, 1);
    keys_.BuildCode(1000, 5, 0.05f);
    for (const CodeHeader& header : {CodeHeader{0, 0}, {2, 0}, {2, 1}, {3, 2}})
      headers_.weights[header] = 1;
    headers_.tree.catchAll = {0xFFFF, 0};
    headers_.BuildTree();
  }

  // What a stream over these bytes answers.
  template <typename Param>
  int64_t load(const std::string& bytes, Param& param, uint64_t position = 0) {
    // The stream is gone when this function returns while param lives on, so a decoder initialised
    // later has to find its tables in param.
    support::writeFile(folder_.path("data"), bytes);
    FileInputStream stream;
    EXPECT_EQ(stream.Open(folder_.path("data")), 0u);
    return param.Load(&stream, position);
  }

  // Sixteen bytes come first: three table lengths and the number 40. The tables follow in the
  // order of their lengths, which has to stay the same in both places.
  std::string commonData() const {
    std::string keys, headers, bits;
    keys_.BuildStream(keys);
    HuffmanDataObject::BuildStream(headers_.tree, headers);
    AppendLittle(bits, uint32_t{40});
    return sized(vocabulary()) + sized(keys) + sized(headers) + bits + vocabulary() + keys +
           headers;
  }

  support::TemporaryFolder folder_;
  GroupCoder keys_;
  HuffmanCoder<CodeHeader> headers_;
};

TEST_F(RoadName, JoinsWordsOfTheVocabularyAndOfTheName) {
  RoadNameCodecParam param;
  const std::string data = commonData();
  // The result counts the bytes from the given position on, so the three bytes of abc are not in
  // it.
  EXPECT_EQ(load("abc" + data, param, 3), static_cast<int64_t>(data.size()));
  EXPECT_EQ(param.GetMaxCodeBytes(), 40u);
  RoadNameDecoder decoder;
  ASSERT_TRUE(decoder.Init(param));

  struct Case {
    CodeHeader header;
    std::vector<int32_t> keys;
    std::vector<std::string> literals;
    const char* text;
  };
  // The header holds the number of words and a mask of the gaps, lowest bit first, in which a set
  // bit means a hyphen. For {3, 2} the mask is binary 10: a space in the first gap and a hyphen in
  // the second, giving ST X-ST.
  const Case cases[] = {{{0, 0}, {}, {}, ""},
                        {{2, 0}, {0, 1}, {}, "MAIN ST"},
                        {{2, 1}, {2, 2}, {"ANNA", "LENA"}, "ANNA-LENA"},
                        {{3, 2}, {1, 2, 1}, {"X"}, "ST X-ST"}};
  for (const Case& test : cases) {
    BitWriter out;
    // Three bits in front make the name start inside a byte.
    out.write(0, 3);
    HuffmanEncoder(headers_.tree).ToBits(test.header, out);
    // All keys come before the first spelled word, and each key 2 takes the next of those words.
    for (const int32_t key : test.keys) keys_.ToBits(key, out);
    for (const std::string& word : test.literals) VString(word).ToBits(out);
    BitSpan in(out.bytes());
    in.skip(3);
    std::string text = "old";
    // BitSize leaves the span where it is, so Decode can start from the same bit.
    EXPECT_EQ(decoder.BitSize(in), out.position() - 3);
    EXPECT_TRUE(decoder.Decode(in, text));
    EXPECT_EQ(text, test.text);
    EXPECT_EQ(in.position(), out.position());
    support::feedDamaged(out.bytes(), [&decoder](const std::string& damaged) {
      std::string any;
      BitSpan name(damaged);
      decoder.BitSize(name);
      decoder.Decode(name, any);
    });
  }
}

TEST_F(RoadName, NeedsItsTables) {
  RoadNameCodecParam param;
  // Sixteen zero bytes are three tables of length zero. Load and Init accept them, and the missing
  // tables show up when a name is read.
  EXPECT_EQ(load(std::string(16, '\0'), param), 16);
  RoadNameDecoder decoder;
  EXPECT_TRUE(decoder.Init(param));
  const std::string data(8, '\0');
  BitSpan in(data);
  std::string text;
  EXPECT_EQ(decoder.BitSize(in), BitSpan::noSize);
  EXPECT_FALSE(decoder.Decode(in, text));

  const std::string whole = commonData();
  // The missing byte belongs to the header table, which is last. The vocabulary before it is
  // complete, yet the param holds none of it after the failures.
  EXPECT_EQ(load(whole.substr(0, whole.size() - 1), param), -1);
  EXPECT_EQ(load("short", param), -1);
  EXPECT_EQ(param.GetWordTrieResource().length(), 0u);
}

TEST_F(RoadName, TheNameToolkitReadsWordsUpToTheEndingKey) {
  std::string keys;
  keys_.BuildStream(keys);
  std::string most;
  AppendLittle(most, uint32_t{200});
  NameToolkit::CoderParam param;
  EXPECT_EQ(load(most + sized(vocabulary()) + sized(keys) + vocabulary() + keys, param),
            static_cast<int64_t>(12 + vocabulary().size() + keys.size()));
  NameToolkit::Decoder decoder;
  ASSERT_TRUE(decoder.Init(param));

  BitWriter out;
  keys_.ToBits(0, out);
  keys_.ToBits(2, out);
  // Here a spelled word follows its own key directly, unlike in road names, where it waits until
  // all keys are written.
  VString("X").ToBits(out);
  keys_.ToBits(-1, out);
  BitSpan in(out.bytes());
  std::string text;
  EXPECT_EQ(decoder.BitSize(in), out.position());
  EXPECT_TRUE(decoder.Decode(in, text));
  EXPECT_EQ(text, "MAIN X");
  EXPECT_FALSE(decoder.Decode(in, text));  // nothing is left

  // With a limit of 0 a name counts as empty: Decode succeeds, clears the text and reads no bits.
  param.maxBits = 0;
  ASSERT_TRUE(decoder.Init(param));
  BitSpan again(out.bytes());
  EXPECT_TRUE(decoder.Decode(again, text));
  EXPECT_EQ(text, "");
  EXPECT_EQ(again.position(), 0u);
}

// Keys of a table with one value take no bits: a name of them would never end.
TEST_F(RoadName, RefusesNamesWithoutAnEnd) {
  GroupCoder one;
  // Only key 0 is added, so the key -1 that would end the name is not in the table.
  one.AddData(0, 1);
  one.BuildCode(1000, 5, 0.05f);
  std::string keys, most;
  one.BuildStream(keys);
  AppendLittle(most, uint32_t{200});
  NameToolkit::CoderParam param;
  load(most + sized(vocabulary()) + sized(keys) + vocabulary() + keys, param);
  NameToolkit::Decoder decoder;
  ASSERT_TRUE(decoder.Init(param));
  const std::string data(4, '\0');
  BitSpan in(data);
  std::string text;
  EXPECT_FALSE(decoder.Decode(in, text));
}

}  // namespace
}  // namespace Qz::MapDb
