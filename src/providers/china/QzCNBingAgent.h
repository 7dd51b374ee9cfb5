#pragma once

#include <array>
#include <string>
#include <vector>

#include "providers/raster/ImageryGrid.h"
#include "renderer/images/QzBitmap.h"
#include "renderer/proxies/QzMapResource.h"

// Maps of China lie in a shifted frame, and the imagery service's photos do not. This makes the
// image of one shifted tile from the photos that the shift carries onto it.
class QzCNBingAgent {
 public:
  // Where a photo's corners land, in pixels from the tile's lower left: bottom left, bottom right,
  // top right, top left.
  using QuadrangleOffset = std::array<ImageryGrid::Xy, 4>;
  struct SubRequestInfo {
    std::string name;
    QuadrangleOffset offset;
    QzMapResource image = {};  // its file, once it has come
  };

  // Whether it is the URL of a photo: ".../tiles/<letter><quadkey>.<ending>".
  static bool IsCustomer(const std::string& name);
  // Of a name that is a customer; at least one.
  static std::vector<SubRequestInfo> GetSubRequestsInfo(const std::string& name);
  // An image file. A photo that can't be read leaves its place empty.
  static QzMapResource Assemble(const std::vector<SubRequestInfo>& photos);
};
