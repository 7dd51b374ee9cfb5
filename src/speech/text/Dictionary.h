#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "speech/text/Pronunciation.h"

namespace Qz::Tts {

// The pronunciation dictionary, searched in the bytes of its file. Those are entries in the order
// of their words, written in the codes of DictionaryCodes.h:
//
//   word FF  tags FF phones  [FF  tags FF phones]...  00
//
// A damaged file finds fewer words. Any number of threads may search it.
class Dictionary {
 public:
  struct Reading {
    std::vector<std::string_view> partsOfSpeech;
    Pronunciation phones;
  };

  explicit Dictionary(std::string file = {}) : file_(std::move(file)) {}

  // Empty for an unknown word.
  std::vector<Reading> lookupWord(std::string_view word) const;

  // How the front end uses it; set before the first text.
  bool choosesByPartOfSpeech = false;
  // Says an unknown word in place of the letter-to-sound rules.
  std::function<Pronunciation(const std::string&)> fallback;
  // Hears of each word that is neither built in nor in the file.
  std::function<void(const std::string&)> onUnknownWord;

 private:
  std::string file_;
};

}  // namespace Qz::Tts
