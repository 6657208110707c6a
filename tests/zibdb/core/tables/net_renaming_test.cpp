/*
 * Checks how nets of a board are matched with those of a design by the pins they share, when the
 * names differ. The cases are tables of pins per net, and one parameterised test compares the
 * resulting map of old to new names.
 */
#include "zibdb/net_renaming.h"

#include <gtest/gtest.h>

namespace {

using Names = std::map<std::string, std::string>;

// The map leads from a net's name on the board to its new name. Nets that keep their name are
// absent, so an empty map means no renaming.
struct Renaming {
  const char* name;
  PinsOfNets board, design;
  Names renamed;
};

// Lets GoogleTest print a case by its name. It must stay in the namespace of the type to be found.
void PrintTo(const Renaming& renaming, std::ostream* out) { *out << renaming.name; }

class RenamedNets : public testing::TestWithParam<Renaming> {};

TEST_P(RenamedNets, AreKnownByTheirPins) {
  const Renaming& nets = GetParam();
  EXPECT_EQ(renamedNets(nets.board, nets.design), nets.renamed);
}

// A net that still has pins of its own keeps its name: X holds pin 3, so A cannot become X. A net
// without pins gives its name up and takes a free one. In the last case A becomes X, B takes the
// freed A, and the empty X is left with B.
INSTANTIATE_TEST_SUITE_P(Where, RenamedNets,
                         testing::Values(Renaming{"MostPinsStayTogether",
                                                  {{"A", {"1", "2", "3"}}},
                                                  {{"X", {"1", "2"}}, {"Y", {"3"}}},
                                                  {{"A", "X"}}},
                                         Renaming{"MostPinsHaveGoneWithTheirParts",
                                                  {{"A", {"1", "2", "3", "4", "5"}}},
                                                  {{"X", {"1", "2"}}},
                                                  {{"A", "X"}}},
                                         Renaming{"AnotherNetKeepsTheName",
                                                  {{"A", {"1", "2"}}, {"X", {"3"}}},
                                                  {{"X", {"1", "2", "3"}}},
                                                  {}},
                                         Renaming{"ANetWithoutPinsHasTheName",
                                                  {{"A", {"1", "2"}}, {"X", {}}},
                                                  {{"X", {"1", "2"}}},
                                                  {{"A", "X"}, {"X", "A"}}},
                                         Renaming{"TheNameThatBecomesFreeIsTaken",
                                                  {{"A", {"1", "2"}}, {"B", {"3", "4"}}, {"X", {}}},
                                                  {{"X", {"1", "2"}}, {"A", {"3", "4"}}},
                                                  {{"A", "X"}, {"B", "A"}, {"X", "B"}}}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
