#include "speech/text/Dictionary.h"

#include <algorithm>

#include "speech/text/DictionaryCodes.h"

namespace Qz::Tts {
namespace {

std::string_view takeField(std::string_view& entry) {
  const std::string_view field = entry.substr(0, entry.find(fieldEnd));
  entry.remove_prefix(std::min(entry.size(), field.size() + 1));
  return field;
}

std::string takeWord(std::string_view& entry) {
  std::string word;
  for (const unsigned char code : takeField(entry)) word += wordPieces[code];
  return word;
}

std::vector<Dictionary::Reading> readings(std::string_view entry) {
  std::vector<Dictionary::Reading> all;
  while (!entry.empty()) {
    Dictionary::Reading reading;
    for (const unsigned char code : takeField(entry))
      if (code < partOfSpeechTags.size()) reading.partsOfSpeech.push_back(partOfSpeechTags[code]);
    for (const unsigned char code : takeField(entry))
      for (std::string& phone : splitAt(phonePieces[code], ' '))
        reading.phones.push_back(std::move(phone));
    if (!reading.phones.empty()) all.push_back(std::move(reading));
  }
  return all;
}

}  // namespace

std::vector<Dictionary::Reading> Dictionary::lookupWord(std::string_view word) const {
  for (std::string_view range = file_; !range.empty();) {
    const std::size_t end = std::min(range.find(entryEnd, range.size() / 2), range.size());
    const std::size_t start = range.substr(0, end).rfind(entryEnd) + 1;  // 0 when there is none
    std::string_view entry = range.substr(start, end - start);
    const int order = takeWord(entry).compare(word);
    if (order == 0) return readings(entry);
    range = order > 0 ? range.substr(0, start == 0 ? 0 : start - 1)
                      : range.substr(std::min(end + 1, range.size()));
  }
  return {};
}

}  // namespace Qz::Tts
