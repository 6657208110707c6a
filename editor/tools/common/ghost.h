// What a tool draws over the board while it works. Each of these knows whether it is on the screen,
// so showing or hiding it twice does no harm. The rule that keeps the picture clean: hide before
// changing what is drawn, hide at IDM_RELEASE, show at IDM_EXPOSE.
#pragma once

#include <functional>

namespace tools {

/// A rubber band, a mark, a copy on the pointer: anything that is gone when it is drawn again.
class Ghost {
 public:
  explicit Ghost(std::function<void()> draw) : draw_(std::move(draw)) {}

  void show();
  void hide();
  bool isShown() const { return shown_; }

 private:
  std::function<void()> draw_;
  bool shown_ = false;
};

/// The records of the open edit: as ghosts while they follow the pointer, else highlighted.
void showEdit();
void showEditAs(int drawMode);
void hideEdit();
void forgetEditPicture();  ///< the window has been painted over it

/// While one lives nothing is shown, not even by a paint under a dialog.
class PictureHold {
 public:
  PictureHold();
  ~PictureHold();
  PictureHold(const PictureHold&) = delete;
  PictureHold& operator=(const PictureHold&) = delete;
  static bool isHeld();
};

/// Hides a picture, has `change` done, and shows it again.
template <class Hide, class Change, class Show>
void redrawAround(Hide hide, Change change, Show show) {
  hide();
  {
    const PictureHold hold;
    change();
  }
  show();
}

template <class Change>
void changeEdit(Change change) {
  redrawAround(hideEdit, change, showEdit);
}

template <class Change>
void changeGhost(Ghost& ghost, Change change) {
  redrawAround([&] { ghost.hide(); }, change, [&] { ghost.show(); });
}

}  // namespace tools
