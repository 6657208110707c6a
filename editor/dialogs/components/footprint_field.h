// The field of a dialog that names a footprint, with the library browser behind it.
//
// A pick brings the footprint onto the board and checks that the components can take it; it changes
// none of them. One that replaces a footprint of the board holds the new content in a level of its
// own above the caller's, which a later pick, another text or Cancel discards.
#pragma once

#include "editor/dialogs/forms/form.h"
#include "editor/edits/footprint_change.h"

namespace dialogs {

class FootprintField {
 public:
  /// `isForEdit`: the footprint is meant for the components of the open edit.
  FootprintField(Form& form, int field, bool isForEdit = true);
  ~FootprintField();
  FootprintField(const FootprintField&) = delete;
  FootprintField& operator=(const FootprintField&) = delete;

  void browse(const std::string& start);

  /// First on OK: the footprint that was picked, or 0 when the text names another by now.
  int UcSymBrowseResult();
  /// The footprint that the text names, loaded from the libraries if need be. Without a name it
  /// refuses with the message `whenMissing`.
  int named(int whenMissing) const;
  /// Renews the copies of a footprint that the pick has replaced; whether it has.
  bool refreshCopies(FootprintChange& change) const;

  /// When the dialog has closed; gives `accepted` back.
  bool finish(bool accepted);

 private:
  Form& form_;
  const int field_;
};

/// The board's footprint of that name, else one from the libraries; 0 none.
int findOrLoadFootprint(const std::string& name);

}  // namespace dialogs
