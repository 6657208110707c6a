#include "platform/qt/application.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <unistd.h>

#include <QApplication>
#include <QScreen>
#include <QSessionManager>
#include <QSocketNotifier>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "platform/desktop.h"
#include "platform/faults.h"
#include "platform/qt/keyboard.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/window.h"
#include "platform/text.h"

namespace platform {

namespace {

/// Qt takes the first of these that answers. Without any display the windows exist unseen. A
/// Wayland desktop is reached through X11 if it can be: no other program can move the pointer
/// there. Sway does not let X11 programs do so either, and does not tell them.
const char* plugins() {
  if (const char* wanted = std::getenv("QT_QPA_PLATFORM")) return wanted;
  const bool isWayland = std::getenv("WAYLAND_DISPLAY");
  if (isWayland && std::getenv("SWAYSOCK")) return "wayland;xcb;offscreen";
  if (std::getenv("DISPLAY")) return "xcb;wayland;offscreen";
  if (isWayland) return "wayland;offscreen";
  return "offscreen";
}

/// As they are now: what they are told may end some of them.
std::vector<WindowPtr> frames() {
  std::vector<WindowPtr> frames = allWindows();
  std::erase_if(frames, [](const WindowPtr& w) { return w->kind != WindowKind::Frame; });
  return frames;
}

/// The desktop waits for the answer, so this is not for the queue.
void askToEndSession(QSessionManager& session) {
  for (const WindowPtr& frame : frames())
    if (isWindow(frame->id) && !sendMessage(frame->id, WM_QUERYENDSESSION)) return session.cancel();
}

// ---------------------------------------------------------------- ended from outside

constexpr int kEndSignals[] = {SIGTERM, SIGHUP, SIGINT, SIGQUIT, SIGXCPU};
constexpr unsigned kLongestWait = 3;  ///< seconds for the work at hand to come to a pause
constexpr unsigned kLongestEnd = 90;

int endPipe[2];  ///< wakes the event loop
volatile std::sig_atomic_t endSignal = 0;
volatile std::sig_atomic_t isEnding = 0;

[[noreturn]] void endFromOutside() {
  isEnding = 1;
  std::signal(SIGALRM, SIG_DFL);
  alarm(kLongestEnd);
  const int signal = endSignal;
  endSignal = 0;
  tellSessionEnds();
  constexpr int kEndedBySignal = 128;
  endProcess(kEndedBySignal + signal);
}

/// Work that makes no pause is left where it stands. One end often comes as several signals
/// (to the process and to its group; a hang-up after it): the later ones must not cut the rescue.
void onEndSignal(int signal) {
  if (isEnding) return;
  isEnding = 1;
  endSignal = signal;
  struct sigaction overdue = {};
  overdue.sa_handler = [](int) { endFromOutside(); };
  overdue.sa_flags = SA_NODEFER;
  sigaction(SIGALRM, &overdue, nullptr);
  alarm(kLongestWait);
  if (write(endPipe[1], "", 1) != 1) _exit(signal);
}

/// The display is gone, and the toolkit is about to end the program.
[[noreturn]] void endWithoutDisplay() {
  endSignal = SIGHUP;
  endFromOutside();
}

/// The look of many desktops comes from GTK. That has a display connection of its own, and would end
/// the program at once when it breaks.
void outliveLookOfDesktop() {
  void* const x11 = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
  void* const setHandler = x11 ? dlsym(x11, "XSetIOErrorHandler") : nullptr;
  if (!setHandler) return;
  using Handler = int (*)(void* display);
  reinterpret_cast<Handler (*)(Handler)>(setHandler)([](void*) -> int { endWithoutDisplay(); });
}

void watchEndSignals(QApplication* app) {
  if (pipe2(endPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
  auto* notifier = new QSocketNotifier(endPipe[0], QSocketNotifier::Read, app);
  QObject::connect(notifier, &QSocketNotifier::activated, app, endIfAsked);
  struct sigaction action = {};
  action.sa_handler = onEndSignal;
  for (const int signal : kEndSignals) {
    // Who presses Ctrl+C twice does not want to wait.
    action.sa_flags = static_cast<int>(SA_RESTART | (signal == SIGINT ? SA_RESETHAND : 0));
    sigaction(signal, &action, nullptr);
  }
}

/// The toolkit's remarks about the machine are of no use to whoever reads our output.
void reportFaultsOnly(QtMsgType type, const QMessageLogContext&, const QString& text) {
  if (type == QtCriticalMsg || type == QtFatalMsg) std::fprintf(stderr, "%s\n", qPrintable(text));
  if (!text.contains("connection broke")) return;
  std::fprintf(stderr, "%s\n", qPrintable(text));
  endWithoutDisplay();
}

/// A newer Qt deletes at exit what waits for it, though what that needs may have gone by then.
void withdrawDeletions() { QCoreApplication::removePostedEvents(nullptr, QEvent::DeferredDelete); }

QApplication* startApplication() {
  qInstallMessageHandler(reportFaultsOnly);
  // Qt keeps looking at these as long as it runs.
  static std::string arguments[] = {"vantry", "-platform", plugins()};
  static char* pointers[] = {arguments[0].data(), arguments[1].data(), arguments[2].data(),
                             nullptr};
  static int count = 3;

  // A pixel of a board's picture is a pixel of the screen, whatever the desktop's scaling.
  constexpr char kScaling[] = "QT_ENABLE_HIGHDPI_SCALING";
  const bool ours = !qEnvironmentVariableIsSet(kScaling);
  if (ours) qputenv(kScaling, "0");
  // It lives as long as the process, for a program may end at any point, also inside a dialog.
  auto* app = new QApplication(count, pointers);
  // A key belongs where the pointer was when it was pressed, and later moves must not overtake it.
  QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
  std::atexit(withdrawDeletions);
  if (ours) qunsetenv(kScaling);    // programs that we start have their own pixels
  std::setlocale(LC_NUMERIC, "C");  // files and dialogs have a decimal point in every country
  app->setQuitOnLastWindowClosed(false);
  app->installEventFilter(newKeyLatch());
  QObject::connect(app, &QGuiApplication::commitDataRequest, app, askToEndSession);
  watchEndSignals(app);
  outliveLookOfDesktop();
  return app;
}

}  // namespace

QApplication& application() {
  static QApplication* app = startApplication();
  return *app;
}

void endIfAsked() {
  if (endSignal) endFromOutside();
}

void tellSessionEnds() {
  for (const WindowPtr& frame : frames()) sendMessage(frame->id, WM_ENDSESSION, 1);
}

namespace {
double ratio = 0;  ///< 0 not asked yet
}

double pixelRatio() {
  if (ratio == 0) {
    application();
    const QScreen* screen = QGuiApplication::primaryScreen();
    ratio = screen ? screen->devicePixelRatio() : 1;
  }
  return ratio;
}

void followDisplay(const QWidget& frame) {
  if (std::exchange(ratio, frame.devicePixelRatioF()) == ratio) return;
  const std::vector<WindowPtr> all = allWindows();
  for (const WindowPtr& window : all) {
    if (window->isTopLevel() && isWindow(window->id)) adoptSizes(*window);
    enqueue(window->id, WM_FONTCHANGE);
  }
}

int scaledToDesktop(int pixels) {
  constexpr double kUsual = 96;
  const double perPixel = pixelRatio();
  const QScreen* screen = QGuiApplication::primaryScreen();
  // In quarters: few displays tell exactly what they are.
  const double letters = screen ? std::round(4 * screen->logicalDotsPerInch() / kUsual) / 4 : 1;
  return int(std::lround(pixels * perPixel * std::max(letters, 1.0)));
}

Colour dialogColour() { return fromQt(application().palette().color(QPalette::Window)); }

bool applicationRuns() { return QCoreApplication::instance() != nullptr; }

bool hasDisplay() {
  // Nobody is asked for a display that cannot be there: a program in a batch run stays light.
  if (!applicationRuns() && std::string_view(plugins()) == "offscreen") return false;
  application();
  return QGuiApplication::platformName() != "offscreen";
}

QString fromText(std::string_view text) { return QString::fromStdString(utf8(text)); }
std::string toText(const QString& text) { return text.toStdString(); }

}  // namespace platform
