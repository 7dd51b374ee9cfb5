/*
 * Leaves names of any language as they are, except that an empty text or list becomes a blank, and
 * takes two as the same road when name bits and text agree, ignoring case.
 */
#pragma once

#include "maneuvers/names/INameLogic.h"
#include "maneuvers/names/Text.h"

namespace ruvadav {

// Names of many languages, compared as they stand.
class EUNameLogic : public INameLogic {
 public:
  void CleanUp(Names& names) const override {
    if (names.empty()) names.emplace_back();
    for (RUVADAV_NAME& name : names) {
      if (name.text.empty()) name.text = std::string(blank);
    }
  }

 private:
  bool IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool) const override {
    return a.nameBits() == b.nameBits() && equalWithoutCase(a.text, b.text);
  }
};

using GCCNameLogic = EUNameLogic;

}  // namespace ruvadav
