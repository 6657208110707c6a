// The passes of the placement strategy.
#include <map>

#include "source.h"
#include "starter.h"
#include "zibdb.h"

void makePlacementStrategy(const std::string& source) {
  constexpr int kLastPass = 11, kOn = 1;
  const std::map<std::string, int16_t> phases{{"clusters", 1},  {"bubbles", 2}, {"anneal", 4},
                                              {"pack", 32},     {"pins", 128},  {"swap", 16},
                                              {"memories", 512}};
  DbPs strategy;
  // Starting from the stored strategy lets the passes that the source leaves out keep their
  // values.
  PsGet(&strategy);
  for (Line& line : readSource(source)) {
    const int pass = int(line.number());
    const std::string state = line.word(), phase = line.word();
    if (pass < 0 || pass > kLastPass || !phases.contains(phase)) line.fail("no such pass or phase");
    strategy.phase[pass] = phases.at(phase);
    strategy.state[pass] = state == "on" ? kOn : 0;
    // Up to three numbers may follow, in this order. At the first one absent the rest stay as they
    // were: "0 on pack 50" sets percent1[0] to 50 and leaves the other two tables alone.
    for (int16_t* table : {strategy.percent1, strategy.percent2, strategy.clusterCount})
      if (line.hasNumberNext()) table[pass] = int16_t(line.number());
  }
  PsPut(&strategy);
}
