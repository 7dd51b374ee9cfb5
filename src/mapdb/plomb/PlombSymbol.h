/*
 * Gives names to the separators, codes, keys and attribute names of the text form; it has no
 * functions and no state. The constants are inline, so the sources that include them share one
 * definition. The later tables list field names by position, and many of their entries repeat the
 * text of an attribute constant above them. The strings are plain pointers: compare their text,
 * for instance through string_view, because == between two pointers compares addresses.
 */
#pragma once

// The constants of the text form of attribute values, and the names of feature types and attributes
// that the whole system uses to ask the map database for them.

namespace Qz::MapDb::PlombSymbol {

// The UTF-8 byte order mark. The array also holds the closing zero, so its sizeof is 4; compare or
// skip UTF8_HEADER_LEN bytes instead.
inline constexpr char UTF8_HEADER_FLAG[] = "\xEF\xBB\xBF";
inline constexpr int UTF8_HEADER_LEN = 3;

// Degrees in one unit of a coordinate, for units of 5 and of 6 decimal places.
inline constexpr double POINT_CONVERT_SCALE = 0.00001;
// A stored 4212345 times this scale is 42.12345 degrees.
inline constexpr double POINT_CONVERT_SCALE_DM5 = 0.00001;
// A stored 42123456 is 42.123456 degrees. With the scale for 5 places the same number would give
// 421.23456, so the scale must match the unit of the data.
inline constexpr double POINT_CONVERT_SCALE_DM6 = 0.000001;

// Delimiters.
inline constexpr char CHAR_DELIM_COMMA = ',';
// Many delimiters come twice, as a character and as a string for calls that take text. Change both
// forms together.
inline constexpr const char* DELIM_COMMA = ",";
// The same character as the plain comma, so a text does not show where one point ends:
// PlombMultiPoints has to count the fields in twos.
inline constexpr char CHAR_NEW_DELIM_LATLON = ',';
inline constexpr const char* NEW_DELIM_LATLON = ",";
// Parts the fields of PlombPartialPolyline and PlombPartialPolygon. Those classes write their
// separators as literals, so a change here does not reach them.
inline constexpr char CHAR_DELIM_SEMICOLON = ';';
inline constexpr const char* DELIM_SEMICOLON = ";";
// Stands between an id and its status or direction, as in "3,1045:2", and before the language mark
// of a name, as in ":ENG".
inline constexpr char CHAR_DELIM_COLON = ':';
inline constexpr const char* DELIM_COLON = ":";
// Stands between the rings of a polygon, the entry and exit pairs of a partial polygon and the
// names of a PlombMultiName.
inline constexpr char CHAR_DELIM_VERTICAL = '|';
inline constexpr const char* DELIM_VERTICAL = "|";
// The same character as CHAR_DELIM_VERTICAL in another role. PlombPreCoder writes it as "\3", so
// an encoded value cannot be cut at it.
inline constexpr char CHAR_NEW_DELIM_FIELD = '|';
inline constexpr const char* NEW_DELIM_FIELD = "|";
// Stands between the edges of PlombDownLinks. PlombPreCoder does not escape it.
inline constexpr char CHAR_DELIM_ATTR_VALUE = '^';
inline constexpr const char* NEW_DELIM_ATTR_VALUE = "^";
// Begins a key: ParseKeyValue looks for the first one and leaves it out of the key it returns. It
// also ends a value that has no count.
inline constexpr char CHAR_DELIM_PERCENT = '%';
inline constexpr const char* DELIM_PERCENT = "%";
// Ends a key. A count may follow, as in "=11,", and the next 11 bytes then belong to the value
// whatever they are.
inline constexpr char CHAR_NEW_DELIM_KEYVALUE = '=';
inline constexpr const char* NEW_DELIM_KEYVALUE = "=";
inline constexpr const char* DELIM_EQUAL = "=";
// Begins an escape of two bytes, the second being a digit from 1 to 6. A backslash in the data
// itself becomes "\1".
inline constexpr char CHAR_NEW_ESCAPE_CHAR = '\\';
inline constexpr const char* NEW_ESCAPE_CHAR = "\\";
inline constexpr const char* DELIM_BACKSLASH = "\\";
// The single quote, written as "\4" in an encoded text.
inline constexpr char CHAR_NEW_DELIM_STRINGQUOTE = '\'';
inline constexpr const char* NEW_DELIM_STRINGQUOTE = "'";
// Encoded as "\5", and its closing partner as "\6".
inline constexpr char CHAR_NEW_DELIM_BIN_BEGIN = '(';
inline constexpr const char* NEW_DELIM_BIN_BEGIN = "(";
inline constexpr char CHAR_NEW_DELIM_BIN_END = ')';
inline constexpr const char* NEW_DELIM_BIN_END = ")";
// Plus and minus are also the signs that ReadPlombInt accepts in front of a number, one at the
// most.
inline constexpr char CHAR_DELIM_PLUS = '+';
inline constexpr const char* DELIM_PLUS = "+";
inline constexpr char CHAR_DELIM_MINUS = '-';
inline constexpr const char* DELIM_MINUS = "-";
inline constexpr const char* DELIM_SLASH = "/";
inline constexpr const char* DELIM_UNDERLINE = "_";
inline constexpr const char* DELIM_SPACE = " ";
// Space, tab, carriage return and line feed are among the characters that ReadPlombInt skips
// before a number.
inline constexpr char CHAR_NEW_DELIM_SPACE = ' ';
inline constexpr char CHAR_NEW_DELIM_TAB = '\t';
inline constexpr char CHAR_NEW_DELIM_LINE_FINAL0 = '\r';
inline constexpr char CHAR_NEW_DELIM_LINE_FINAL1 = '\n';
// Has no string form, since a C string of this character would be empty.
inline constexpr char CHAR_NEW_DELIM_STRING_FINAL = '\0';

// Record types, which are also the codes of feature types.
inline constexpr const char* RECORD_TYPE_VOLUME_HEADER = "VH";
// The codes differ in length and in case, so compare the whole code and keep the case as it is
// written here.
inline constexpr const char* RECORD_TYPE_DATASET_HEADER = "DH";
inline constexpr const char* RECORD_TYPE_METADATA = "MT";
inline constexpr const char* RECORD_TYPE_SCHEMA = "Schema";
inline constexpr const char* RECORD_TYPE_ROAD = "RF";
inline constexpr const char* RECORD_TYPE_POI = "PF";
inline constexpr const char* RECORD_TYPE_LINE = "LF";
inline constexpr const char* RECORD_TYPE_AREA = "AF";
inline constexpr const char* RECORD_TYPE_NOTE = "NT";
// This code and the next three differ in their last digit alone, so a comparison of the first
// letters cannot tell them apart.
inline constexpr const char* RECORD_TYPE_SC_2 = "SC_2";
inline constexpr const char* RECORD_TYPE_SC_3 = "SC_3";
inline constexpr const char* RECORD_TYPE_SC_4 = "SC_4";
inline constexpr const char* RECORD_TYPE_SC_5 = "SC_5";
// The same text as ATTR_KEY_ADDRESS. Whether "AD" is a record type or a key depends on where it
// stands.
inline constexpr const char* RECORD_TYPE_AD = "AD";
inline constexpr const char* RECORD_TYPE_ST = "ST";
inline constexpr const char* RECORD_TYPE_CC = "CC";
inline constexpr const char* RECORD_TYPE_AIRPORT = "AirPort";
inline constexpr const char* RECORD_TYPE_STATEBOUNDARY = "SB";
inline constexpr const char* RECORD_TYPE_TF = "TF";
inline constexpr const char* RECORD_TYPE_CAM = "CAM";
// This code and the next two end in "PF", the whole code of RECORD_TYPE_POI. A search for "PF"
// inside a code would match all four.
inline constexpr const char* RECORD_TYPE_SPF = "SPF";
inline constexpr const char* RECORD_TYPE_BPF = "BPF";
inline constexpr const char* RECORD_TYPE_MPF = "MPF";
// The same text as ATTRNAME_CT.
inline constexpr const char* RECORD_TYPE_CONNECTTYPE = "CT";
// "SR" and "SP" are both signposts but have different tables: the exit number is at index 5 in
// SR_FIELD_NAME and at 7 in SP_FIELD_NAME.
inline constexpr const char* RECORD_TYPE_SIGNPOST = "SR";
inline constexpr const char* RECORD_TYPE_NEW_SIGNPOST = "SP";
inline constexpr const char* RECORD_TYPE_GRADESEPARATOR = "GS";
inline constexpr const char* RECORD_TYPE_TOLLBOOTH = "TB";
inline constexpr const char* RECORD_TYPE_CONVERSION = "CV";
inline constexpr const char* RECORD_TYPE_DIVIDERTYPE = "DJ";
inline constexpr const char* RECORD_TYPE_ANNOTATION = "ZF";
// The same text as ATTR_KEY_LANGUAGE_CODE, so the two must not share one lookup by text.
inline constexpr const char* RECORD_TYPE_LANECONNECTIVITY = "LC";
inline constexpr const char* RECORD_TYPE_BIFURCATION = "BF";
inline constexpr const char* RECORD_TYPE_JUNCTIONVIEW = "JV";
inline constexpr const char* RECORD_TYPE_TRAFFICSIGNAL = "TS";

// Words of restrictions and signs.
inline constexpr const char* LIMIT_HIGHT = "LHIGHT";
inline constexpr const char* LIMIT_WIDTH = "LWIDHT";
inline constexpr const char* LIMIT_WEIGHT = "LWEIGHT";
inline constexpr const char* LIMIT_SHAPE = "LSHAPE";
inline constexpr const char* PREFIX_RAMP = "RAMP";
inline constexpr const char* PREFIX_EXIT = "EXIT";

// Keys of name and address fields.
inline constexpr const char* ATTR_KEY_OFFICIAL_NAME = "ON";
// Keys stand here without the "%", as ParseKeyValue returns them. PlombMultiName has its own marks
// with it, such as "%AN", and both places must agree.
inline constexpr const char* ATTR_KEY_ALTERNATE_NAME = "AN";
// The punctuation mark is part of the key. Without it "&R", "#R" and "@R" would be one key instead
// of a route number, a route number on a sign and an address scheme.
inline constexpr const char* ATTR_KEY_ROUTE_NUMBER = "&R";
inline constexpr const char* ATTR_KEY_EXIT_NUMBER = "@X";
inline constexpr const char* ATTR_KEY_SIGN_TEXT_TYPE = "@T";
inline constexpr const char* ATTR_KEY_BASE_NAME = "!B";
// Three letters, where many keys have two, so read a key up to the "=" and not by a fixed length.
inline constexpr const char* ATTR_KEY_OFFICIAL_STREET_TYPE = "OST";
inline constexpr const char* ATTR_KEY_ALTERNATE_STREET_TYPE = "AST";
inline constexpr const char* ATTR_KEY_PRECEDES_OR_FOLLOWS = "PF";
inline constexpr const char* ATTR_KEY_ATTACHED_OR_UNATTACHED = "AU";
inline constexpr const char* ATTR_KEY_PREFIX = "!P";
inline constexpr const char* ATTR_KEY_SUFFIX = "1Q";
inline constexpr const char* ATTR_KEY_EXPLICATABLE = "@E";
inline constexpr const char* ATTR_KEY_POSTAL_NAME = "@P";
inline constexpr const char* ATTR_KEY_STALE_NAME = "@S";
inline constexpr const char* ATTR_KEY_VANITY_NAME = "@V";
inline constexpr const char* ATTR_KEY_JUNCTION_NAME = "@J";
inline constexpr const char* ATTR_KEY_LANGUAGE_CODE = "LC";
inline constexpr const char* ATTR_KEY_ROUTE_NUMBER_ON_SIGN = "#R";
inline constexpr const char* ATTR_KEY_ROUTE_TYPE_LEVEL = "@7";
inline constexpr const char* ATTR_KEY_ROUTE_DIRECTION = "@D";
inline constexpr const char* ATTR_KEY_ADDRESS_FORMAT_LEFT = "@8";
inline constexpr const char* ATTR_KEY_ADDRESS_FORMAT_RIGHT = "@9";
inline constexpr const char* ATTR_KEY_ADDRESS_SCHEME_LEFT = "@L";
inline constexpr const char* ATTR_KEY_ADDRESS_SCHEME_RIGHT = "@R";
inline constexpr const char* ATTR_KEY_ADDRESS_TYPE = "@A";
inline constexpr const char* ATTR_KEY_FIRST_HOUSE_NUMBER_LEFT = "LS";
inline constexpr const char* ATTR_KEY_FIRST_HOUSE_NUMBER_RIGHT = "RS";
inline constexpr const char* ATTR_KEY_HOUSE_NUMBER_STRUCTURE = "HS";
inline constexpr const char* ATTR_KEY_LAST_HOUSE_NUMBER_LEFT = "LE";
inline constexpr const char* ATTR_KEY_LAST_HOUSE_NUMBER_RIGHT = "RE";
inline constexpr const char* ATTR_KEY_ISO_COUNTRY_CODE = "IC";
// "L2" to "L6" run from the state down to the settlement. "LS" and "LE" also begin with L but
// belong to house numbers, so the first letter does not tell the group.
inline constexpr const char* ATTR_KEY_STATE_NAME = "L2";
inline constexpr const char* ATTR_KEY_COUNTY_NAME = "L3";
inline constexpr const char* ATTR_KEY_BOROUGH_NAME = "L4";
inline constexpr const char* ATTR_KEY_CITY_NAME = "L5";
inline constexpr const char* ATTR_KEY_SETTLEMENT_NAME = "L6";
inline constexpr const char* ATTR_KEY_POSTAL_CODE = "PS";
// A key made of digits is still text and is compared as such.
inline constexpr const char* ATTR_KEY_TIME_ZONE = "18";
inline constexpr const char* ATTR_KEY_TELEPHONE_NUMBER = "TL";
inline constexpr const char* ATTR_KEY_ADDRESS = "AD";
inline constexpr const char* ATTR_KEY_ACTUAL_ADDRESS = "$V";
inline constexpr const char* ATTR_KEY_VECHICLETYPE = "VT";
inline constexpr const char* ATTR_KEY_VP = "VP";
inline constexpr const char* ATTR_KEY_TRAFFICTHROUGH = "23";
inline constexpr const char* ATTR_KEY_NP = "NP";
inline constexpr const char* ATTR_KEY_ALLLANE = "AL";
// Also the first character of "23", the key of ATTR_KEY_TRAFFICTHROUGH, so a test for a prefix
// would mix the two up.
inline constexpr const char* ATTR_KEY_TMCID = "2";

// Attributes, by the names that readers ask for.
inline constexpr const char* ATTRNAME_UID = "UID";
// The constant and its text can differ widely, here PRIORITY and "Display Class". Lookups go by
// the text, so search for both when tracing a use.
inline constexpr const char* ATTRNAME_PRIORITY = "Display Class";
inline constexpr const char* ATTRNAME_THEME = "Theme Code";
inline constexpr const char* ATTRNAME_TYPE = "Feature Code";
inline constexpr const char* ATTRNAME_NAME = "Name";
// The same text as ATTRNAME_NAME and ATTRNAME_AIRPORT_NAME. The three cannot be told apart in a
// container keyed by text; the type of the feature has to decide.
inline constexpr const char* ATTRNAME_BRAND_NAME = "Name";
inline constexpr const char* ATTRNAME_ADMIN = "Admin Area";
inline constexpr const char* ATTRNAME_SHORTCUT_ID = "FC ID";
inline constexpr const char* ATTRNAME_AT_4 = "@4";
// "FC", "RT" and "RST" are also field names of a road record, at the indexes 3, 5 and 6 of
// RF_FIELD_NAME.
inline constexpr const char* ATTRNAME_FC = "FC";
inline constexpr const char* ATTRNAME_RST = "RST";
inline constexpr const char* ATTRNAME_RT = "RT";
inline constexpr const char* ATTRNAME_SPEED_CATEGORY = "Speed Category";
inline constexpr const char* ATTRNAME_CATEGORY_ID = "Category_ID";
inline constexpr const char* ATTRNAME_CATEGORY_ID2 = "Category_ID2";
inline constexpr const char* ATTRNAME_CATEGORY_ID3 = "Category_ID3";
// Differs from the "CategoryCom" of ATTRNAME_CATEGORY_COM by the underscore and the last letter;
// they are two names.
inline constexpr const char* ATTRNAME_CATEGORY_COMP = "Category_Comp";
inline constexpr const char* ATTRNAME_ROAD_ANGLE = "Road Angle";
inline constexpr const char* ATTRNAME_DISTANCE = "Distance";
inline constexpr const char* ATTRNAME_FREEWAY_LENGTH = "Freeway Length";
inline constexpr const char* ATTRNAME_BRIDGE_LENGTH = "Bridge Length";
inline constexpr const char* ATTRNAME_TUNNEL_LENGTH = "Tunnel Length";
inline constexpr const char* ATTRNAME_ROUT_LEVEL = "Rout Level";
inline constexpr const char* ATTRNAME_ROUT_SPEED = "Rout Speed";
inline constexpr const char* ATTRNAME_TOLL = "Toll";
inline constexpr const char* ATTRNAME_FERRY = "Ferry";
inline constexpr const char* ATTRNAME_HOV = "Hov";
inline constexpr const char* ATTRNAME_UNPAVEDROAD = "IsUnpavedRoad";
inline constexpr const char* ATTRNAME_INTERSECTION = "IsIntersection";
inline constexpr const char* ATTRNAME_HOUSE_NUMBER = "House Number";
// Index 9 of RF_FIELD_NAME, just before the house number at 10.
inline constexpr const char* ATTRNAME_STREET_NAME = "Street Name";
inline constexpr const char* ATTRNAME_CT = "CT";
inline constexpr const char* ATTRNAME_EDGE_ID = "Edge Id";
inline constexpr const char* ATTRNAME_SPEED_LIMIT = "Speed Limit";
inline constexpr const char* ATTRNAME_BASE_DOWN_LINKS = "Base Down Links";
inline constexpr const char* ATTRNAME_DOWN_LINKS = "Down Links";
inline constexpr const char* ATTRNAME_UPLINK = "UpLink";
inline constexpr const char* ATTRNAME_DRIVE_SIDE_FLAG = "Drive Side";
inline constexpr const char* ATTRNAME_FEATUREID = "FID";
inline constexpr const char* ATTRNAME_BACKWARD = "Back";
inline constexpr const char* ATTRNAME_FORWARD = "Fwd";
inline constexpr const char* ATTRNAME_TRAFFIC_FLOW = "DF";
inline constexpr const char* ATTRNAME_RA = "RA";
inline constexpr const char* ATTRNAME_SC_RA = "SC_RA";
// "SR" here and "SP" below are also record types.
inline constexpr const char* ATTRNAME_SR = "SR";
inline constexpr const char* ATTRNAME_SP = "SP";
inline constexpr const char* ATTRNAME_JV_MN = "MN";
inline constexpr const char* ATTRNAME_JV_ML = "ML";
inline constexpr const char* ATTRNAME_JV_MD = "MD";
// The same text as RECORD_TYPE_METADATA.
inline constexpr const char* ATTRNAME_JV_MT = "MT";
// A full attribute name like its neighbours, in spite of the prefix it shares with the short keys.
// It is the last field of area and line records, but index 14 of 21 in a road record.
inline constexpr const char* ATTR_KEY_SIMPLEVALUE = "Simple Value String";
// The shape names match index 2 of the tables: "ShapePoint" for PF, "ShapeLine" for RF and LF,
// "ShapeRing" for AF. The junction tables, such as CT and GS, say "Point" there.
inline constexpr const char* SHAPE_POINT = "ShapePoint";
inline constexpr const char* SHAPE_LINE = "ShapeLine";
inline constexpr const char* SHAPE_RING = "ShapeRing";
inline constexpr const char* BOUNDING_BOX = "Bounding Box";
inline constexpr const char* ATTRNAME_AD_ID = "Ad Id";
inline constexpr const char* ATTRNAME_RD_IDS = "Rd Ids";
inline constexpr const char* ATTRNAME_ADMIN_INFO = "Admin Info";
inline constexpr const char* ATTRNAME_CITY_CENTER = "City Center";
inline constexpr const char* ATTRNAME_ZIP_CODE = "Zip Code";
inline constexpr const char* ATTRNAME_POINT_ADDRESS = "Point Address";
inline constexpr const char* ATTRNAME_AIRPORT_CODE = "Airport Code";
// The same text as SHAPE_POINT, so either constant finds the same attribute.
inline constexpr const char* ATTRNAME_AIRPORT_POINT = "ShapePoint";
inline constexpr const char* ATTRNAME_AIRPORT_NAME = "Name";
// Not the "Point Address" of ATTRNAME_POINT_ADDRESS; a search for part of the text would match
// both.
inline constexpr const char* ATTRNAME_STREET_ADDRESS = "Address";
inline constexpr const char* ATTRNAME_PHONE_NUMBER = "Phone Number";
inline constexpr const char* ATTRNAME_CATEGORY_COM = "CategoryCom";
inline constexpr const char* ATTRNAME_POI_STREET = "Street";
inline constexpr const char* ATTRNAME_AIRPORT_ABBR = "AirportAbbr";
inline constexpr const char* ATTRNAME_TIME_ZONE = "Time Zone";
inline constexpr const char* ATTRNAME_IMG_AC = "AC";
inline constexpr const char* ATTRNAME_IMG_DC = "DC";
inline constexpr const char* ATTRNAME_IMG_POI_ATTRS = "ImgPoiAttrs";
inline constexpr const char* ATTRNAME_TMC_ID = "TMC ID";
inline constexpr const char* ATTRNAME_TMD_ID_RAW = "TMCID Raw";
inline constexpr const char* ATTRNAME_TMC_CAMINFO_COMP = "Camera Info Comp";
inline constexpr const char* ATTRNAME_SPEED_CAMERA_ID = "Cam Ids";
inline constexpr const char* ATTRNAME_SC_EXPAND = "ScExpand";
// Index 4 of SPF_FIELD_NAME but 5 of DPF_FIELD_NAME; the BPF and MPF tables have "Main Type" at
// index 4.
inline constexpr const char* ATTRNAME_CATEGORY_TYPE = "Category Type";
inline constexpr const char* ATTRNAME_COUNTRY = "Country";
inline constexpr const char* ATTRNAME_DIRECTION = "Direction";
inline constexpr const char* ATTRNAME_LABEL_POSITION = "Label Position";
inline constexpr const char* ATTRNAME_FONT = "Font";

// The fields of each record type in the order of the record, and the types of fuel.
inline constexpr const char* RF_FIELD_NAME[] = {"Record Type",
                                                "Record ID",
                                                "ShapeLine",
                                                "FC",
                                                "DF",
                                                "RT",
                                                "RST",
                                                "Speed Category",
                                                "Lane Category",
                                                "Street Name",
                                                "House Number",
                                                "Admin Area",
                                                "Border",
                                                "Attributes",
                                                "Simple Value String",
                                                "Construction Status",
                                                "Speed Limit",
                                                "TMC ID",
                                                "Block Passenger",
                                                "Time Zone",
                                                "Lane Information"};
// The position in the table is the position in the record, so an entry put in or taken out shifts
// the names of the fields behind it. The admin area is at 7 here, at 11 for roads and at 10 for
// PF.
inline constexpr const char* AF_FIELD_NAME[] = {
    "Record Type",  "Record ID", "ShapeRing",  "Display Class", "Theme Code",
    "Feature Code", "Name",      "Admin Area", "Attributes",    "Simple Value String"};
// The same as the table for areas but for the shape at index 2.
inline constexpr const char* LF_FIELD_NAME[] = {
    "Record Type",  "Record ID", "ShapeLine",  "Display Class", "Theme Code",
    "Feature Code", "Name",      "Admin Area", "Attributes",    "Simple Value String"};
// 20 fields. "Sub-type" at index 13 has a hyphen; the "Sub Type" of the longer tables below is
// another field, at index 5.
inline constexpr const char* PF_FIELD_NAME[] = {
    "Record Type",     "Record ID",       "ShapePoint",  "Display Class",
    "Theme Code",      "Feature Code",    "Name",        "Phone Number",
    "Postal Code",     "Entry Road name", "Admin Area",  "Actual address",
    "Chain id",        "Sub-type",        "Attributes",  "Simple Value String",
    "Category String", "Brand Icon",      "ON Language", "Media Pair"};
// The first four fields are common to the CT, GS, SR, SP, LC, TB, BF, JV and TS tables, so code
// for the point at index 2 and the participants at 3 can serve them all.
inline constexpr const char* CT_FIELD_NAME[] = {
    "Record Type", "Record ID", "Point", "Participant IDs", "Type of Restriction", "Attributes"};
// Just the four common fields, like TB_FIELD_NAME.
inline constexpr const char* GS_FIELD_NAME[] = {"Record Type", "Record ID", "Point",
                                                "Participant IDs"};
inline constexpr const char* SR_FIELD_NAME[] = {"Record Type",     "Record ID",     "Point",
                                                "Participant IDs", "Official Name", "Exit Number",
                                                "Route Number",    "Attributes"};
// Two fields more than SR_FIELD_NAME, at the indexes 5 and 6, which push the exit number, the
// route number and the attributes back by two.
inline constexpr const char* SP_FIELD_NAME[] = {
    "Record Type", "Record ID",         "Point",       "Participant IDs", "Official Name",
    "Place Name",  "Other Destination", "Exit Number", "Route Number",    "Attributes"};
// Not fields of a record but a list of values, reached by position: 0 is "Gasoline", 5 "Diesel"
// and 7 "Electric".
inline constexpr const char* FUEL_TYPE_NAME[] = {"Gasoline", "E85",    "HyDrogen",  "CNG",
                                                 "LPG",      "Diesel", "Biodiesel", "Electric"};
inline constexpr const char* LC_FIELD_NAME[] = {"Record Type", "Record ID", "Point",
                                                "Participant IDs", "Lane Pair"};
inline constexpr const char* TB_FIELD_NAME[] = {"Record Type", "Record ID", "Point",
                                                "Participant IDs"};
// BF, JV and TS have the layout of CT_FIELD_NAME; the field at index 4 is what sets them apart.
inline constexpr const char* BF_FIELD_NAME[] = {
    "Record Type", "Record ID", "Point", "Participant IDs", "Bifurcation Type", "Attributes"};
inline constexpr const char* JV_FIELD_NAME[] = {
    "Record Type", "Record ID", "Point", "Participant IDs", "Junction View Info", "Attributes"};
inline constexpr const char* TS_FIELD_NAME[] = {
    "Record Type", "Record ID", "Point", "Participant IDs", "Traffic Signal Location",
    "Attributes"};
// Without the "DF" field of a road record, "RT" and "RST" move up to 4 and 5, and "TMC ID" is at 9
// instead of 17. The unknown fields hold their places so that the names behind them keep the right
// index.
inline constexpr const char* TF_FIELD_NAME[] = {
    "Record Type", "Record ID", "ShapeLine", "FC",        "RT",        "RST",       "Unknown 1",
    "Unknown 2",   "Unknown 3", "TMC ID",    "Unknown 4", "Unknown 5", "Unknown 6", "Unknown 7"};
// 26 fields. The first 20 follow PF_FIELD_NAME except at the indexes 2, 4, 5 and 9; the parent is
// the last, at 25.
inline constexpr const char* SPF_FIELD_NAME[] = {
    "Record Type",     "Record ID",  "ShapeLine",   "Display Class",
    "Category Type",   "Sub Type",   "Name",        "Phone Number",
    "Postal Code",     "Addressing", "Admin Area",  "Actual address",
    "Chain id",        "Sub-type",   "Attributes",  "Simple Value String",
    "Category String", "Brand Icon", "ON Language", "Media Pair",
    "Unknown 1",       "New Name",   "New Admin",   "Unknown 2",
    "Unknown 3",       "Parent ID"};
// Differs from SPF_FIELD_NAME at two places: the shape at index 2 is a point, and index 4 is "Main
// Type".
inline constexpr const char* BPF_FIELD_NAME[] = {
    "Record Type",     "Record ID",  "ShapePoint",  "Display Class",
    "Main Type",       "Sub Type",   "Name",        "Phone Number",
    "Postal Code",     "Addressing", "Admin Area",  "Actual address",
    "Chain id",        "Sub-type",   "Attributes",  "Simple Value String",
    "Category String", "Brand Icon", "ON Language", "Media Pair",
    "Unknown 1",       "New Name",   "New Admin",   "Unknown 2",
    "Unknown 3",       "Parent ID"};
// The same as BPF_FIELD_NAME but with a line as the shape at index 2.
inline constexpr const char* MPF_FIELD_NAME[] = {
    "Record Type",     "Record ID",  "ShapeLine",   "Display Class",
    "Main Type",       "Sub Type",   "Name",        "Phone Number",
    "Postal Code",     "Addressing", "Admin Area",  "Actual address",
    "Chain id",        "Sub-type",   "Attributes",  "Simple Value String",
    "Category String", "Brand Icon", "ON Language", "Media Pair",
    "Unknown 1",       "New Name",   "New Admin",   "Unknown 2",
    "Unknown 3",       "Parent ID"};
// Eight fields, with the name at index 6 as in PF_FIELD_NAME. The code for PF does not fit beyond
// that: index 3 is unknown here and 7 is the font direction, not the phone number.
inline constexpr const char* DPF_FIELD_NAME[] = {"Record Type", "Record ID",     "ShapePoint",
                                                 "Unknown 1",   "Unknown 2",     "Category Type",
                                                 "Name",        "Font Direction"};

}  // namespace Qz::MapDb::PlombSymbol
