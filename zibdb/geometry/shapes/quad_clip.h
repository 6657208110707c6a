// Cutting copper off at the edges of a quad tree.
#pragma once

struct CopperItem;
struct QuadTree;

/// Shortens the item to what lies inside the tree; false when nothing does.
bool clipToTree(const QuadTree& tree, CopperItem& item);
