#pragma once

#include <map>
#include <string>
#include <vector>

namespace voice {

struct Reading {
  std::string partOfSpeech;  // a tag of the dictionary, or empty
  std::string phones;        // with blanks between: "l eh f t 1"
};
using Words = std::map<std::string, std::vector<Reading>>;

// From Festival's lines: ("close" v (((k l ow z) 1)))
Words readFestivalDictionary(const std::string& text);

// The bytes of "quilfex.dict", in as few codes as there can be. What they can't spell is left out.
std::string writeDictionary(const Words& words);

}  // namespace voice
