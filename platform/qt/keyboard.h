// Between the toolkit's keys and the suite's.
#pragma once

class QKeyEvent;
class QObject;

namespace platform {

int virtualKeyOf(const QKeyEvent&);  ///< 0 for a key that the suite does not know
int signTypedBy(const QKeyEvent&);   ///< as in the message of the key
int shiftedCharacterOf(int virtualKey);
int toolkitKeyOf(int virtualKey, bool& onPad);

/// To be installed on the application: notes every press as it arrives.
QObject* newKeyLatch();

}  // namespace platform
