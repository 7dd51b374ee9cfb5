/*
 * Prepares one buffer with the icon, the text's halo and the text, and tests touches against the
 * icon. GetVBO asks for the glyphs if it has none yet; once they are loaded, Build fills the
 * buffer and drops the parameters. Hit needs no buffer, only the rectangle from the constructor.
 * The position comes from the vehicle when there is one, otherwise from a field under its own
 * lock.
 */
#include "renderer/annotations/QzMapAnnotationScreen.h"

#include "foundation/log/TopicLog.h"
#include "renderer/camera/IQzMapVehicle.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/text/QzMapGlyphServer.h"
#include "renderer/text/QzUnicode.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapAnnotationScreen");

}  // namespace

QzMapAnnotationScreen::QzMapAnnotationScreen(Qz::Graphics::RenderInterfacePtr device,
                                             const QzMapAnnotationParams& params,
                                             QzMapTexturePtr texture, std::string iconName,
                                             std::weak_ptr<QzMapGlyphServer> glyphServer,
                                             std::shared_ptr<IQzMapVehicle> vehicle)
    : device_(std::move(device)),
      glyphServer_(std::move(glyphServer)),
      vehicle_(std::move(vehicle)),
      layer_(params.GetAnnotationLayer()),
      quad_(QzMapIconQuad::Anchored(params)),
      icon_(params, std::move(texture), std::move(iconName)),
      params_(std::make_unique<QzMapAnnotationParams>(params)),
      position_(params.GetGlobalPosition()) {
  if (!params.Valid())
    QZ_LOG(topic, Warning)
        << "Invalid annotationParams as part of icon in QzMapAnnotationScreen::BuildIcon\n";
}

DM5Position QzMapAnnotationScreen::GetWorldPos() const {
  if (vehicle_) return vehicle_->GetPositionDM5();
  std::lock_guard lock(positionMutex_);
  return position_;
}

// With a vehicle the stored position is written but not read, as GetWorldPos asks the vehicle. The
// vehicle is called before the lock is taken.
bool QzMapAnnotationScreen::SetLocation(const DM5Position& position) {
  if (vehicle_) vehicle_->SetPosition(position);
  std::lock_guard lock(positionMutex_);
  position_ = position;
  return true;
}

const QzMapVBOPtr<VertexCTP3>& QzMapAnnotationScreen::GetVBO() {
  // This test also guards params_, which is null once the buffer exists.
  if (vbo_) return vbo_;
  const auto server = glyphServer_.lock();
  if (server && !glyphs_ && !params_->GetText().empty())
    glyphs_ = server->GetGlyphString(QzUTF8StringToUnicodeString(params_->GetText()),
                                     params_->GetFontFace(), params_->GetFontFaceStyle(),
                                     params_->GetFontSize(), params_->GetFontHaloSize());
  if (QzMapGlyphStringIsLoaded(glyphs_)) Build();
  return vbo_;
}

void QzMapAnnotationScreen::Build() {
  auto vertices = std::make_shared<std::vector<VertexCTP3>>();
  const Vec3f size = quad_.upperRight - quad_.lowerLeft;
  // The strip goes lower right, lower left, upper right, upper left; each corner is its own
  // texture coordinate.
  for (const Point2f corner : {Point2f(1, 0), Point2f(0, 0), Point2f(1, 1), Point2f(0, 1)})
    addVertex(*vertices, quad_.lowerLeft + Vec3f(size.x() * corner.x(), size.y() * corner.y(), 0),
              corner, QzMapColor().Packed());
  segment_.icon = {0, 4};

  // Gives the range of the vertices it adds. If halo and text add 12 each, they are {4, 12} and
  // {16, 12}; with a transparent outline the halo is {4, 0} and the text {4, 12}.
  const auto addText = [&](QzMapColor color, bool wanted) {
    const auto first = uint32_t(vertices->size());
    if (wanted) QzMapAddText(*vertices, glyphs_, params_->GetTextLayout(), color.Packed());
    return QzMapVertexRange{first, uint32_t(vertices->size()) - first};
  };
  segment_.halo = addText(params_->GetOutlineColor(), params_->GetOutlineColor().alpha != 0);
  segment_.text = addText(params_->GetTextColor(), true);
  vbo_ = std::make_shared<QzMapVBO<VertexCTP3>>(device_, std::move(vertices));
  params_.reset();
}

AnnotationSearchResult QzMapAnnotationScreen::Hit(uint32_t touchX, uint32_t touchY,
                                                  const QzMapCamera& camera) const {
  AnnotationSearchResult result;
  const auto matrix = camera.GetAnnotationScreenMatrix(GetWorldPos().Raw());
  // Without a matrix there is no hit, and the result keeps its initial distances.
  if (!matrix) return result;
  // A pixel is named by its lower left corner, as the icon's are.
  const Point3f device = camera.PixelToDevice(float(touchX), float(touchY) + 1);
  const Point3f touch = transform(invert(*matrix), device);
  QZ_LOG(topic, Info) << "QzMapAnnotationScreen(" << device.x() << ", " << device.y()
                      << "): " << touch.x() << ", " << touch.y() << std::endl;

  result.distance = quad_.DistanceTo(touch);
  // Distance 0 includes the upper and right edges, but the pixels named by them lie outside: an
  // icon from -16 to 16 has 32 pixels, the last named 15. A touch at 16 gets distance 0 and no
  // hit.
  if (result.distance == 0 && touch.x() < quad_.upperRight.x() &&
      touch.y() < quad_.upperRight.y()) {
    result.innerDistance = 0;
    result.hitX = touch.x() - quad_.lowerLeft.x();
    result.hitY = touch.y() - quad_.lowerLeft.y();
  }
  return result;
}
