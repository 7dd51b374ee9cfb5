#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace CPNL {

// The texts that names refer to, by id. A table must outlive the names that were resolved with it.
using TxStringTable = std::map<int32_t, std::string>;

// A name is an id in a table of texts. It either has a text of its own or, once resolved, points to
// the table's. Copies share a table's text and get their own copy of an own one.
class TxStreetName {
 public:
  int32_t m_nNameID = 0;
  // Carried for the producer.
  uint32_t m_nNameAttr = 0;
  uint8_t m_nNameByte1 = 0;
  uint8_t m_nNameByte2 = 0;
  std::vector<std::string> m_vExtraTexts;

  TxStreetName() = default;
  TxStreetName(const TxStreetName& other) { *this = other; }
  TxStreetName(TxStreetName&&) noexcept = default;
  TxStreetName& operator=(const TxStreetName& other);
  TxStreetName& operator=(TxStreetName&&) noexcept = default;
  ~TxStreetName() = default;

  // Null for a name without text.
  const std::string* Text() const { return m_pOwnText ? m_pOwnText.get() : m_pTableText; }
  bool OwnsText() const { return m_pOwnText != nullptr; }

  void SetOwnText(std::string text);
  // Points to a text of a table, or to none.
  void SetTableText(const std::string* text);

  void ClearName() { *this = TxStreetName(); }
  // Takes the table's text if it has the id.
  void ResolveName(const TxStringTable* table);
  // Copies the other name with a text of its own.
  void SafeCopy(const TxStreetName& other);

 private:
  std::unique_ptr<const std::string> m_pOwnText;
  const std::string* m_pTableText = nullptr;
};

struct TxStreetNameArray {
  std::vector<TxStreetName> m_vNames;

  bool empty() const { return m_vNames.empty(); }
  void ClearName() { m_vNames.clear(); }
  void ResolveName(const TxStringTable* table);
  void SafeCopy(const TxStreetNameArray& other);
};

// All names of a road.
struct TxMultiStreetName {
  uint32_t m_nNameFlags = 0;  // carried for the producer
  TxStreetNameArray m_ExtraNames1;
  TxStreetNameArray m_ExtraNames2;
  TxStreetNameArray m_OfficialNames;
  TxStreetNameArray m_AliasNames;
  TxStreetNameArray m_NumberNames;
  TxStreetNameArray m_SignNames;
  TxStreetNameArray m_ExtraNames3;

  // Keeps the flags.
  void ClearName();
  void ResolveName(const TxStringTable* table);
  void SafeCopy(const TxMultiStreetName& other);
};

}  // namespace CPNL
