// The open databases. Exactly one is active, and nearly every routine works on that one.
//
// A database owns its tables. They exist from its creation on; the header's `loaded` tells
// whether they hold a board.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "zibdb/core/database/save_history.h"
#include "zibdb/records.h"

struct AttributeTable;
struct ColorTable;
struct ComponentTable;
struct ConnectionTable;
struct DcodeTable;
struct ErrorTable;
struct FootprintTable;
struct FreeViaState;
struct LayerTable;
struct NameTable;
struct NetTable;
struct NodeStore;
struct NoteTable;
struct ObstacleTable;
struct Overlay;
struct PackageTable;
struct PadstackTable;
struct PinMap;
struct ReportTable;
class SegmentLists;
struct StrategyTable;
struct TextTable;
struct UnknownStore;

struct DbBlock {
  DbBlock();
  ~DbBlock();

  uint8_t id = 0;       ///< also the number of its heap
  bool closed = false;  ///< DbClose was here: nobody misses it
  std::string name;     ///< usually its file
  dbView header;
  int32_t extentsTrusted = 0;  ///< puts keep the extents that a record carries
  int32_t createdAt = 0;       ///< calendar time
  SaveHistory saves;

  std::unique_ptr<NameTable> names;
  std::unique_ptr<UnknownStore> unknown;
  std::unique_ptr<StrategyTable> strategies;
  std::unique_ptr<AttributeTable> attributes;
  std::unique_ptr<LayerTable> layers;
  std::unique_ptr<PadstackTable> padstacks;
  std::unique_ptr<FootprintTable> footprints;
  std::unique_ptr<PackageTable> packages;
  std::unique_ptr<ComponentTable> components;
  std::unique_ptr<NetTable> nets;
  std::unique_ptr<ConnectionTable> connections;
  std::unique_ptr<ObstacleTable> obstacles;
  std::unique_ptr<TextTable> texts;
  std::unique_ptr<NoteTable> notes;
  std::unique_ptr<ColorTable> colorRules;
  std::unique_ptr<ReportTable> reports;
  std::unique_ptr<ErrorTable> errors;
  std::unique_ptr<DcodeTable> dcodes;
  std::unique_ptr<PinMap> pinMap;
  std::unique_ptr<NodeStore> nodes;
  std::unique_ptr<Overlay> overlay;
  std::unique_ptr<FreeViaState> freeVias;
  std::unique_ptr<SegmentLists> segments;  ///< from ReconnAddSeg to ReconnNet, else null
};

/// The database that calls work on, null when there is none.
extern DbBlock* activeDb;

/// The active database; without one the program ends with error `code` and `place`.
DbBlock& requireDb(int code, int place);

bool isOpen(const DbBlock* database);  ///< it may have been deleted meanwhile

int64_t tableBytes();  ///< of the records of the active database

/// Deletes the databases that DbClose has closed, those that were only created aside.
void deleteClosedDatabases();

/// Raises the extents-trusted switch and puts back what it was.
class TrustExtents {
 public:
  explicit TrustExtents(DbBlock& db, int trusted = 1) : db_(db), before_(db.extentsTrusted) {
    db.extentsTrusted = trusted;
  }
  ~TrustExtents() { db_.extentsTrusted = before_; }
  TrustExtents(const TrustExtents&) = delete;
  TrustExtents& operator=(const TrustExtents&) = delete;

 private:
  DbBlock& db_;
  int32_t before_;
};
