#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "search/places/StateChecker.h"

struct sb_stemmer;

namespace micro {

// Recognises the words for categories of places, in any of their forms: "Restaurants". French ones
// count only in the region where French is spoken. One thread at a time.
class CategoryLabel {
 public:
  CategoryLabel();

  // The labels are lines such as "58%Restaurant%ENGLISH"; the region is a StateChecker's file.
  bool Initialize(const std::string& labelPath, const std::string& stateRangePath,
                  const std::string& dataRoot);

  // Appends the categories of a text that is sought in a circle; true when the list then has any.
  // Blanks and punctuation of the text do not count.
  bool Search(const char* text, double latitude, double longitude, int32_t radiusMetres,
              std::vector<int>& ids);

 private:
  class Language {
   public:
    explicit Language(const char* algorithm);
    bool isReady() const { return stemmer_ != nullptr; }
    void add(std::string_view label, int id);  // the first id of a stem stays
    void find(std::string_view text, std::vector<int>& ids);

   private:
    std::optional<std::string> stemOf(std::string_view text);

    std::unique_ptr<sb_stemmer, void (*)(sb_stemmer*)> stemmer_;
    std::map<std::string, int> ids_;  // by stem
  };

  void AddLine(std::string_view line);

  Language english_, french_;
  StateChecker frenchRegion_;
};

}  // namespace micro
