// Design checks, of the whole board and after each edit.
#pragma once

int drcAfterEdit(int mode, int flags);  ///< not 0 when it has dealt with the check
int countDrcMarkers(int mode);
double NetRoutedLength(int net, int mode);  ///< doubled copper counts once
int tpNetCheck(int net);                    ///< 1 when it has a test point
