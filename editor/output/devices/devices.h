// The devices: each writes artwork that has been placed, in inches. All may throw a Refusal.
#pragma once

#include <string>

#include "editor/output/artwork/artwork.h"
#include "editor/output/devices/dcodes.h"

namespace platform {
class PrintJob;
}

enum class GerberForm {
  kExtended,  ///< RS-274X: it holds its apertures, and planes are positive
  kStandard   ///< RS-274D: it needs the aperture list
};
std::string gerberText(const art::Artwork&, const std::string& title, GerberForm, Apertures&);

/// R12; tracks are wide polylines, on layers of the board's names.
std::string dxfText(const art::Artwork&, const std::string& title);

struct PrintLook {
  std::string title;
  bool centred = true;  ///< else the origin is the page's lower left corner
  bool inColor = false;
  bool hollowPads = false;
};
/// Copper that fills an area lies below all else, and is pale unless one layer is printed alone in
/// black, as for etching. False: the page cuts something off.
bool printArtwork(const art::Artwork&, const PrintLook&, platform::PrintJob&);

std::string wholeTitle(const art::Artwork&, const std::string& title);
/// The same as one line without the signs that mean something in a plot file.
std::string plainTitle(const art::Artwork&, const std::string& title);
