/*
 * Keeps menus as toolkit menus behind ids, and their items as actions that carry the item's number
 * as data. A call looks up the menu by its id and then searches it and its popups for the item; if
 * either is gone, it does nothing or returns an empty answer. Choices, highlights, opening and
 * closing are queued for the window of the topmost menu, which setMenuBar or trackPopup must have
 * set, while measuring and drawing are sent and answered at once. A frame's bar shares the actions
 * of its menu and is filled again when an item is inserted or removed.
 */
#include "platform/menus.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>
#include <QStyle>
#include <QWidgetAction>
#include <map>

#include "platform/qt/application.h"
#include "platform/qt/child_frames.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/script_state.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

/// One level of items. Those of a frame's bar are in a Menu too, which is never shown itself.
class Menu : public QMenu {
 public:
  // The menu above is also the parent in the toolkit, so deleting a menu deletes the popups below
  // it.
  explicit Menu(Menu* above) : QMenu(above), above_(above) {
    connect(this, &QMenu::aboutToShow, this, [this] { begin(); });
    connect(this, &QMenu::aboutToHide, this, [this] {
      // Only a topmost menu or one hanging from the bar reports this. A popup further down may
      // close while the rest stays open.
      if (!above_ || above_->isBar()) enqueue(window(), WM_MENUSELECT, 0, kMenuClosed);
    });
    connect(this, &QMenu::hovered, this, [this](QAction* action) {
      // The toolkit passes a highlight on to the menus above. An action of another menu is skipped
      // to avoid telling it twice, except one that opens a popup: its parent is that popup, not
      // the menu listing it.
      if (action->parent() != this && action->menu() == nullptr) return;
      const bool popup = action->menu();
      enqueue(window(), WM_MENUSELECT, popup ? 0 : action->data().toInt(),
              popup ? kMenuPopup : kMenuItem);
    });
  }

  MenuId id = nullptr;
  WindowId target = nullptr;  ///< of the topmost menu
  // Set only in the menu given to setMenuBar. It turns null by itself if the bar is destroyed, and
  // then isBar() is false.
  QPointer<QMenuBar> bar;
  bool tracked = false;  ///< trackPopup reports the choice

  const Menu* top() const { return above_ ? above_->top() : this; }
  WindowId window() const { return top()->target; }
  bool isBar() const { return bar; }

  /// A frame's bar shows what its menu holds.
  void refreshBar() {
    if (!bar) return;
    // Clearing takes the actions off the bar without deleting them; they belong to the menu or its
    // popups.
    bar->clear();
    bar->addActions(actions());
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    // F1 does not reach the toolkit's menu, which stays open while the window is told.
    if (event->key() == Qt::Key_F1) {
      enqueue(window(), WM_ENTERIDLE);
    } else {
      QMenu::keyPressEvent(event);
      // The toolkit leaves the keys with the bar, where they would do nothing, for another Escape.
      if (isVisible() || !above_ || !above_->bar || !above_->bar->hasFocus()) return;
      // Only for a menu directly below the bar that this key has just closed. Handing the bar the
      // same key saves the second Escape.
      QApplication::sendEvent(above_->bar, event);
    }
  }

 private:
  // Runs before each showing and lists the open windows afresh, so titles and the active one are
  // up to date.
  void begin() {
    enqueue(window(), WM_INITMENU);
    // Deleting an action also takes it out of the menu. Otherwise the list would grow with each
    // opening.
    for (QAction* old : listed_) delete old;
    listed_.clear();
    // The number under which this popup was inserted decides which windows belong here; a menu
    // without one asks with 0.
    const std::vector<ListedWindow> windows = windowsListedIn(menuAction()->data().toInt());
    if (windows.empty()) return;
    listed_.push_back(addSeparator());
    int number = 0;
    for (const ListedWindow& entry : windows) {
      // A single & would mark a shortcut letter. A third window called "A & B" becomes "&3 A &&
      // B", with 3 as its key.
      const QString title = fromText(entry.title).replace('&', "&&");
      QAction* action = addAction(QString("&%1 %2").arg(++number).arg(title));
      action->setData(entry.command);
      // Only the active window's entry can bear a mark; the others get no empty box.
      action->setCheckable(entry.active);
      action->setChecked(entry.active);
      // The command is copied, as `entry` is gone by the time of the click.
      connect(action, &QAction::triggered, this,
              [this, command = entry.command] { postCommand(window(), command); });
      listed_.push_back(action);
    }
  }

  Menu* above_;
  std::vector<QAction*> listed_;  ///< the windows at the end
};

// The pointers turn null when the toolkit deletes a menu, as happens to popups along with their
// parent. Such entries stay until destroyMenu sweeps them out.
std::map<MenuId, QPointer<Menu>>& menus() {
  static std::map<MenuId, QPointer<Menu>> all;
  return all;
}

// Null for an id never given out as well as for a menu already deleted.
Menu* menuOf(MenuId id) {
  const auto found = menus().find(id);
  return found == menus().end() ? nullptr : found->second.data();
}

MenuId add(Menu* menu) {
  // Counts from 1 and is not reused, so no id is null and an old one cannot reach a newer menu.
  static uintptr_t last = 0;
  menu->id = reinterpret_cast<MenuId>(++last);
  menus()[menu->id] = menu;
  return menu->id;
}

/// The item of that id in the menu or below, with the menu that holds it.
std::pair<Menu*, QAction*> find(Menu* menu, int id) {
  // Goes depth first, in the order shown, and the first match wins. A null menu ends the search,
  // which is also how an item without a popup is passed over.
  if (!menu) return {};
  for (QAction* action : menu->actions()) {
    // A separator has no number, which would read as 0 and match a search for 0.
    if (!action->isSeparator() && action->data().toInt() == id) return {menu, action};
    if (const auto below = find(static_cast<Menu*>(action->menu()), id); below.second) return below;
  }
  return {};
}

QAction* itemOf(MenuId menu, int id) { return find(menuOf(menu), id).second; }

void insert(Menu& menu, QAction* action, int id, int before) {
  action->setData(id);
  // With `before` 0 or not found, the action goes to the end.
  menu.insertAction(before ? find(&menu, before).second : nullptr, action);
  menu.refreshBar();
}

// The number is read at the click, and the connection ends with the menu or the action.
void reportChoice(Menu& menu, QAction* action) {
  QObject::connect(action, &QAction::triggered, &menu, [&menu, action] {
    // The toolkit has changed the mark; that is the program's to do.
    if (action->isCheckable()) action->setChecked(!action->isChecked());
    // While trackPopup waits, it posts the choice itself; posting here too would send the command
    // twice.
    if (!menu.top()->tracked) postCommand(menu.window(), action->data().toInt());
  });
}

/// An entry that its window draws, each time the pointer comes or goes.
class DrawnEntry : public QWidget {
 public:
  DrawnEntry(QWidget* parent, const Menu& menu, QAction* action, intptr_t data)
      : QWidget(parent), menu_(menu), action_(action), data_(data) {
    // Without this, moves arrive only while a button is down, and the highlight would not follow
    // the pointer.
    setMouseTracking(true);
    // Every drawn entry repaints on a change, because the one left behind has to lose its
    // highlight too.
    connect(&menu, &QMenu::hovered, this, qOverload<>(&QWidget::update));
  }
  QSize sizeHint() const override {
    // The window fills in width and height during the call; unanswered, both stay 0.
    MeasureItem item{id(), data_, 0, 0};
    sendMessage(menu_.window(), WM_MEASUREITEM, 0, reinterpret_cast<intptr_t>(&item));
    return widgetPixelsOf({0, 0, item.width, item.height}).size();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    const QSize pixels = fromWidget(size());
    // Filled with the menu's background first, so the window need draw only what lies on it.
    Surface surface(pixels.width(), pixels.height(), menuColours().background);
    DrawItem item{id(), -1, data_, menu_.activeAction() == action_, &surface};
    // Sent rather than queued: the item and its surface live only until this function returns.
    sendMessage(menu_.window(), WM_DRAWITEM, 0, reinterpret_cast<intptr_t>(&item));
    QPainter(this).drawImage(0, 0, pixelsOnDisplay(surface.impl()));
  }

 private:
  int id() const { return action_->data().toInt(); }

  const Menu& menu_;
  QAction* action_;
  intptr_t data_;
};

class DrawnAction : public QWidgetAction {
 public:
  DrawnAction(Menu& menu, intptr_t data) : QWidgetAction(&menu), menu_(menu), data_(data) {}

 protected:
  // The toolkit calls this when it needs a widget for the action, and takes care of deleting it.
  QWidget* createWidget(QWidget* parent) override {
    return new DrawnEntry(parent, menu_, this, data_);
  }

 private:
  Menu& menu_;
  intptr_t data_;
};

}  // namespace

// ---------------------------------------------------------------- making

MenuId createMenu() {
  // The toolkit needs its application object before any widget is made.
  application();
  return add(new Menu(nullptr));
}

void destroyMenu(MenuId id) {
  Menu* menu = menuOf(id);
  if (!menu) return;
  if (menu->bar) menu->bar->clear();
  delete menu;
  // Besides this menu, its popups died with it: one with two popups leaves three null entries.
  std::erase_if(menus(), [](const auto& entry) { return !entry.second; });
}

void setMenuBar(WindowId frame, MenuId id) {
  const WindowPtr window = findWindow(frame);
  Menu* menu = menuOf(id);
  // Only a main window can have a bar; for any other window the call does nothing.
  auto* shell = window ? qobject_cast<QMainWindow*>(window->outer) : nullptr;
  if (!menu || !shell) return;
  menu->target = frame;
  menu->bar = shell->menuBar();
  menu->refreshBar();
}

void addItem(MenuId id, int item, std::string_view text, int before) {
  Menu* menu = menuOf(id);
  if (!menu) return;
  auto* action = new QAction(fromText(text), menu);
  insert(*menu, action, item, before);
  reportChoice(*menu, action);
}

void addSeparator(MenuId id) {
  if (Menu* menu = menuOf(id)) menu->addSeparator();
}

MenuId addPopup(MenuId id, int item, std::string_view text, int before) {
  Menu* menu = menuOf(id);
  if (!menu) return nullptr;
  auto* popup = new Menu(menu);
  popup->setTitle(fromText(text));
  // The popup's own action serves as the item, so the number is found by find() and read by
  // begin().
  insert(*menu, popup->menuAction(), item, before);
  return add(popup);
}

void addDrawnItem(MenuId id, int item, intptr_t data) {
  Menu* menu = menuOf(id);
  if (!menu) return;
  auto* action = new DrawnAction(*menu, data);
  insert(*menu, action, item, 0);
  reportChoice(*menu, action);
}

// ---------------------------------------------------------------- items by id

bool removeItem(MenuId id, int item) {
  // The item may lie in a popup, so `menu` from here on is the one holding it.
  const auto [menu, action] = find(menuOf(id), item);
  if (!action) return false;
  menu->removeAction(action);
  if (action->menu()) {
    // The popup owns its action and deletes it too; deleting both would free it twice.
    delete action->menu();
  } else {
    delete action;
  }
  menu->refreshBar();
  return true;
}

MenuId findPopup(MenuId id, int item) {
  const QAction* action = itemOf(id, item);
  return action && action->menu() ? static_cast<Menu*>(action->menu())->id : nullptr;
}

bool hasItem(MenuId id, int item) { return itemOf(id, item) != nullptr; }

bool enableItem(MenuId id, int item, bool enabled) {
  QAction* action = itemOf(id, item);
  if (action) action->setEnabled(enabled);
  return action != nullptr;
}

bool checkItem(MenuId id, int item, bool checked) {
  QAction* action = itemOf(id, item);
  if (!action) return false;
  // A mark shows only on a checkable action. Taking both away leaves no empty box.
  action->setCheckable(checked);
  action->setChecked(checked);
  return true;
}

bool isItemEnabled(MenuId id, int item) {
  const QAction* action = itemOf(id, item);
  return action && action->isEnabled();
}

bool isItemChecked(MenuId id, int item) {
  const QAction* action = itemOf(id, item);
  return action && action->isChecked();
}

// The text still contains the & before its shortcut letter.
std::string itemText(MenuId id, int item) {
  const QAction* action = itemOf(id, item);
  return action ? toText(action->text()) : "";
}

// Counts this level only, with separators and the windows listed at the last opening.
int itemCount(MenuId id) {
  const Menu* menu = menuOf(id);
  return menu ? int(menu->actions().size()) : 0;
}

// ---------------------------------------------------------------- showing

void trackPopup(MenuId id, WindowId window, Point at) {
  Menu* menu = menuOf(id);
  if (!menu) return;
  menu->target = window;
  int chosen = 0;
  if (script::isRunning()) {
    chosen = script::takeMenuChoice();
    // A script can choose only what a user could: a disabled or missing item counts as no choice.
    if (!isItemEnabled(id, chosen)) chosen = 0;
  } else {
    menu->tracked = true;
    const ModalLoop loop;
    // The menu may be destroyed while it is open, and `tracked` must not be written then.
    const QPointer<Menu> alive = menu;
    const QAction* action = menu->exec(toWidget(at));
    if (action) chosen = action->data().toInt();
    if (alive) menu->tracked = false;
  }
  // 0 means closed without a choice, so an item numbered 0 would never be reported.
  if (chosen) postCommand(window, chosen);
}

void trackPopup(MenuId id, WindowId window) { trackPopup(id, window, mousePosition()); }

bool openMenuByLetter(WindowId frame, char letter) {
  const WindowPtr window = findWindow(frame);
  auto* shell = window ? qobject_cast<QMainWindow*>(window->outer) : nullptr;
  if (!shell) return false;
  for (QAction* action : shell->menuBar()->actions()) {
    const QString text = action->text();
    const qsizetype mark = text.indexOf('&');
    // Passes over titles without a letter after the mark, and disabled ones.
    if (mark < 0 || mark + 1 >= text.size() || !action->isEnabled()) continue;
    // Case does not matter: 'f' opens "&File".
    if (text[mark + 1].toUpper() != QChar::fromLatin1(letter).toUpper()) continue;
    if (script::isRunning()) {
      const int chosen = script::takeMenuChoice();
      if (chosen) postCommand(frame, chosen);
    } else {
      shell->menuBar()->setActiveAction(action);
    }
    // The letter counts as used even if a script chose nothing.
    return true;
  }
  return false;
}

MenuColours menuColours() {
  const QPalette palette = application().palette("QMenu");
  const QStyle* style = application().style();
  return {fromQt(palette.color(QPalette::Base)), fromQt(palette.color(QPalette::WindowText)),
          fromQt(palette.color(QPalette::Highlight)),
          fromQt(palette.color(QPalette::HighlightedText)),
          fromWidget(QSize(style->pixelMetric(QStyle::PM_IndicatorWidth) + 6, 0)).width()};
}

}  // namespace platform
