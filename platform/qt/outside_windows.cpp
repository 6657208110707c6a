/*
 * Finds a window of another program by its X11 class and moves it to a given area. The search
 * lists the windows, then reads their classes one by one from the top down, waiting for the
 * server's reply each time. Its result can go straight to placeOutsideWindow, which does nothing
 * for 0. Where the desktop is not X11, both calls end at once.
 */
#include "platform/outside_windows.h"

#include <xcb/xcb.h>

#include <QApplication>
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "platform/qt/application.h"

namespace platform {
namespace {

// xcb allocates its replies with malloc, so they go back through free and not delete.
struct Free {
  void operator()(void* reply) const { std::free(reply); }
};
template <class Reply>
using ReplyPtr = std::unique_ptr<Reply, Free>;

/// Null where the desktop is not X11.
xcb_connection_t* connection() {
  const auto* x11 = application().nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->connection() : nullptr;
}

xcb_window_t root(xcb_connection_t* x) {
  return xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
}

xcb_atom_t atom(xcb_connection_t* x, std::string_view name) {
  const auto length = static_cast<uint16_t>(name.size());
  const ReplyPtr<xcb_intern_atom_reply_t> reply(
      xcb_intern_atom_reply(x, xcb_intern_atom(x, 0, length, name.data()), nullptr));
  return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

std::string property(xcb_connection_t* x, xcb_window_t window, xcb_atom_t name) {
  constexpr uint32_t kLongest = 4096;  // words
  const ReplyPtr<xcb_get_property_reply_t> reply(xcb_get_property_reply(
      x, xcb_get_property(x, 0, window, name, XCB_GET_PROPERTY_TYPE_ANY, 0, kLongest), nullptr));
  if (!reply) return {};
  return {static_cast<const char*>(xcb_get_property_value(reply.get())),
          static_cast<size_t>(xcb_get_property_value_length(reply.get()))};
}

/// All windows of programs, the lowest first. A desktop without a window manager has no list.
std::vector<xcb_window_t> programWindows(xcb_connection_t* x) {
  const std::string list = property(x, root(x), atom(x, "_NET_CLIENT_LIST_STACKING"));
  // Four bytes make one window, so 12 bytes give three. They are copied because the bytes of a
  // string need not be aligned for xcb_window_t.
  std::vector<xcb_window_t> windows(list.size() / sizeof(xcb_window_t));
  std::copy_n(list.data(), windows.size() * sizeof(xcb_window_t),
              reinterpret_cast<char*>(windows.data()));
  if (!windows.empty()) return windows;
  // The server lists children from the bottom up, which is the order that the search counts on.
  const ReplyPtr<xcb_query_tree_reply_t> tree(
      xcb_query_tree_reply(x, xcb_query_tree(x, root(x)), nullptr));
  if (!tree) return {};
  const xcb_window_t* const first = xcb_query_tree_children(tree.get());
  return {first, first + xcb_query_tree_children_length(tree.get())};
}

/// The property holds the instance's name and the class, each ended by a NUL.
bool hasClass(const std::string& names, std::string_view wanted) {
  // For "xterm", NUL, "XTerm", NUL the first NUL is at 5 and the class starts at 6. It works
  // because property() goes by the length and keeps the NULs inside.
  const size_t instanceEnd = names.find('\0');
  if (instanceEnd == std::string::npos) return false;
  return std::string_view(names.c_str() + instanceEnd + 1) == wanted;
}

void endMaximised(xcb_connection_t* x, xcb_window_t window) {
  constexpr uint32_t kRemove = 0;
  xcb_client_message_event_t event = {};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = window;
  event.type = atom(x, "_NET_WM_STATE");
  event.data.data32[0] = kRemove;
  event.data.data32[1] = atom(x, "_NET_WM_STATE_MAXIMIZED_VERT");
  event.data.data32[2] = atom(x, "_NET_WM_STATE_MAXIMIZED_HORZ");
  // Goes to the root, where the window manager listens: it looks after the state of mapped windows
  // and has to make the change itself.
  xcb_send_event(x, 0, root(x),
                 XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                 reinterpret_cast<const char*>(&event));
}

}  // namespace

OutsideWindow findOutsideWindow(std::string_view className) {
  xcb_connection_t* const x = connection();
  if (!x) return 0;
  const std::vector<xcb_window_t> windows = programWindows(x);
  // Of several matches the uppermost wins. The test comes before the decrement, which lets an
  // unsigned index end at 0.
  for (size_t i = windows.size(); i-- > 0;)
    if (hasClass(property(x, windows[i], XCB_ATOM_WM_CLASS), className)) return windows[i];
  return 0;
}

void placeOutsideWindow(OutsideWindow window, const Rect& area) {
  xcb_connection_t* const x = connection();
  if (!x || !window) return;
  xcb_map_window(x, window);
  endMaximised(x, window);
  // The values stand in the order of the mask's bits. A negative left survives the cast: -10
  // becomes 0xFFFFFFF6, which the server reads as signed.
  const uint32_t place[] = {static_cast<uint32_t>(area.left), static_cast<uint32_t>(area.top),
                            static_cast<uint32_t>(area.width()),
                            static_cast<uint32_t>(area.height())};
  xcb_configure_window(x, window,
                       XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH |
                           XCB_CONFIG_WINDOW_HEIGHT,
                       place);
  // Requests wait in a buffer; without this the last one could stay there.
  xcb_flush(x);
}

}  // namespace platform
