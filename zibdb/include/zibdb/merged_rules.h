// What the last merge has changed unseen.
#pragma once

int rulesOfLastMerge();         ///< how many nets and layers have others since
int drawingsGoneInLastMerge();  ///< texts and shapes that the other side had deleted
