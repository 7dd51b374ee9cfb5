#include "speech/text/FrontEnd.h"

#include <algorithm>
#include <cctype>
#include <optional>

#include "speech/text/Lexicon.h"
#include "speech/text/PhoneSet.h"

extern "C" void usenglish_init(cst_voice* voice);

namespace Qz::Tts {
namespace {

// Flite's text rules recurse over a token's characters, and no word is as long.
constexpr std::size_t longestToken = 1024;

constexpr cst_synth_module textToSegments[] = {
    {"tokenizer_func", quilfex_tokenization},
    {"textanalysis_func", default_textanalysis},
    {"pos_tagger_func", quilfex_pos},
    {"phrasing_func", default_phrasing},
    {"lexical_insertion_func", quilfex_lexical_insertion},
    {"pause_insertion_func", default_pause_insertion},
    {nullptr, nullptr},
};

// A word and what is dictated for it.
struct Notation {
  std::string word, value;
};

// As the pattern "(.+)<open>(.+)<close>" matches.
std::optional<Notation> splitNotation(std::string_view text, char open, std::string_view close) {
  const std::size_t end = text.rfind(close);
  if (end == std::string_view::npos || end < 3) return {};
  const std::size_t middle = text.rfind(open, end - 2);
  if (middle == std::string_view::npos || middle == 0) return {};
  return Notation{std::string(text.substr(0, middle)),
                  std::string(text.substr(middle + 1, end - middle - 1))};
}

std::optional<Notation> dictatedPhones(std::string_view token) {
  const std::size_t start = token.find('<');
  if (start == std::string_view::npos) return {};
  return splitNotation(token.substr(start + 1), '<', ">>");
}

void addToken(cst_relation* tokens, const std::string& name, const cst_tokenstream& stream) {
  cst_item* const token = relation_append(tokens, nullptr);
  const auto dictated = dictatedPhones(name);
  // The stream has taken the brace behind a tag for punctuation.
  const bool endsInBrace = !dictated && stream.postpunctuation[0] == '}';
  const auto tagged = endsInBrace ? splitNotation(name + '}', '{', "}") : std::nullopt;
  item_set_string(token, "name",
                  (dictated ? dictated->word
                   : tagged ? tagged->word
                            : name)
                      .c_str());
  if (tagged) item_set_string(token, "tag", tagged->value.c_str());
  if (dictated) item_set_string(token, "phones", dictated->value.c_str());
  item_set_string(token, "whitespace", stream.whitespace);
  item_set_string(token, "prepunctuation", stream.prepunctuation);
  item_set_string(token, "punc", stream.postpunctuation + (tagged ? 1 : 0));
  item_set_int(token, "file_pos", stream.file_pos);
  item_set_int(token, "line_number", stream.line_number);
}

const Dictionary& dictionaryOf(const cst_utterance& utterance) {
  return *static_cast<const Dictionary*>(val_userdata(feat_val(utterance.features, "dictionary")));
}

// Short tokens may be abbreviations, such as "Dr", but for these: "Ponce de Leon" is no Delaware.
bool maybeWord(const std::string& token) {
  constexpr std::string_view shortWords[] = {"am", "de", "hi", "mi"};
  return token.size() > 3 || std::ranges::count(shortWords, token) > 0;
}

// Flite has a list of its own of what is a word, and spells the rest: "M C K N I G H T".
// It leaves whole what has its phones.
void pronounceKnownWords(cst_relation* tokens, const Dictionary& dictionary) {
  for (cst_item* token = relation_head(tokens); token; token = item_next(token)) {
    std::string word = item_name(token);
    std::ranges::transform(word, word.begin(), [](unsigned char c) { return std::tolower(c); });
    if (item_feat_present(token, "phones") || item_feat_present(token, "tag") || !maybeWord(word) ||
        dictionary.lookupWord(word).empty())
      continue;
    std::string phones;
    for (const std::string& phone : lex_lookup_quilfex(dictionary, word)) phones += phone + '_';
    item_set_string(token, "phones", phones.c_str());
  }
}

bool isTenToNinetyNine(const cst_item* token) {
  const std::string_view name = token ? item_name(token) : "";
  return name.size() == 2 && name[0] >= '1' && name[0] <= '9' && name[1] >= '0' && name[1] <= '9';
}

// Route 3015 comes as "30 15", in which Flite would spell the first pair: "three zero fifteen".
// It reads in pairs what is marked as an identifier.
void markPairsOfDigits(cst_relation* tokens) {
  for (cst_item* token = relation_head(tokens); token; token = item_next(token))
    if (isTenToNinetyNine(token) && isTenToNinetyNine(item_next(token)))
      item_set_string(token, "nsw", "nide");
}

// Null when the word's token lacks the feature.
const char* ofToken(const cst_item* word, const char* feature) {
  const cst_item* const token = path_to_item(word, "R:Token.parent");
  return token && item_feat_present(token, feature) ? item_feat_string(token, feature) : nullptr;
}

Pronunciation pronounce(const cst_item* word, const Dictionary& dictionary) {
  if (const char* const phones = ofToken(word, "phones")) return splitAt(phones, '_');
  const bool hasTag = dictionary.choosesByPartOfSpeech && item_feat_present(word, "gpos");
  return lex_lookup_quilfex(dictionary, item_name(word),
                            hasTag ? item_feat_string(word, "gpos") : "");
}

void addSyllables(cst_item* word, const Pronunciation& phones, cst_relation* syllables,
                  cst_relation* segments) {
  cst_item* syllable = nullptr;
  for (const std::string& element : phones) {
    if (!syllable) {
      syllable = item_add_daughter(word, relation_append(syllables, nullptr));
      item_set_string(syllable, "stress", "0");
    }
    if (element == ".") {
      syllable = nullptr;
    } else if (isStressMark(element)) {
      item_set_string(syllable, "stress", element.c_str());
    } else {
      cst_item* const segment = relation_append(segments, nullptr);
      item_set_string(segment, "name", element.c_str());
      item_add_daughter(syllable, segment);
    }
  }
}

// In place of Flite's guess at a word's class: the tag that quilfex_pos gave it.
const cst_val* taggedPartOfSpeech(const cst_item* word) {
  return item_feat_present(word, "gpos") ? item_feat(word, "gpos") : val_string_n(0);
}

cst_utterance* voice_postlex(cst_utterance* utterance) { return fliteLexicon().postlex(utterance); }

cst_utterance* renamingPostlex(cst_utterance* utterance) {
  for (cst_item* one = utt_rel_head(voice_postlex(utterance), "Segment"); one;
       one = item_next(one)) {
    const std::string_view name = item_name(one);
    if (name == "!" || name == "hw") item_set_string(one, "name", name == "!" ? "dx" : "w");
  }
  return utterance;
}

Voice makeVoice(const char* name, const Dictionary& dictionary, cst_uttfunc postlex) {
  Voice voice(new_voice());
  usenglish_init(voice.get());
  cst_features* const features = voice->features;
  feat_set_string(features, "name", name);
  feat_set(features, "phoneset", phoneset_val(&quilfex_us_phoneset()));
  feat_set_string(features, "silence", silence);
  feat_set_string(features, "text_whitespace", " \t\n\r");
  feat_set_string(features, "text_prepunctuation", "\"'`({[");
  feat_set_string(features, "text_postpunctuation", "\"'`.,:;!?(){}[]");
  feat_set_string(features, "text_singlecharsymbols", "");
  feat_set(features, "dictionary", userdata_val(&dictionary));
  feat_set(features, "lexicon", lexicon_val(&fliteLexicon()));  // or Flite ends the process
  feat_set_float(features, "int_f0_target_mean", 95);
  feat_set_float(features, "int_f0_target_stddev", 11);
  feat_set_float(features, "duration_stretch", 1.1f);
  feat_set(features, "postlex_func", uttfunc_val(postlex));
  ff_register(voice->ffunctions, "gpos", taggedPartOfSpeech);
  return voice;
}

}  // namespace

Voice register_quilfex_us_vox0(const Dictionary& dictionary) {
  return makeVoice("quilfex_us_vox0", dictionary, voice_postlex);
}

Voice register_quilfex_us(const Dictionary& dictionary) {
  return makeVoice("quilfex_hts", dictionary, renamingPostlex);
}

Utterance flite_synth_text2segs(const std::string& text, cst_voice& voice) {
  Utterance utterance(new_utterance());
  utt_set_input_text(utterance.get(), text.c_str());
  apply_synth_method(utt_init(utterance.get(), &voice), textToSegments);
  return utterance;
}

cst_utterance* quilfex_tokenization(cst_utterance* utterance) {
  cst_relation* const tokens = utt_relation_create(utterance, "Token");
  const auto symbols = [&](const char* name) { return feat_string(utterance->features, name); };
  cst_tokenstream* const stream = ts_open_string(
      utt_input_text(utterance), symbols("text_whitespace"), symbols("text_singlecharsymbols"),
      symbols("text_prepunctuation"), symbols("text_postpunctuation"));
  while (!ts_eof(stream)) {
    const std::string_view name = ts_get(stream);
    if (!name.empty()) addToken(tokens, std::string(name.substr(0, longestToken)), *stream);
  }
  ts_close(stream);
  markPairsOfDigits(tokens);
  pronounceKnownWords(tokens, dictionaryOf(*utterance));
  return utterance;
}

cst_utterance* quilfex_pos(cst_utterance* utterance) {
  for (cst_item* word = utt_rel_head(utterance, "Word"); word; word = item_next(word)) {
    const auto tagged = splitNotation(item_name(word), '{', "}");
    if (tagged) item_set_string(word, "name", tagged->word.c_str());
    const char* const tag = tagged ? tagged->value.c_str() : ofToken(word, "tag");
    for (const char* feature : {"pos", "gpos"}) item_set_string(word, feature, tag ? tag : "NN");
  }
  return utterance;
}

cst_utterance* quilfex_lexical_insertion(cst_utterance* utterance) {
  const Dictionary& dictionary = dictionaryOf(*utterance);
  cst_relation* const syllables = utt_relation_create(utterance, "Syllable");
  cst_relation* const structure = utt_relation_create(utterance, "SylStructure");
  cst_relation* const segments = utt_relation_create(utterance, "Segment");
  for (cst_item* word = utt_rel_head(utterance, "Word"); word; word = item_next(word))
    addSyllables(relation_append(structure, word), pronounce(word, dictionary), syllables,
                 segments);
  return utterance;
}

}  // namespace Qz::Tts
