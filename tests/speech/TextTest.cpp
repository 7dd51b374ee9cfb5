#include <gmock/gmock.h>

#include <random>

#include "speech/text/FrontEnd.h"
#include "speech/text/Labels.h"
#include "speech/text/Lexicon.h"
#include "support/Bytes.h"
#include "voice/DictionaryWriter.h"

namespace {

using namespace Qz::Tts;
using support::bytes;

std::string joined(const Pronunciation& phones) {
  std::string text;
  for (const std::string& phone : phones) text += (text.empty() ? "" : " ") + phone;
  return text;
}

// a; cab as "ca" "b"; use as a noun and as a verb, with a mark before its end.
const std::string threeWords = bytes(
    "04 ff ff 34 00  47 05 ff ff 09 1c 01 2f 00  6c 08 ff 0c ff 18 2d 68 ff 1a 1e ff 18 2d 7f ff "
    "00");

TEST(Lexicon, AsksAdditionsThenTheDictionaryThenTheLetters) {
  const Dictionary dictionary(threeWords);
  const struct {
    const char *word, *partOfSpeech, *phones;
  } cases[] = {
      {"a", "", "ax 0 ."},        {"cab", "", "k ae b 1"},        {"use", "", "y uw s 1"},
      {"use", "VBP", "y uw z 1"}, {"use", "JJ", "y uw s 1"},      {",", "", ""},
      {"@", "", "ae t 1 ."},      {"$", "", "d aa l 1 . er 0 ."}, {"bat", "", "b ae t 1 ."},
  };
  for (const auto& c : cases)
    EXPECT_EQ(joined(lex_lookup_quilfex(dictionary, c.word, c.partOfSpeech)), c.phones) << c.word;
  for (const char* unknown : {"", "'", "ca", "cabs", "zz"})
    EXPECT_TRUE(dictionary.lookupWord(unknown).empty()) << unknown;
}

TEST(Lexicon, HandsUnknownWordsToItsHooks) {
  Dictionary dictionary(threeWords);
  Pronunciation unknown, said;
  dictionary.onUnknownWord = [&](const std::string& word) { unknown.push_back(word); };
  dictionary.fallback = [](const std::string&) { return Pronunciation{"m"}; };
  for (const char* word : {"@", "cab", "bat"}) said = lex_lookup_quilfex(dictionary, word);
  EXPECT_EQ(joined(unknown), "bat");
  EXPECT_EQ(joined(said), "m");
}

TEST(Dictionary, FindsEachWordThatWasWritten) {
  voice::Words words = voice::readFestivalDictionary(
      "MNCL\n(\"nation\" n (((n ey) 1) ((sh ax n) 0)))\n(\"R2\" nil (((aa r) 1)))\n");
  for (std::size_t i = 1; i < 300; ++i)
    words[std::string(1 + i % 13, static_cast<char>('a' + i % 26)) + 'e'] = {{"", "iy 1"}};
  const Dictionary dictionary(voice::writeDictionary(words));
  for (const auto& [word, readings] : words) {
    const auto found = dictionary.lookupWord(word);
    ASSERT_EQ(found.size(), word == "R2" ? 0u : 1u) << word;
    if (found.empty()) continue;
    EXPECT_EQ(joined(found[0].phones), readings[0].phones);
  }
  EXPECT_EQ(joined(dictionary.lookupWord("nation")[0].phones), "n ey 1 . sh ax n 0");
  EXPECT_THAT(dictionary.lookupWord("nation")[0].partsOfSpeech, testing::ElementsAre("NN"));
}

TEST(Dictionary, SurvivesDamage) {
  support::feedDamaged(threeWords, [](const std::string& file) {
    for (const char* word : {"", "a", "cab", "use", "zz"}) Dictionary(file).lookupWord(word);
  });
}

TEST(Syllables, EndWhereSonorityStartsToRise) {
  EXPECT_EQ(joined(syllabify_by_sonority({"ax0", "s", "t", "r", "ey1"})), "ax s 0 . t r ey 1 .");
  EXPECT_EQ(joined(syllabify_by_sonority({"ae1", "n", "d", "iy0"})), "ae n d 1 . iy 0 .");
  EXPECT_EQ(joined(syllabify_by_sonority({"k"})), "k 0 .");
}

class FrontEnd : public testing::Test {
 protected:
  std::vector<std::string> labels(const std::string& text) {
    return createLabels(*flite_synth_text2segs(text, *voice_));
  }
  static std::string segments(const cst_utterance& utterance) {
    Pronunciation names;
    for (auto* one = utt_rel_head(&utterance, "Segment"); one; one = item_next(one))
      names.emplace_back(item_name(one));
    return joined(names);
  }

  Dictionary dictionary_{threeWords};
  const Voice voice_ = register_quilfex_us_vox0(dictionary_);
};

TEST_F(FrontEnd, TurnsTextIntoPhones) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "pau"},
      {" , ", "pau"},
      {"a Cab.", "pau ax k ae b pau"},
      {"6", "pau s ih k s pau"},
      {"route 10 10", "pau r uw t t eh n t eh n pau"},
      {"<hello<hh_ax_1_._l_ow_1>> cab", "pau hh ax l ow k ae b pau"},
      {"<x<a__b>>", "pau a b pau"},
      {"use{VB} cab", "pau y uw s k ae b pau"},
  };
  for (const auto& [text, phones] : cases)
    EXPECT_EQ(segments(*flite_synth_text2segs(text, *voice_)), phones) << text;
}

TEST_F(FrontEnd, SpellsNoWordOfTheDictionary) {
  dictionary_ = Dictionary(voice::writeDictionary(
      voice::readFestivalDictionary("MNCL\n(\"de\" nil (((d ey) 1)))\n(\"dr\" nil (((d) 0)))\n"
                                    "(\"mcknight\" nil (((m ax k) 0) ((n ay t) 1)))\n")));
  const std::pair<const char*, const char*> cases[] = {
      {"McKnight", "pau m ax k n ay t pau"},
      {"PONCE DE LEON", "pau p aa n s d ey l eh aa n pau"},
      {"McKnight Dr.", "pau m ax k n ay t d r ay v pau"},
  };
  for (const auto& [text, phones] : cases)
    EXPECT_EQ(segments(*flite_synth_text2segs(text, *voice_)), phones) << text;
}

TEST_F(FrontEnd, TakesAPartOfSpeechFromBraces) {
  const Utterance utterance = flite_synth_text2segs("cab cab", *voice_);
  const cst_item* const word = utt_rel_head(utterance.get(), "Word");
  item_set_string(word, "name", "read{VBD}");
  quilfex_pos(utterance.get());
  EXPECT_STREQ(item_name(word), "read");
  EXPECT_STREQ(ffeature_string(word, "gpos"), "VBD");
  EXPECT_STREQ(ffeature_string(word, "n.pos"), "NN");

  dictionary_.choosesByPartOfSpeech = true;
  EXPECT_EQ(segments(*flite_synth_text2segs("use{VB} use", *voice_)), "pau y uw z y uw s pau");
}

TEST_F(FrontEnd, OtherVoiceRenamesPhonesAfterTheLexicon) {
  const Voice voice = register_quilfex_us(dictionary_);
  const Utterance utterance = flite_synth_text2segs("<what<hw_aa_!_ax>>", *voice);
  val_uttfunc(feat_val(voice->features, "postlex_func"))(utterance.get());
  EXPECT_EQ(segments(*utterance), "pau w aa dx ax pau");
}

TEST_F(FrontEnd, LabelsTellTheContextOfEachPhone) {
  // Two phrases: [ax . b aw t1] [k ae b1] | [y uw s1]
  const auto lines = labels("<about<ax_0_._b_aw_t_1>> cab; use");
  ASSERT_EQ(lines.size(), 13u);
  EXPECT_EQ(lines[0],
            "x^x-pau+ax=b@x_x/A:0_0_0/B:x-x-x@x-x&x-x#x-x$x-x!x-x;x-x|x/C:0+0+1/D:0_0"
            "/E:x+x@x+x&x+x#x+x/F:NN_2/G:0_0/H:x=x@1=0|0/I:3=2/J:0+0-0");
  EXPECT_EQ(lines[3],
            "ax^b-aw+t=k@2_2/A:0_0_1/B:1-0-3@2-1&2-2#1-2$1-1!1-0;1-0|aw/C:1+0+3/D:0_0"
            "/E:NN+2@1+2&1+0#0+1/F:NN_1/G:0_0/H:3=2@1=0|0/I:1=1/J:0+0-0");
  EXPECT_EQ(lines[8],
            "ae^b-pau+y=uw@x_x/A:1_0_3/B:x-x-x@x-x&x-x#x-x$x-x!x-x;x-x|x/C:1+0+3/D:NN_1"
            "/E:x+x@x+x&x+x#x+x/F:NN_1/G:3_2/H:x=x@1=0|0/I:1=1/J:0+0-0");
  EXPECT_EQ(lines[11],
            "y^uw-s+pau=x@3_1/A:1_0_3/B:1-0-3@1-1&1-1#1-1$1-1!0-0;0-0|uw/C:0+0+0/D:NN_1"
            "/E:NN+1@1+1&1+0#0+0/F:0_0/G:3_2/H:1=1@2=-1|0/I:0=0/J:0+0-0");
}

TEST_F(FrontEnd, SurvivesAnyText) {
  const std::string pieces[] = {"<",
                                ">>",
                                "_",
                                ".",
                                "1",
                                "0",
                                " ",
                                "-",
                                "$",
                                "%",
                                "/",
                                ":",
                                "'",
                                "{",
                                "}",
                                "st",
                                "Dr",
                                "IV",
                                "e",
                                "\xc3\xb1",
                                "\xff",
                                "1,000",
                                "2nd",
                                "\"",
                                "'s",
                                std::string(20, '7'),
                                std::string(20, 'k')};
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    std::string text;
    for (auto left = random() % 9; left > 0; --left) text += pieces[random() % std::size(pieces)];
    EXPECT_FALSE(labels(text).empty()) << text;
  }
}

}  // namespace
