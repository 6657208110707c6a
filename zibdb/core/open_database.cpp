/*
 * Builds and tears down the block that owns one database: its tables, name and node stores, undo
 * overlay and free via state. The constructor gives each of these members its own empty heap
 * object, so other code can follow the pointers without asking whether a part exists. The pointer
 * to the active block lives here too, and the overlay code reaches the tables through it.
 */
#include "zibdb/core/open_database.h"

#include "zibdb/core/attribute_table.h"
#include "zibdb/core/color_table.h"
#include "zibdb/core/component_table.h"
#include "zibdb/core/connection_table.h"
#include "zibdb/core/dcode_table.h"
#include "zibdb/core/error_table.h"
#include "zibdb/core/footprint_table.h"
#include "zibdb/core/layer_table.h"
#include "zibdb/core/name_table.h"
#include "zibdb/core/net_table.h"
#include "zibdb/core/node_store.h"
#include "zibdb/core/note_table.h"
#include "zibdb/core/obstacle_table.h"
#include "zibdb/core/overlay.h"
#include "zibdb/core/package_table.h"
#include "zibdb/core/padstack_table.h"
#include "zibdb/core/pin_map.h"
#include "zibdb/core/report_table.h"
#include "zibdb/core/strategy_table.h"
#include "zibdb/core/text_table.h"
#include "zibdb/core/unknown_store.h"
#include "zibdb/geometry/free_via_state.h"

// Starts null. The change hooks in aftermath.cpp dereference it directly, so it must be set before
// a table reports anything.
DbBlock* activeDb = nullptr;

DbBlock::DbBlock()
    : names(std::make_unique<NameTable>()),
      unknown(std::make_unique<UnknownStore>()),
      strategies(std::make_unique<StrategyTable>()),
      attributes(std::make_unique<AttributeTable>()),
      layers(std::make_unique<LayerTable>()),
      padstacks(std::make_unique<PadstackTable>()),
      footprints(std::make_unique<FootprintTable>()),
      packages(std::make_unique<PackageTable>()),
      components(std::make_unique<ComponentTable>()),
      nets(std::make_unique<NetTable>()),
      connections(std::make_unique<ConnectionTable>()),
      obstacles(std::make_unique<ObstacleTable>()),
      texts(std::make_unique<TextTable>()),
      notes(std::make_unique<NoteTable>()),
      colorRules(std::make_unique<ColorTable>()),
      reports(std::make_unique<ReportTable>()),
      errors(std::make_unique<ErrorTable>()),
      dcodes(std::make_unique<DcodeTable>()),
      pinMap(std::make_unique<PinMap>()),
      nodes(std::make_unique<NodeStore>()),
      overlay(std::make_unique<Overlay>()),
      freeVias(std::make_unique<FreeViaState>()) {}

// Deleting through a unique_ptr needs the complete type, which the includes above supply.
DbBlock::~DbBlock() = default;
