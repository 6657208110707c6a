// For those who derive something from the board's copper, and must know when to do it again.
#pragma once

/// Becomes another number whenever components, footprints, padstacks, obstacles, nets, connections,
/// layers or attributes of the active database are stored, deleted or moved.
unsigned DbCopperChanges();
/// The same for texts, which join nothing.
unsigned DbTextChanges();

void noteRuleChange();  ///< from the tables of layers and attributes, which count no changes
