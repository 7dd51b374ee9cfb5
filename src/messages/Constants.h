#pragma once

// Names that several services share: with the servers, with the host, and among themselves. They
// are compared byte for byte.
namespace Qz::Constants {

// Server actions: each is the key of its address in the service locator and the name of its
// packages in requests and replies.
inline constexpr char ACTION_SEARCH_POI[] = "SearchPoi";
inline constexpr char ACTION_VALIDATE_AIRPORT[] = "ValidateAirport";
inline constexpr char ACTION_ONE_BOX[] = "OneBox";
inline constexpr char ACTION_AUTO_SUGGEST_LIST[] = "AutoSuggestList";
inline constexpr char ACTION_VALIDATE_ADDRESS[] = "ValidateAddress";
inline constexpr char ACTION_DECIMATED_MULTI_ROUTE_WITH_SEGMENT[] =
    "Decimated_MultiRouteWithSegment";
inline constexpr char ACTION_STATIC_ROUTE[] = "Static_Route";
inline constexpr char ACTION_GET_EXTRA_EDGE[] = "Get_Extra_Edge";
inline constexpr char ACTION_CHUNKED_DYNAMIC_ROUTE[] = "Chunked_Dynamic_Route";
inline constexpr char ACTION_CHUNK_SELECTION_ROUTE[] = "Chunk_Selection_Route";
inline constexpr char ACTION_REVERSE_GEOCODING[] = "Reverse_Geocoding";
inline constexpr char ACTION_CHUNK_CHECK_SELECTED_DEVIATION[] = "Chunk_CheckSelected_Deviation";
inline constexpr char ACTION_TRAFFIC_SUMMARY[] = "Traffic_Summary";
inline constexpr char ACTION_TRAFFIC_AVOID_SELECTED_SEG_DECI_REROUTE[] =
    "Traffic_Avoid_Selected_Seg_Deci_Reroute";
inline constexpr char ACTION_TRAFFIC_STATIC_AVOID_SELECTED_SEG_DECI_REROUTE[] =
    "Traffic_Static_Avoid_Selected_Seg_Deci_Reroute";
inline constexpr char ACTION_TRAFFIC_MIN_DELAY_DECI_REROUTE[] = "Traffic_Min_Delay_Deci_Reroute";
inline constexpr char ACTION_TRAFFIC_STATIC_MIN_DELAY_DECI_REROUTE[] =
    "Traffic_Static_Min_Delay_Deci_Reroute";
inline constexpr char ACTION_TRAFFIC_ALERTS_MOVING_MAP[] = "Traffic_Alerts_Moving_Map";
inline constexpr char ACTION_GET_ETA[] = "GET_ETA";
inline constexpr char ACTION_GET_MISSING_AUDIO[] = "GetMissingAudio";
inline constexpr char ACTION_BILLBOARD_ADS[] = "BillBoardAds";
inline constexpr char ACTION_CLIENT_LOGGING[] = "ClientLogging";
inline constexpr char ACTION_STOP_SESSION[] = "STOP_SESSION";
inline constexpr char ACTION_TRAFFIC_SELECTED_REROUTE[] = "Traffic_Selected_Reroute";
inline constexpr char ACTION_TRAFFIC_AVOID_INCIDENTS_REROUTE[] = "Traffic_Avoid_Incidents_Reroute";

// Packages of replies that are no action.
inline constexpr char PACKAGE_DECIMATED_MULTI_ROUTE[] = "Decimated_MultiRoute";
inline constexpr char PACKAGE_PROTO_MULTI_ROUTE[] = "Proto_Multi_Route";
inline constexpr char PACKAGE_PROTO_ROUTE_AUDIO[] = "Proto_Route_Audio";
inline constexpr char PACKAGE_PROTO_MAP_TILE[] = "Proto_MapTile";
inline constexpr char PACKAGE_SSO_TOKEN[] = "ssoToken";
inline constexpr char PACKAGE_BANNER_ADS[] = "bannerAds";

// Other keys of the service locator.
inline constexpr char SERVICE_VECTOR_MAP[] = "vectorMap";
inline constexpr char SERVICE_TRAFFIC_MAP[] = "TrafficMap";
inline constexpr char SERVICE_VECTOR_TRAFFIC_MAP[] = "vectorTrafficMap";
inline constexpr char SERVICE_UDP_SERVER[] = "urlforudpserver";
inline constexpr char SERVICE_TRACKING_POLICY[] = "urlfortrackingpolicy";
inline constexpr char SERVICE_DSR[] = "dsr";
inline constexpr char SERVICE_POI_DETAIL[] = "poidetail";
inline constexpr char SERVICE_TTS_CLIENT_RES[] = "ttsClientRes";

// Marks an entry of the service locator as a map region; what follows it is the region's id.
inline constexpr char SERVICE_MAP_REGION_ID_PREFIX[] = "MapRegionId:";

// The address of a key that is present with an empty one.
inline constexpr char URL_PREFIX_HTTP[] = "http://";

// Extra attributes of points of interest: keys, and the two values of a flag.
inline constexpr char POI_ATTR_IS_RATING_ENABLE[] = "isRatingEnable";
inline constexpr char POI_ATTR_VALUE_TRUE[] = "true";
inline constexpr char POI_ATTR_VALUE_FALSE[] = "false";
inline constexpr char POI_ATTR_RATING_NUMBER[] = "ratingNumber";
inline constexpr char POI_ATTR_HAS_ADS_MENU[] = "hasAdsMenu";
inline constexpr char POI_ATTR_HAS_POI_MENU[] = "hasPoiMenu";
inline constexpr char POI_ATTR_HAS_DEALS[] = "hasDeals";
inline constexpr char POI_ATTR_SHORT_MESSAGE[] = "shortMessage";

// Command words of the speech recognition, whose letter case counts for nothing.
inline constexpr char DSR_WORD_DRIVE[] = "drive";
inline constexpr char DSR_WORD_DRIVE_HOME[] = "drive home";
inline constexpr char DSR_WORD_DRIVE_WORK[] = "drive work";
inline constexpr char DSR_WORD_SEARCH[] = "search";
inline constexpr char DSR_WORD_MAP[] = "map";
inline constexpr char DSR_WORD_MAP_HOME[] = "map home";
inline constexpr char DSR_WORD_MAP_WORK[] = "map work";
inline constexpr char DSR_WORD_RESUME[] = "resume";

// Features that the host switches on and off.
inline constexpr char FE_VISUAL_NAVIGATION_DYNAMIC_GUIDANCE[] =
    "FE_VISUAL_NAVIGATION_DYNAMIC_GUIDANCE";
inline constexpr char FE_VISUAL_NAVIGATION_AUDIO[] = "FE_VISUAL_NAVIGATION_AUDIO";
inline constexpr char FE_VISUAL_NAVIGATION_AUTO_REROUTE[] = "FE_VISUAL_NAVIGATION_AUTO_REROUTE";
inline constexpr char FE_NAV_JUNCTION_VIEW[] = "FE_NAV_JUNCTION_VIEW";
inline constexpr char FE_NAV_LANE_ASSIST[] = "FE_NAV_LANE_ASSIST";
inline constexpr char FE_NAV_SPEED_LIMIT[] = "FE_NAV_SPEED_LIMIT";
inline constexpr char FE_TRAFFIC[] = "FE_TRAFFIC";
inline constexpr char FE_NAV_TRAFFIC[] = "FE_NAV_TRAFFIC";
inline constexpr char FE_NAV_TRAFFIC_CAMERA[] = "FE_NAV_TRAFFIC_CAMERA";
inline constexpr char FE_NAV_SPEED_TRAP[] = "FE_NAV_SPEED_TRAP";
inline constexpr char FE_HYBRID[] = "FE_HYBRID";
inline constexpr char FE_MAP_DATA_PATH[] = "FE_MAP_DATA_PATH";

// Debug options of the host.
inline constexpr char DEBUG_ENABLE_LOG[] = "EnableLog";
inline constexpr char DEBUG_SIMULATE_NAV[] = "SimulateNav";
inline constexpr char DEBUG_SIMULATE_NAV_SPEED[] = "SimulateNavSpeed";
inline constexpr char DEBUG_SEARCH_ALONG_RANGE[] = "SearchAlongRange";
inline constexpr char DEBUG_ENABLE_PREFER_OFF_BOARD[] = "EnablePreferOffBoard";
inline constexpr char DEBUG_DISABLE_ROUTES_IN_SATELLITE_VIEW[] = "DisableRoutesInSatelliteView";
inline constexpr char DEBUG_MAP_DOWNLOAD_SERVER[] = "MapDownloadServer";
inline constexpr char DEBUG_FILE_CACHE_SIZE_FOR_OFFBOARD_MAP[] = "FileCacheSizeForOffboardMap";
inline constexpr char DEBUG_FILE_CACHE_SIZE_FOR_ONBOARD_MAP[] = "FileCacheSizeForOnboardMap";

}  // namespace Qz::Constants
