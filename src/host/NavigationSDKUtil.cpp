#include "host/NavigationSDKUtil.h"

namespace Qz {

void NavigationSDKUtil::DebugCrash() {
  volatile int* volatile nowhere = nullptr;
  *nowhere = 0;
}

void replaceSpecialCharacters(std::string& text) {
  std::string result;
  result.reserve(text.size());
  for (const char c : text) switch (c) {
      case '\'':
        result += "%27";
        break;
      case '"':
        result += "&quot;";
        break;
      case '\n':
        result += "<br>";
        break;
      case '\t':
        result += "    ";
        break;
      default:
        result += c;
    }
  text = std::move(result);
}

}  // namespace Qz
