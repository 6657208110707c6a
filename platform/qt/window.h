// What the layer knows of a window.
#pragma once

#include <QPointer>
#include <QRegion>
#include <QScrollBar>
#include <QWheelEvent>
#include <QWidget>
#include <memory>

#include "platform/dialogs.h"

namespace platform {

enum class WindowKind { Frame, Popup, Child, ClientArea, ChildFrame, Dialog };

struct ControlItem {
  Control control;
  QPointer<QWidget> widget;
};

struct Window {
  WindowId id = nullptr;
  WindowKind kind = WindowKind::Child;
  std::string className;
  WindowProc procedure;
  unsigned style = 0;
  WindowId parent = nullptr;  ///< the owner of a top-level window
  void* data[2] = {};
  bool isEnding = false;

  /// What is placed, shown and titled. It may lie around the canvas or be the canvas itself.
  QPointer<QWidget> outer;
  QPointer<QWidget> canvas;  ///< the client area
  QPointer<QScrollBar> bars[2];

  std::vector<ControlItem> controls;

  QSize client;       ///< as the window was last told, whatever the canvas does meanwhile
  Rect unframed;      ///< the place asked for before the desktop had put a border around
  int sizeKind = -1;  ///< likewise; -1: it has not been told yet
  std::unique_ptr<Surface> surface;
  Colour background = 0;
  QRegion invalid;
  bool erase = false;
  bool painted = false;  ///< since the current message began

  bool isTopLevel() const {
    return kind == WindowKind::Frame || kind == WindowKind::Popup || kind == WindowKind::Dialog;
  }
};

using WindowPtr = std::shared_ptr<Window>;

WindowPtr findWindow(WindowId);
WindowPtr windowAround(const QWidget*);  ///< the window that the widget belongs to
WindowPtr addWindow(WindowKind, WindowId parent, const WindowSpec&);
const std::vector<WindowPtr>& allWindows();  ///< the oldest first

/// A client area: it shows the window's surface and turns what happens there into messages.
class Canvas : public QWidget {
 public:
  Canvas(QWidget* parent, WindowId);

 protected:
  bool event(QEvent*) override;
  void paintEvent(QPaintEvent*) override;

 private:
  /// A click on a tool bar or the like does not take the keyboard from whoever has it.
  void leaveKeys();

  WindowId window_;
};

/// Queues the message that a toolkit event means for the window. False when it means none.
bool translate(Window&, QWidget* at, QEvent*);
bool translateKey(Window&, QEvent*);

/// Tells the window about its new size, and gives its surface that size, if it has changed.
void adoptSize(Window&);
void adoptSizes(Window& root);  ///< and those of all windows inside

/// Lets the screen follow what was drawn since the last time.
void showDrawings();

/// The layer's part in handling a message, around the window's procedure.
intptr_t callProcedure(const WindowPtr&, int number, intptr_t wParam, intptr_t lParam);

void fillWithCanvas(Window&, QWidget* outer);
/// Posts WM_HSCROLL or WM_VSCROLL for what a person does with the bar.
void reportScrolling(Window&, Bar);
/// A notch is three lines of the bar; with Shift, of the other one. False when there is none.
bool scrollByWheel(Window& window, const QWheelEvent& wheel);

QWidget* makeControl(Window&, QWidget* parent, const Control&);  ///< its place in pixels
QWidget* makeCanvasControl(Window&, QWidget* parent, const Control&);
void groupRadioButtons(Window&);
int controlIdOf(const QWidget*);  ///< 0 when it is in no control

WindowPtr frameOf(const Window&);  ///< the top-level window around it

void applyCursor(Window&);
void dropGrab();  ///< something else takes the mouse

}  // namespace platform
