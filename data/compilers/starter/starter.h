// What a new installation has: templates, libraries and a board to look at.
#pragma once

#include <string>

#include "source.h"
#include "zibdb/lengths.h"

constexpr BoardUnit kInches = {1.0 / 60000, kUnitsPerMil, false};

/// Makes a new active board with the layers, colours and sizes of the sources.
void newBoard(const std::string& sources, int copperLayers, const BoardUnit& = kInches);

/// Gives the active board the sweeps of the source, with every layer switched on.
void makeRoutingStrategy(const std::string& source);
void makePlacementStrategy(const std::string& source);

/// Makes every footprint of the source, with its padstacks, in the active database.
void makeFootprints(const std::string& source);

/// Places and connects the parts of the source on the active board.
void makeDemo(const std::string& source, const std::string& library);
void turnNamesUpright();  ///< where their parts stand upside down

// Layers of every board, by their built-in place.
constexpr int kTop = 1, kBottom = 2, kGroundPlane = 3, kPowerPlane = 4, kLastCopper = 16;
constexpr int kMaskTop = 17, kMaskBottom = 18, kPasteTop = 19, kSilkTop = 21, kAssemblyTop = 23;
constexpr int kDrillDrawing = 25;
constexpr int kDrill = 26;

int layerNamed(Line& line);  ///< by its next word

/// A padstack of copper on all layers around a hole, or a surface mount pad when `hole` is 0.
/// One of the same name is taken as it is.
int padstack(const std::string& name, int width, int height, int hole, bool square);
