// Which nets and connections each component has, read once from the open edit.
#pragma once

#include <span>
#include <vector>

class Wiring {
 public:
  /// One end of a connection, seen from its component.
  struct End {
    int connection, net, pin;
    int otherComponent, otherPin;  ///< component 0: a net node
  };

  Wiring();

  std::span<const End> endsAt(int component) const;
  std::vector<int> netsOf(int component) const;    ///< each once, ascending
  int plCompPinNet(int component, int pin) const;  ///< 0: none

 private:
  std::vector<std::vector<End>> ends_;
};

/// Whether placing heeds the net at all.
bool pullsComponents(int net);
/// How strongly the net ties components together for packing and for the choice of the next one.
int plConnWeight(int net);
