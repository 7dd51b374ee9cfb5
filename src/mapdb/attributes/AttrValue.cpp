#include "mapdb/attributes/AttrValue.h"

#include "mapdb/geometry/TextOutputStream.h"
#include "mapdb/plomb/PlombObject.h"

namespace Qz::MapDb {

bool AttrValue::EqualToPlomb(const char* text, size_t length) {
  TextOutputStream written;
  if (!text || length == 0 || !ToPlomb(&written)) return false;
  std::string restored = written.Text();
  return PlombPreCoder::Restore(restored) && restored == text;
}

}  // namespace Qz::MapDb
