/*
 * Manages where a street name's text lives: in the name itself or in a shared table. SetOwnText
 * and SetTableText each drop the other source, so a name has at most one. Resolving and copying
 * run from a road's lists down to the single names, and SafeCopy leaves names that no longer
 * depend on a table.
 */
#include "positioning/model/TxStreetName.h"

namespace CPNL {

namespace {

// Clearing, resolving and copying all loop over this list, so a new array of names must be entered
// here or they will pass it by.
constexpr TxStreetNameArray TxMultiStreetName::*arrays[] = {
    &TxMultiStreetName::m_ExtraNames1,   &TxMultiStreetName::m_ExtraNames2,
    &TxMultiStreetName::m_OfficialNames, &TxMultiStreetName::m_AliasNames,
    &TxMultiStreetName::m_NumberNames,   &TxMultiStreetName::m_SignNames,
    &TxMultiStreetName::m_ExtraNames3};

}  // namespace

TxStreetName& TxStreetName::operator=(const TxStreetName& other) {
  if (this == &other) return *this;
  m_nNameID = other.m_nNameID;
  m_nNameAttr = other.m_nNameAttr;
  m_nNameByte1 = other.m_nNameByte1;
  m_nNameByte2 = other.m_nNameByte2;
  m_vExtraTexts = other.m_vExtraTexts;
  if (other.m_pOwnText)
    SetOwnText(*other.m_pOwnText);
  else
    SetTableText(other.m_pTableText);
  return *this;
}

void TxStreetName::SetOwnText(std::string text) {
  m_pOwnText = std::make_unique<const std::string>(std::move(text));
  m_pTableText = nullptr;
}

void TxStreetName::SetTableText(const std::string* text) {
  m_pOwnText.reset();
  m_pTableText = text;
}

void TxStreetName::ResolveName(const TxStringTable* table) {
  if (!table) return;
  // An unknown id leaves the present text in place. The pointer survives later insertions because
  // a map doesn't move its elements.
  if (const auto found = table->find(m_nNameID); found != table->end())
    SetTableText(&found->second);
}

void TxStreetName::SafeCopy(const TxStreetName& other) {
  *this = other;
  // The assignment shares the table's text; this replaces it with a copy.
  if (m_pTableText) SetOwnText(*m_pTableText);
}

void TxStreetNameArray::ResolveName(const TxStringTable* table) {
  for (TxStreetName& name : m_vNames) name.ResolveName(table);
}

void TxStreetNameArray::SafeCopy(const TxStreetNameArray& other) {
  if (this != &other) m_vNames.resize(other.m_vNames.size());
  for (size_t i = 0; i < m_vNames.size(); ++i) m_vNames[i].SafeCopy(other.m_vNames[i]);
}

void TxMultiStreetName::ClearName() {
  for (const auto array : arrays) (this->*array).ClearName();
}

void TxMultiStreetName::ResolveName(const TxStringTable* table) {
  for (const auto array : arrays) (this->*array).ResolveName(table);
}

void TxMultiStreetName::SafeCopy(const TxMultiStreetName& other) {
  for (const auto array : arrays) (this->*array).SafeCopy(other.*array);
  m_nNameFlags = other.m_nNameFlags;
}

}  // namespace CPNL
