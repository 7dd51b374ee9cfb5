#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "renderer/proxies/IQzMapProxies.h"

struct FT_FaceRec_;
struct FT_LibraryRec_;

namespace Qz::Maps {

// Draws glyphs from the font file that has the face's name. Any thread may call it; a request has
// its result when the call returns.
class DerUvoFreeTypeGlyphProxy : public IQzMapGlyphProxy {
 public:
  DerUvoFreeTypeGlyphProxy();
  ~DerUvoFreeTypeGlyphProxy() override;
  DerUvoFreeTypeGlyphProxy(const DerUvoFreeTypeGlyphProxy&) = delete;

  void RequestGlyph(const std::shared_ptr<QzMapGlyphData>& request) override;
  void CancelRequest(const std::shared_ptr<QzMapGlyphData>&) override {}

 private:
  struct FontPath {
    std::string folder, ending;
  };

  FT_FaceRec_* FindFace(const std::string& name);
  bool Draw(QzMapGlyphData& request);

  std::vector<FontPath> fontPaths_;  // in the order of the search
  std::mutex mutex_;                 // guards what follows, and all that FreeType holds
  FT_LibraryRec_* library_ = nullptr;
  std::map<std::string, FT_FaceRec_*> faces_;
};

}  // namespace Qz::Maps
