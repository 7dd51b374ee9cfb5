#pragma once

#include <flite/flite.h>

#include <string>
#include <string_view>

#include "speech/text/Dictionary.h"

namespace Qz::Tts {

// How a word is said: by the built-in additions, else by the dictionary, else by letter-to-sound
// rules. Of several readings it takes the first for the part of speech, else the first.
Pronunciation lex_lookup_quilfex(const Dictionary& dictionary, const std::string& word,
                                 std::string_view partOfSpeech = {});

// Flite's own lexicon. It holds the letter-to-sound rules, and Flite's text rules ask it what is
// a word.
const cst_lexicon& fliteLexicon();

}  // namespace Qz::Tts
