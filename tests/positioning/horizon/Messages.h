/*
 * Reads packed horizon messages back for tests: of() picks messages by type, and fields() takes
 * one value from each through fieldOf().
 */
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "positioning/horizon/MppMessage.h"
#include "positioning/indicator/TxIndicator.h"

namespace CPNL::Test {

// Bits count from the most significant one, so a field in bits 18 to 23 is read as << 18 >> 58.
inline int fieldOf(const EHMessageIndi& message, MppField field) {
  for (const MppMessageLayout& layout : MppMessageLayouts())
    for (const MppMessageItem& item : layout.m_vItems)
      if (layout.m_nType == message.m_nType && item.m_Field == field)
        return static_cast<int>(message.m_nMessage << item.m_nFirst >>
                                (63 - item.m_nLast + item.m_nFirst));
  // The test fails but runs on, with -1 as the value.
  ADD_FAILURE() << "no such field";
  return -1;
}

using Messages = std::vector<EHMessageIndi>;

// Class 0 accepts any qualifier; the order of the messages is kept.
inline Messages of(const Messages& all, int type, int messageClass = 0) {
  Messages found;
  for (const EHMessageIndi& message : all)
    if (message.m_nType == type && (messageClass == 0 || message.m_nQualifier == messageClass))
      found.push_back(message);
  return found;
}

inline std::vector<int> fields(const Messages& messages, MppField field) {
  std::vector<int> values;
  for (const EHMessageIndi& message : messages) values.push_back(fieldOf(message, field));
  return values;
}

}  // namespace CPNL::Test
