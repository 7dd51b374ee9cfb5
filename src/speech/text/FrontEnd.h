#pragma once

#include <flite/flite.h>

#include <memory>
#include <string>

#include "speech/text/Dictionary.h"

// From English text to phones in syllables, words and phrases: Flite, with our own steps for
// tokens, parts of speech and pronunciation. A text may dictate either:
//
//   <hello<hh_ax_0_._l_ow_1>>    read{VBD}
//
// A voice and its utterances belong to one thread at a time.
namespace Qz::Tts {

struct FliteDeleter {
  void operator()(cst_voice* voice) const { delete_voice(voice); }
  void operator()(cst_utterance* utterance) const { delete_utterance(utterance); }
};
using Voice = std::unique_ptr<cst_voice, FliteDeleter>;
using Utterance = std::unique_ptr<cst_utterance, FliteDeleter>;

// The dictionary outlives the voice, and the voice its utterances.
Voice register_quilfex_us_vox0(const Dictionary& dictionary);
// The same, with post-lexical rules that leave no "!" and no "hw".
Voice register_quilfex_us(const Dictionary& dictionary);

// Its "Segment" relation starts with a pause and has one behind each phrase.
Utterance flite_synth_text2segs(const std::string& text, cst_voice& voice);

cst_utterance* quilfex_tokenization(cst_utterance* utterance);
cst_utterance* quilfex_pos(cst_utterance* utterance);
cst_utterance* quilfex_lexical_insertion(cst_utterance* utterance);

}  // namespace Qz::Tts
