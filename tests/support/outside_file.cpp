/*
 * Writes a board file record by record with DbWrite, without building a board first. The
 * constructor opens the file and writes its tag, the destructor writes the end record and closes
 * it, so the file is complete only once the object is gone. What is added in between lands in the
 * order of the calls, and records refer to each other by number, which the caller must keep in
 * step with that order. DbWrite is not told which file it writes to, so only one such object
 * should live at a time.
 */
#include "support/outside_file.h"

#include <memory>

OutsideFile::OutsideFile(const std::string& path) {
  DbFileOpen(path.c_str(), 'w');
  DbFileTag tag;
  DbWrite(kKindFileTag, &tag);
}

OutsideFile::~OutsideFile() {
  DbFileTag tag;
  DbWrite(kKindFileEnd, &tag);
  DbFileClose('w');
}

OutsideFile& OutsideFile::add(int kind, const void* record,
                              std::initializer_list<const char*> names) {
  // Names go out as records of their own, ahead of the record that they belong to. The string is a
  // copy because DbWrite takes a pointer to data that is not const.
  for (const char* name : names) DbWrite(kKindName, std::string(name).data());
  DbWrite(kind, const_cast<void*>(record));
  return *this;
}

dbView OutsideFile::header(int layers, int viaPadstacks) {
  dbView header;
  DbDefault(kKindHeader, &header, 1);
  header.layerCount = header.netLayerCount = int16_t(layers);
  header.viaPadstackCount = int16_t(viaPadstacks);
  return header;
}

OutsideFile& OutsideFile::ground(int viaPadstacks, int flags) {
  dbView h = header(2, viaPadstacks);
  h.flags = int16_t(flags);
  add(kKindHeader, &h);
  // All layers up to kMaxLayers are written, and layer 0 too, though the header counts only two.
  // Layers 1 and 2 name each other as their pair, the rest have none.
  for (int i = 0; i <= kMaxLayers; i++) {
    DbLev layer;
    DbDefault(kKindLayer, &layer, i);
    layer.flags = kLayerRouting;
    layer.pairedLayer = uint8_t(i == 1 ? 2 : i == 2 ? 1 : 0);
    const char* name = i == 0 ? "GLOBAL" : i == 1 ? "TOP" : i == 2 ? "BOT" : "SPARE";
    add(kKindLayer, &layer, {name, name, name});
  }
  for (int i = 0; i < viaPadstacks; i++) {
    DbThru via = {};
    // Each padstack gets its own size: 300, 330, 360 and so on.
    const int size = 300 + 30 * i;
    for (DbThruLev& level : via.level) level = {size, size, size, size, 0, kShapeRound, 0, 0};
    add(kKindPadstack, &via, {("VIA" + std::to_string(i)).c_str()});
  }
  return *this;
}

OutsideFile& OutsideFile::footprint(const char* name, std::initializer_list<DbSymPad> pads) {
  const auto record = std::make_unique<DbSym>();
  DbWrite(kKindName, std::string(name).data());
  for (const DbSymPad& pad : pads) {
    // Pads count from 1, so pad[0] stays empty; the names of two pads are "1" and "2".
    record->pad[++record->padCount] = pad;
    DbWrite(kKindName, std::to_string(record->padCount).data());
  }
  return add(kKindFootprint, record.get());
}

OutsideFile& OutsideFile::component(const char* name, int footprint, int x, int y, int flags) {
  DbComp record = {};
  record.x = x;
  record.y = y;
  record.footprint = int16_t(footprint);
  record.flags = int16_t(flags);
  return add(kKindComponent, &record, {name, "", ""});
}

OutsideFile& OutsideFile::net(const char* name) {
  DbNet record;
  DbDefault(kKindNet, &record, 1);
  return add(kKindNet, &record, {name});
}

OutsideFile& OutsideFile::connection(int from, int fromPin, int to, int toPin, int net) {
  // make_unique clears the record, so both corners have layer 0 and the connection is unrouted.
  const auto record = std::make_unique<DbConn>();
  record->fromComp = int16_t(from);
  record->fromPin = int16_t(fromPin);
  record->toComp = int16_t(to);
  record->toPin = int16_t(toPin);
  record->net = int16_t(net);
  record->cornerCount = 2;
  return add(kKindConnection, record.get());
}

void writeTwoParts(const std::string& path, int flags) {
  OutsideFile file(path);
  file.ground(1, flags);
  file.footprint("TWO", {{0, -3000, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
  file.component("U1", 1, 200000, 300000).component("U2", 1, 260000, 300000);
  // From pin 2 of the first component, U1, to pin 1 of the second, U2, on the first net.
  file.net("N1").connection(1, 2, 2, 1, 1);
}
