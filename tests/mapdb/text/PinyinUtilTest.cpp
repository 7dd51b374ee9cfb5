#include <gmock/gmock.h>

#include "mapdb/text/PinyinUtil.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;
using testing::ElementsAre;

constexpr char oneSound[] = "\xE4\xB8\x80", manySounds[] = "\xE4\xB8\x81",
               lastCharacter[] = "\xE9\xBE\xA5";

class PinyinTest : public testing::Test {
 protected:
  PinyinTest() {
    support::writeFile(folder_.path("classes"), support::bytes("07 01 08 02 09"));
    support::writeFile(folder_.path("spellings"), "\xEF\xBB\xBF" + std::string(oneSound) +
                                                      "\tyi \t\n" + "\n" + "ab\n" + manySounds +
                                                      " ding|zheng||dong|\n" + lastCharacter + " ");
    pinyin_ = std::make_unique<PinyinUtil>(folder_.path("classes"), folder_.path("spellings"));
  }

  std::vector<std::string> spell(const std::string& text, int32_t result) const {
    std::vector<std::string> spellings{"old"};
    EXPECT_EQ(pinyin_->GetPinyiStrings(text, spellings), result) << text;
    return spellings;
  }

  support::TemporaryFolder folder_;
  std::unique_ptr<PinyinUtil> pinyin_;
};

TEST_F(PinyinTest, ReadsItsFiles) {
  ASSERT_TRUE(pinyin_->get_pinyin(0x4E01));
  EXPECT_THAT(*pinyin_->get_pinyin(0x4E01), ElementsAre("ding", "zheng", "", "dong"));
  EXPECT_EQ(*pinyin_->getFirstPinyin(0x4E00), "yi");
  EXPECT_FALSE(pinyin_->getFirstPinyin(0x4E02));
  EXPECT_FALSE(pinyin_->getFirstPinyin(0x9FA5));

  EXPECT_EQ(pinyin_->getHomophone(0x4E00), 0x0107);
  EXPECT_EQ(pinyin_->getHomophone(PointerWord{manySounds}), 0x0208);
  for (const int code : {0x4DFF, 0x4E02, 0x9FA6})
    EXPECT_EQ(pinyin_->getHomophone(static_cast<uint16_t>(code)), 0xFFFF);
  EXPECT_EQ(pinyin_->getHomophone(PointerWord{"abc"}), 0xFFFF);

  const PinyinUtil none(folder_.path("missing"), folder_.path("missing"));
  EXPECT_EQ(none.getHomophone(0x4E00), 0xFFFF);
  EXPECT_FALSE(none.get_pinyin(0x4E00));
}

TEST_F(PinyinTest, SpellsTextsByFirstLetters) {
  EXPECT_THAT(spell("A1", 2), ElementsAre("A1", "AY"));
  EXPECT_THAT(spell(std::string(manySounds) + "7" + oneSound, 4),
              ElementsAre("D7Y", "Z7Y", "DQY", "ZQY"));
  EXPECT_THAT(spell("a b", 1), ElementsAre("A B"));
  EXPECT_THAT(spell("-", 0), ElementsAre());
  EXPECT_THAT(spell("a\xC3\xA9", -1), ElementsAre());
  const auto many = spell(std::string(30, '1'), 4096);
  EXPECT_EQ(many.front(), std::string(30, '1'));
  EXPECT_EQ(many.back(), std::string(12, 'Y') + std::string(18, '1'));

  std::string letters = "x";
  pinyin_->getFirstChars(" ", letters);
  EXPECT_EQ(letters, "x ");
  pinyin_->getFirstChars(PointerWord{" "}, letters);
  EXPECT_EQ(letters, "");
}

}  // namespace
