// More ways to arrange the entries of a dialog that is described in code.
#pragma once

namespace ud {

/// With the kind of a combo box: it stands beside its label as an edit does, also in a new row.
constexpr int kLabelBeside = 0x08000000;

}  // namespace ud
