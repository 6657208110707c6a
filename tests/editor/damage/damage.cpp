/*
 * Turns words such as "Obs.width=-1" into changes to the bytes of a board file. damaged() cuts the
 * file into entries, applies the words from left to right and joins the entries again, while
 * anyDamage() makes up one such word at random. Both rest on the table kFields, which maps the
 * names in a word to a record kind, an offset and a size. No value is checked for sense here, so
 * the loader may refuse the result.
 */
#include "damage.h"

#include <climits>
#include <cstring>
#include <sstream>
#include <vector>

#include "zibdb.h"

namespace {

// One thing that a word can name. The offset counts from the end of the record head, and a size of
// 0 stands for removal of the whole record.
struct Field {
  int kind;
  const char *record, *name;
  size_t offset, size;
};

using DbHeader = dbView;
// F pastes kOf and Db onto one short tag, so a record in the table needs both a constant here and
// a struct with that tag.
constexpr int kOfHeader = kKindHeader, kOfSf = kKindRoutingStrategy, kOfPs = kKindPlacementStrategy,
              kOfLev = kKindLayer, kOfThru = kKindPadstack, kOfSym = kKindFootprint,
              kOfPack = kKindPackage, kOfComp = kKindComponent, kOfNet = kKindNet,
              kOfConn = kKindConnection, kOfObs = kKindObstacle, kOfText = kKindText,
              kOfColor = kKindColorRule, kOfAttr = kKindAttribute, kOfReport = kKindReport,
              kOfError = kKindError, kOfDcode = kKindDcode;

// clang-format off
#define F(R, name) {kOf##R, #R, #name, offsetof(Db##R, name), sizeof(Db##R::name)}
// Kinds without this entry in kFields, such as Header and Net, cannot be removed: "Net.gone" makes
// applyWord() throw.
#define GONE(R) {kOf##R, #R, "gone", 0, 0}
// The index becomes part of the name: CORNER(Obs, 1) gives "corner[1].via", and a word must spell
// it that way.
#define CORNER(R, n) F(R, corner[n].x), F(R, corner[n].y), F(R, corner[n].width), \
    F(R, corner[n].via), F(R, corner[n].layer), F(R, corner[n].flags)
// The extra "all" covers the first sixteen bytes of a level, so "Thru.level[0].all=7" writes 7
// into four 32-bit numbers at once.
#define LEVEL(n) F(Thru, level[n].left), F(Thru, level[n].top), F(Thru, level[n].extraSize), \
    F(Thru, level[n].shape), F(Thru, level[n].flags), F(Thru, level[n].angle), \
    {kOfThru, "Thru", "level[" #n "].all", offsetof(DbThru, level[n]), 4 * sizeof(int32_t)}

// anyDamage() draws evenly from these entries, so a record with many of them is hit more often. An
// array index that is not listed cannot be named.
constexpr Field kFields[] = {
    F(Header, baseUnitInches), F(Header, displayPerBase), F(Header, resolution),
    F(Header, oldWidthUnit), F(Header, routingGrid), F(Header, viaGrid), F(Header, visibleGridX),
    F(Header, visibleGridY), F(Header, placementGridX), F(Header, placementGridY),
    F(Header, detailGridX), F(Header, detailGridY), F(Header, datumX), F(Header, datumY),
    F(Header, flags), F(Header, backupMinutes), F(Header, netLayerCount), F(Header, layerCount),
    F(Header, viaPadstackCount), F(Header, xMin), F(Header, yMax), F(Header, displayListX),
    F(Header, viewLeft), F(Header, viewTop), F(Header, viewCentreX), F(Header, viewHeight),
    F(Header, viewWidth), F(Header, firstWindowX), F(Header, currentWindowY),
    F(Header, activeMilliseconds), F(Header, lastSweep), F(Header, displayResolution),
    F(Header, displayUnit), F(Header, displayDigits), F(Header, resolutionDigits),
    F(Header, inchDigits), F(Header, uidCounter), F(Header, rotationStep), F(Header, rotationGrid),
    F(Header, drillChartX), F(Header, drillChartY), F(Header, drillChartSetting),
    F(Header, drillSymbolCount), F(Header, drillSymbolSize), F(Header, drillSymbolLineWidth),
    F(Header, drillSymbol[1].halfHole), F(Header, drillSymbol[1].symbol), F(Header, marks),
    F(Header, thermalGapA), F(Header, thermalGapB), F(Header, thermalSpoke),
    F(Header, largeThermalGapA), F(Header, largeThermalGapB), F(Header, largeThermalSpoke),
    F(Header, pendingScale), F(Header, fanout[0]), F(Header, fanout[1]), F(Header, fanout[5]),
    F(Header, fanoutDistance), F(Header, freeViaComponentCount), F(Header, planeFanoutFreeVias),
    F(Header, signalFanoutFreeVias), F(Header, fanoutVia), F(Header, fanoutOnlyThatVia), F(Header, testPitch),
    GONE(Sf), F(Sf, flags), F(Sf, passFlags[0]), F(Sf, passFlags[1]), F(Sf, viaCost[0]),
    F(Sf, hopCost[0]), F(Sf, searchLimit[0]), F(Sf, searchLimit[1]), F(Sf, iterate[1]),
    F(Sf, layerUse[1]), F(Sf, layerUse[14]), F(Sf, layerCost[1]), F(Sf, layerBottleneck[1]),
    F(Sf, mapWidth), F(Sf, mapHeight), F(Sf, overlapX), F(Sf, overlapY), F(Sf, routeMode),
    F(Sf, startDirection[0]), F(Sf, currentDirection[1]),
    GONE(Ps), F(Ps, phase[0]), F(Ps, phase[1]), F(Ps, state[1]), F(Ps, percent1[0]),
    F(Ps, percent2[0]), F(Ps, clusterCount[0]), F(Ps, clusterCount[2]), F(Ps, primaryDir),
    F(Ps, secondaryDir), F(Ps, options),
    GONE(Lev), F(Lev, padToPad), F(Lev, trackToPad), F(Lev, trackToTrack), F(Lev, viaToVia),
    F(Lev, padToVia), F(Lev, trackToVia), F(Lev, spacing7), F(Lev, size8), F(Lev, flags),
    F(Lev, pairedLayer),
    GONE(Thru), F(Thru, flags), LEVEL(0), LEVEL(1), LEVEL(3), LEVEL(14),
    F(Sym, footprintClass), F(Sym, flags), F(Sym, original), F(Sym, insertX), F(Sym, pad[1].x),
    F(Sym, pad[2].y), F(Sym, pad[1].padstack), F(Sym, pad[1].flags),
    GONE(Pack), F(Pack, flags), F(Pack, pin[1].pinGroup), F(Pack, pin[1].gateGroup),
    F(Pack, pin[1].pinType),
    GONE(Comp), F(Comp, uid), F(Comp, xMin), F(Comp, yMax), F(Comp, x), F(Comp, y),
    F(Comp, clusterRadius), F(Comp, flags), F(Comp, footprint), F(Comp, group), F(Comp, cluster),
    F(Comp, rotation), F(Comp, freeVia), F(Comp, package), F(Comp, insertOrder),
    F(Net, routeLayers), F(Net, minWidth), F(Net, connWidth), F(Net, maxWidth),
    F(Net, lengthGroup), F(Net, weight), F(Net, reconnection), F(Net, minLength),
    F(Net, maxLength), F(Net, flags),
    GONE(Conn), F(Conn, xMin), F(Conn, yMax), F(Conn, fromComp), F(Conn, toComp), F(Conn, fromPin),
    F(Conn, toPin), F(Conn, net), F(Conn, flags), CORNER(Conn, 0), CORNER(Conn, 1),
    CORNER(Conn, 2), F(Conn, corner[0].subnet), F(Conn, corner[1].companion),
    GONE(Obs), F(Obs, uid), F(Obs, xMin), F(Obs, yMax), F(Obs, width), F(Obs, fillPitch),
    F(Obs, layer), F(Obs, kind), F(Obs, fill), F(Obs, fillAngle), F(Obs, flags), F(Obs, net),
    F(Obs, owner), F(Obs, pourOrder), F(Obs, clearance), CORNER(Obs, 0), CORNER(Obs, 1),
    CORNER(Obs, 4),
    GONE(Text), F(Text, xMin), F(Text, strokeWidth), F(Text, height), F(Text, x), F(Text, y),
    F(Text, radius), F(Text, rotation), F(Text, owner), F(Text, widthPercent), F(Text, charAngle),
    F(Text, layer), F(Text, type), F(Text, flags), F(Text, text[0]),
    GONE(Color), F(Color, rule), F(Color, kind), F(Color, layer), F(Color, value),
    F(Attr, key), F(Attr, majorKind), F(Attr, minorKind), F(Attr, majorId), F(Attr, minorId),
    F(Attr, word), F(Attr, value),
    GONE(Report), F(Report, flags), F(Report, shiftX), F(Report, rotation),
    F(Report, scaleNumerator), F(Report, scaleDenominator), F(Report, layerCount),
    F(Report, layer[1].rule), F(Report, layer[1].kind), F(Report, layer[1].layer),
    F(Error, x), F(Error, object1), F(Error, object2), F(Error, detail1), F(Error, kind1),
    F(Error, kind2), F(Error, type), F(Error, flags), F(Error, actual),
    F(Dcode, number), F(Dcode, kind), F(Dcode, shape), F(Dcode, width), F(Dcode, height),
    F(Dcode, value), F(Dcode, flags),
};
// clang-format on

constexpr size_t kRecordHead = 4;  ///< its kind and its length

/// One record of a file with its names ahead of it.
struct Entry {
  std::string names, record;
  // An empty entry, either removed or left open at the end of the file, gives 0 and has no byte to
  // read.
  int kind() const { return record.empty() ? 0 : record[0]; }
};

// Goes from head to head: byte 0 is the kind, bytes 2 and 3 are the length without the head, so a
// length of 20 takes 24 bytes. The last entry stays open; it is empty or holds names that no
// record follows. Up to three bytes left over at the end are dropped.
std::vector<Entry> entriesOf(const std::string& file) {
  std::vector<Entry> entries(1);
  for (size_t at = 0; at + kRecordHead <= file.size();) {
    uint16_t length;
    std::memcpy(&length, &file[at + 2], sizeof length);
    // substr stops at the end of the file, so a length that points past it gives a shorter record.
    const std::string record = file.substr(at, kRecordHead + length);
    at += record.size();
    if (record[0] == kKindName) {
      entries.back().names += record;
    } else {
      entries.back().record = record;
      entries.emplace_back();
    }
  }
  return entries;
}

void change(Entry& entry, const Field& field, double value) {
  // The names go together with their record, and the emptied record then fails the size check
  // below, so nothing is written.
  if (field.size == 0) entry = {};
  // A record too short for the field, say with fewer corners than corner[4] needs, stays as it
  // was.
  if (kRecordHead + field.offset + field.size > entry.record.size()) return;
  char* const place = &entry.record[kRecordHead + field.offset];
  // The range takes in signed and unsigned 32-bit numbers, so -1 and 4294967295 both keep their
  // bits, and 1e300 is cut to the upper end before the cast could overflow.
  const auto whole = static_cast<int64_t>(std::clamp<double>(value, INT_MIN, UINT_MAX));
  // Eight-byte fields are taken as doubles. Others get the low bytes of the whole number, four at
  // a time, which counts on little-endian order: 300 leaves 44 in a one-byte field.
  if (field.size == sizeof value)
    std::memcpy(place, &value, sizeof value);
  else
    for (size_t at = 0; at < field.size; at += sizeof(int32_t))
      std::memcpy(place + at, &whole, std::min(field.size, sizeof(int32_t)));
}

// In "Obs2.width=-1" digits is 3, point 4 and equals 10, which gives record "Obs", number 2 and
// field "width". Without a number, digits falls on the point, atoi gives 0 and all records of the
// kind are changed.
void applyWord(std::vector<Entry>& entries, const std::string& word) {
  const size_t point = word.find('.'), digits = word.find_first_of(".123456789");
  // Without "=" the field name runs to the end of the word, and the value becomes 0.
  const size_t equals = std::min(word.find('='), word.size());
  const Field* field = std::ranges::find_if(kFields, [&](const Field& f) {
    return word.substr(0, digits) == f.record &&
           word.substr(point + 1, equals - point - 1) == f.name;
  });
  if (field == std::end(kFields)) throw std::invalid_argument(word);
  const int chosen = std::atoi(&word[digits]);
  // Counts from 1 among the records still there: in "Obs1.gone Obs1.width=5" the second word
  // reaches what was the second obstacle.
  int number = 0;
  for (Entry& entry : entries)
    if (entry.kind() == field->kind && (++number == chosen || chosen == 0))
      change(entry, *field, equals < word.size() ? std::atof(&word[equals + 1]) : 0);
}

std::string anyValue(const Field& field, std::mt19937& dice) {
  constexpr const char* kFractions[] = {"0", "-1", "1e-9", "1e-7", "1e-3", "1", "1000", "1e300"};
  constexpr int kLengths[] = {0,       1,       2,       -1,       -6000,      60000,   1 << 20,
                              1 << 23, 1 << 26, 1 << 29, -1 << 23, -(1 << 29), INT_MAX, INT_MIN};
  constexpr int kNumbers[] = {0, 1, 2, 3, 4, 5, 7, 12, 14, 18, 30, 31, 100, -1, -2, 32767, -32768};
  if (field.size == sizeof(double)) return kFractions[dice() % std::size(kFractions)];
  if (field.size >= sizeof(int32_t)) return std::to_string(kLengths[dice() % std::size(kLengths)]);
  const unsigned bits = 8 * field.size;
  // One time in three a small field gets a single set bit or any number that fits, for one byte a
  // power of two up to 128 or 0 to 255.
  if (dice() % 3 == 0)
    return std::to_string(dice() % 2 ? 1 << dice() % bits : dice() % (1 << bits));
  return std::to_string(kNumbers[dice() % std::size(kNumbers)]);
}

}  // namespace

std::string damaged(const std::string& file, const std::string& damage) {
  std::vector<Entry> entries = entriesOf(file);
  std::istringstream words(damage);
  for (std::string word; words >> word;) applyWord(entries, word);
  std::string result;
  for (const Entry& entry : entries) result += entry.names + entry.record;
  return result;
}

// If the file has no record of the drawn kind, the word is still valid but changes nothing.
std::string anyDamage(const std::string& file, std::mt19937& dice) {
  const Field& field = kFields[dice() % std::size(kFields)];
  const size_t records = std::ranges::count(entriesOf(file), field.kind, &Entry::kind);
  // Of ten records, half of the draws consider the first four and the other half all ten.
  const size_t first = std::min<size_t>(records, dice() % 2 ? 4 : records);  // matter most
  std::string word = field.record;
  // One time in three the number is left out, so the word hits every record of the kind. Asking
  // for more than one record also keeps first above zero for the modulo.
  if (records > 1 && dice() % 3) word += std::to_string(1 + dice() % first);
  word += std::string(".") + field.name;
  return field.size == 0 ? word : word + "=" + anyValue(field, dice);
}
