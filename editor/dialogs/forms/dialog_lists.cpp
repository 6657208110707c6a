/*
 * Fills lists of the current dialog with the layers, nets or via padstacks of the board, and asks
 * for a colour. Each entry carries the number of its object, so a choice does not depend on its
 * position in the list.
 */
#include "editor/dialogs/forms/dialog_lists.h"

#include "editor/edits/names.h"
#include "platform/boxes.h"
#include "zibdb.h"

namespace {

// Bits to be combined: 3 lists both sorts.
enum PadstackChoice { kOrdinary = 1, kTestPoints = 2 };

bool isDefined(int padstack, int layerCount) {
  for (int layer = 1; layer <= layerCount; ++layer)
    if (ThruIsDefined(padstack, layer)) return true;
  return false;
}

}  // namespace

int UDFillLayers(int id, int withGlobal) {
  const dbView header = boardHeader();
  if (withGlobal) UDAddListString(id, edits::layerName(0).c_str(), 0);
  for (int layer = 1; layer <= header.layerCount; ++layer)
    UDAddListString(id, NameStr(LevGetPtr(layer)->name), layer);
  return 1;
}

int UDFillNets(int id) {
  const dbView header = boardHeader();
  for (int net = 1; net <= header.netCount; ++net)
    UDAddListString(id, NameStr(NetGetPtr(net)->name), net);
  return 1;
}

int UDFillPadstacks(int id, int flags) {
  const dbView header = boardHeader();
  for (int padstack = 1; padstack <= header.viaPadstackCount; ++padstack) {
    const DbThru* record = ThruGetPtr(padstack);
    const int sort = record->flags & kPadstackTestPoint ? kTestPoints : kOrdinary;
    // A via padstack without a definition on any layer of the board is left out.
    if (flags & sort && isDefined(padstack, header.layerCount))
      UDAddListString(id, NameStr(record->name), padstack);
  }
  return 1;
}

// `custom` has to point to 16 colours, as the cast takes it for an array of that length. When the
// person gives up, `color` keeps its value.
int UDColor(uint32_t* color, uint32_t* custom) {
  auto& ownColours = *reinterpret_cast<platform::Colour(*)[16]>(custom);
  const auto chosen =
      platform::askColour(UMessageOwner(platform::focusWindow()), *color, ownColours);
  if (!chosen) {
    OutStr("UDColor: user aborted");
    return 0;
  }
  *color = *chosen;
  OutFormat("UDColor: selected color %06lx", static_cast<unsigned long>(*color));
  return 1;
}
