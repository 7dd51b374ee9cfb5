#include "bus/EventBus.h"
#include "mapview/views/MapViews.h"
#include "mapview/views/ServiceLog.h"

namespace Qz::MapEngine {
namespace {

using namespace DerUvo::Events;
using Messages::cutToInt;

struct IconSize {
  int width, height;
  float scale;
};

// A new annotation has the size that the request, the style or the image gives it, in this order.
IconSize sizeIcon(const MapViewAddAnnotationRequest& request, IconSize image,
                  const QzMapAnnotationParams& params) {
  const IconSize wanted =
      request.hasWidth() && request.hasHeight()
          ? IconSize{request.getWidth(), request.getHeight(), image.scale}
          : IconSize{params.GetIconWidth(), params.GetIconHeight(), image.scale};
  return wanted.width < 1 || wanted.height < 1 ? image : wanted;
}

IconSize sizeIcon(const MapViewUpdateAnnotationRequest&, IconSize image,
                  const QzMapAnnotationParams&) {
  return image;
}

template <typename Request>
void shapeIcon(const Request& request, IconSize image, QzMapAnnotationParams& params) {
  params.SetAnnotationType(request.hasType()
                               ? static_cast<eQzMapAnnotationType>(request.getType() - 1)
                               : eAnnotationType_Sprite);
  if (params.GetAnnotationType() == eAnnotationType_Screen) {
    params.SetStyle("screen_icon");
    image.scale = 1;
  }
  const IconSize size = sizeIcon(request, image, params);
  const auto scaled = [&](int pixels, float share) {
    return cutToInt(static_cast<float>(pixels) * share / size.scale);
  };
  params.SetIconName("");
  params.SetIconX(scaled(size.width, request.getPivotX()));
  params.SetIconY(scaled(size.height, request.getPivotY()));
  params.SetIconWidth(scaled(size.width, 1));
  params.SetIconHeight(scaled(size.height, 1));
}

bool turnsOn(AnnotationOperation operation) {
  return operation == ANNOTATION_OPERATION_ENABLE || operation == ANNOTATION_OPERATION_UNHIDE;
}

}  // namespace

// ---- Assets

IQzMapEngine::GraphicPtr MapViews::LoadPixels(const MapViewLoadAssetRequest& request) {
  const int width = cutToInt(request.getImageWidth()), height = cutToInt(request.getImageHeight());
  const auto isSide = [](int pixels) {
    return pixels >= 1 && pixels <= int{QzBitmap::largestSide};
  };
  const size_t size = isSide(width) && isSide(height) ? size_t{4} * width * height : 0;
  std::string pixels = request.getAssetData();
  if (size != pixels.size())
    log.error("[MapViewLoadAssetRequest] image size(", request.getImageWidth(), " X ",
              request.getImageHeight(), " X 4 = ", size, " is not equal to buffer size ",
              pixels.size());
  if (size == 0) return nullptr;
  pixels.resize(size);
  return m_engine.AddAnnotationGraphic(reinterpret_cast<const uint8_t*>(pixels.data()), width,
                                       height);
}

void MapViews::handle(const MapViewLoadAssetRequest& request) {
  const std::string& name = request.getAssetName();
  if (m_visualAssets.contains(name))
    return log("[MapViewLoadAssetRequest] assetName: ", name, " already exists.");
  VisualAsset asset{{}, {}, cutToInt(request.getImageWidth()), cutToInt(request.getImageHeight())};
  std::string said;
  const std::string& file = request.getAssetFileName();
  if (request.hasAssetData()) {
    asset.m_graphic = LoadPixels(request);
    if (!asset.m_graphic) return;
    said = "AddAnnotationGraphic() data. ";
  } else if (file.find(".mod") != file.npos) {
    asset.m_model = m_engine.AddModel(file);
    said = "AddModel(). name " + file;
  } else if (request.hasAssetFileName()) {
    asset.m_graphic = m_engine.AddAnnotationGraphic(file);
    said = "AddAnnotationGraphic() file. name " + file;
  }
  m_visualAssets[name] = asset;
  log("[MapViewLoadAssetRequest] assetName: ", name, ' ', said, "width: ", asset.m_imageWidth,
      " height: ", asset.m_imageHeight);
}

void MapViews::handle(const MapViewUnloadAssetRequest& request) {
  if (request.hasAssetName()) RemoveGraphicByAssetName(request.getAssetName());
  log("[MapViewUnloadAssetRequest] assetName: ", request.getAssetName());
}

void MapViews::RemoveGraphicByAssetName(const std::string& name) {
  const auto removed = m_visualAssets.extract(name);
  if (!removed) return;
  const VisualAsset& asset = removed.mapped();
  if (asset.m_graphic) m_engine.RemoveAnnotationGraphic(asset.m_graphic);
  if (asset.m_model) m_engine.RemoveModel(asset.m_model);
  log("[RemoveGraphicByAssetName] asset: ", name,
      asset.m_graphic ? " RemoveAnnotationGraphic()" : "", asset.m_model ? " RemoveModel()" : "");
}

template <typename Request>
const MapViews::VisualAsset* MapViews::AssetOf(const Request& request) {
  const auto found = m_visualAssets.find(request.getAssetName());
  if (found != m_visualAssets.end()) return &found->second;
  log('[', request.getClassName(), "] Asset: ", request.getAssetName(), " is not exist.");
  return nullptr;
}

// ---- Adding and replacing

// Makes the engine's annotation for a record that has its place and its id.
template <typename Request>
void MapViews::Show(const Request& request, const VisualAsset& asset, OGLMapView& view,
                    AnnotationDetail& record) {
  if (request.hasZorder()) record.m_zorder = request.getZorder();
  record.m_assetName = request.getAssetName();
  record.m_isSharedAsset = request.getIsSharedAsset();
  record.m_annotation = nullptr;

  const eQzMapLayer layer = LayerFromZorder(record.m_zorder);
  const auto pickable = std::make_shared<QzMapPickable>(record.m_pickableId);
  std::string said;
  if (asset.m_graphic) {
    const std::string style = request.getStyle().empty() ? "qz70" : request.getStyle();
    QzMapAnnotationParams params = m_engine.GetDefaultAnnotationParams(view.m_view, style);
    params.SetLatitudeLongitude(record.m_latitude, record.m_longitude);
    params.SetAnnotationLayer(layer);
    shapeIcon(request, {asset.m_imageWidth, asset.m_imageHeight, view.m_viewScaleFactor}, params);
    record.m_annotation = m_engine.CreateAnnotation(view.m_view, params, asset.m_graphic, pickable);
    said =
        join(" style: ", style, ";  AnnotationType: ", params.GetAnnotationType(),
             ";  IconX/Y: ", params.GetIconX(), ',', params.GetIconY(),
             "; IconWidth/Height: ", params.GetIconWidth(), ',', params.GetIconHeight(),
             ", Pickable ID: ", record.m_pickableId, ", Annotation ID: ", record.m_annotation, ';');
  } else if (asset.m_model) {
    record.m_annotation = m_engine.AddModelAnnotation(
        view.m_view, layer, asset.m_model, record.m_latitude, record.m_longitude, 0, pickable);
    said = join("Pickable ID: ", record.m_pickableId, ", Annotation ID: ", record.m_annotation,
                ", AddModelAnnotation().");
  }
  if (!record.m_isEnabled) m_engine.DisableAnnotation(record.m_annotation);
  if (!record.m_isShown) m_engine.HideAnnotation(record.m_annotation);
  logFor(request, "  AnnotationName: ", request.getAnnotationName(),
         ", lat/lon: ", record.m_latitude, ',', record.m_longitude, ", layer: ", layer,
         ";  AssetName: ", record.m_assetName, " found.", said);
}

void MapViews::handle(const MapViewAddAnnotationRequest& request, OGLMapView& view) {
  const std::string& name = request.getAnnotationName();
  if (!request.hasAnnotationName() || !request.hasAssetName() || !request.hasZorder() ||
      !request.hasLocation())
    return logFor(request, " bad params.");
  if (view.m_annotations.contains(name))
    return log("[MapViewAddAnnotationRequest] AnnotationName: ", name, " has already exist.");
  const VisualAsset* asset = AssetOf(request);
  if (!asset) return;

  AnnotationDetail& record = view.m_annotations[name];
  record.m_pickableId = ++m_lastPickableId;
  record.m_latitude = request.getLocation().getLatitude();
  record.m_longitude = request.getLocation().getLongitude();
  record.m_clickable = request.getVisible() && request.getClickable();
  Show(request, *asset, view, record);
}

void MapViews::handle(const MapViewUpdateAnnotationRequest& request, OGLMapView& view) {
  const auto found = view.m_annotations.find(request.getAnnotationName());
  if (found == view.m_annotations.end())
    return log("[MapViewUpdateAnnotationRequest] AnnotationName: ", request.getAnnotationName(),
               " not found.");
  if (!request.hasAssetName()) return logFor(request, " bad params.");
  const VisualAsset* asset = AssetOf(request);
  if (!asset) return;

  const AnnotationDetail old = found->second;
  Show(request, *asset, view, found->second);
  if (old.m_annotation) m_engine.RemoveAnnotation(view.m_view, old.m_annotation);
  if (!old.m_isSharedAsset && old.m_assetName != request.getAssetName())
    RemoveGraphicByAssetName(old.m_assetName);
}

// ---- Moving and switching

void MapViews::handle(const MapViewMoveAnnotationsRequest& request, OGLMapView& view) {
  for (const AnnotationLocation& move : request.allAnnotations()) {
    const auto found = view.m_annotations.find(move.getAnnotationName());
    if (found == view.m_annotations.end()) {
      log("[MapViewMoveAnnotationsRequest] AnnotationName: ", move.getAnnotationName(),
          " not found.");
      continue;
    }
    AnnotationDetail& record = found->second;
    const Location place = move.getLocation();
    record.m_latitude = place.getLatitude();
    record.m_longitude = place.getLongitude();
    if (record.m_annotation)
      m_engine.SetAnnotationLocation(record.m_annotation, record.m_latitude, record.m_longitude,
                                     place.getAltitude());
    logFor(request, "  AnnotationName: ", found->first, ",AnnotationId: ", record.m_annotation,
           ", lat/lon/alt: ", record.m_latitude, ',', record.m_longitude, ',', place.getAltitude());
  }
}

void MapViews::handle(const MapViewOperateAnnotationsRequest& request, OGLMapView& view) {
  // An absent one would read as "remove".
  if (!request.hasOperation()) return logFor(request, " bad params.");
  if (request.hasZorder())
    return logFor(request, "  layer: ", LayerFromZorder(request.getZorder()), ", operation: ",
                  OperateOnLayer(view, request.getZorder(), request.getOperation()));
  std::string said;
  for (int index = 0; index < request.annotationNamesCount(); ++index)
    said += OperateOn(view, request.getAnnotationNames(index), request.getOperation());
  logFor(request, " annotations: ", said);
}

// Both give the words for the log.
std::string MapViews::OperateOnLayer(OGLMapView& view, int zorder, AnnotationOperation operation) {
  const eQzMapLayer layer = LayerFromZorder(zorder);
  if (operation == ANNOTATION_OPERATION_REMOVE) {
    m_engine.ClearAnnotationLayer(view.m_view, layer);
    std::erase_if(view.m_annotations, [&](const auto& entry) {
      const AnnotationDetail& record = entry.second;
      if (record.m_zorder == zorder && !record.m_isSharedAsset)
        RemoveGraphicByAssetName(record.m_assetName);
      return record.m_zorder == zorder;
    });
    return "Remove by layer; ";
  }
  const bool isOn = turnsOn(operation);
  isOn ? m_engine.EnableAnnotationLayer(view.m_view, layer)
       : m_engine.DisableAnnotationLayer(view.m_view, layer);
  for (auto& [name, record] : view.m_annotations)
    if (record.m_zorder == zorder) record.m_isEnabled = isOn;
  return isOn ? "enable/unhide by layer; " : "disable/hide by layer; ";
}

std::string MapViews::OperateOn(OGLMapView& view, const std::string& name,
                                AnnotationOperation operation) {
  const auto found = view.m_annotations.find(name);
  if (found == view.m_annotations.end()) return "";
  AnnotationDetail& record = found->second;
  const uint64_t id = record.m_pickableId;
  std::string said =
      join(name, ", Pickable ID: ", id, ", Annotation ID: ", record.m_annotation, ", Operation: ");
  const auto outcome = [&](const char* word, bool& isOn, bool isAccepted) {
    isOn = turnsOn(operation);
    return said + word + (isAccepted ? "succeed!" : " failed!");
  };
  switch (operation) {
    case ANNOTATION_OPERATION_ENABLE:
      return outcome("enable; ", record.m_isEnabled, m_engine.EnableAnnotation(view.m_view, id));
    case ANNOTATION_OPERATION_DISABLE:
      return outcome("disable; ", record.m_isEnabled, m_engine.DisableAnnotation(view.m_view, id));
    case ANNOTATION_OPERATION_HIDE:
      return outcome("hide; ", record.m_isShown, m_engine.HideAnnotation(view.m_view, id));
    case ANNOTATION_OPERATION_UNHIDE:
      return outcome("unhide; ", record.m_isShown, m_engine.UnhideAnnotation(view.m_view, id));
    default:
      break;
  }
  if (record.m_annotation) m_engine.RemoveAnnotation(view.m_view, record.m_annotation);
  if (!record.m_isSharedAsset) {
    RemoveGraphicByAssetName(record.m_assetName);
    said += "remove private image: " + record.m_assetName + " ";
  }
  view.m_annotations.erase(found);
  return said + "remove; ";
}

// ---- Touching

void MapViews::HandleAnnotationTouched(const TouchEvent& touch) {
  const OGLMapView& view = *GetView(touch.viewName);
  const auto [x, y] = view.toViewPixels(touch.x, touch.y);
  std::vector<AnnotationSearchResult> hits = m_engine.GetNearest(view.m_view, x, y, 0);
  std::ranges::stable_sort(hits, std::greater(), &AnnotationSearchResult::layer);

  MapViewAnnotationsTouched touched;
  touched.setViewName(touch.viewName);
  touched.setState(touch.kind == TouchEvent::TouchBegin ? ANNOTATION_TOUCH_STATE_BEGIN
                   : touch.kind == TouchEvent::TouchEnd ? ANNOTATION_TOUCH_STATE_END
                                                        : ANNOTATION_TOUCH_STATE_TAP);
  for (const AnnotationSearchResult& hit : hits) {
    if (hit.distance > 0 || hit.layer == eAnnotationLayer_NoLayer || !hit.pickable) continue;
    const auto own = std::ranges::find_if(view.m_annotations, [&](const auto& entry) {
      return entry.second.IsTouchable() &&
             std::cmp_equal(entry.second.m_pickableId, hit.pickable->Id());
    });
    if (own != view.m_annotations.end()) {
      auto selected = touched.addAnnotations();
      selected.setAnnotationName(own->first).setZorder(own->second.m_zorder);
      selected.setX(cutToInt(hit.hitX / view.m_viewScaleFactor))
          .setY(cutToInt(hit.hitY / view.m_viewScaleFactor));
    } else if (const auto* incident =
                   dynamic_cast<const QzMapPickableTrafficIncident*>(hit.pickable.get())) {
      auto selected = touched.addIncidents();
      selected.setSeverity(incident->Severity()).setType(incident->IncidentType());
      selected.setCrossStreet(incident->CrossStreet()).setMessage(incident->Message());
      selected.setZorder(ZorderFromLayer(hit.layer));
    }
  }
  if (touch.kind == TouchEvent::TouchEnd ||
      touched.annotationsCount() + touched.incidentsCount() > 0)
    EventManager::EventBus::getMain()->broadcast(touched);
}

}  // namespace Qz::MapEngine
