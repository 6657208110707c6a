// A length, or one for each direction, in a field of the current dialog.
//
// Its text may be rounded, so what nobody types over keeps its value to the base unit, also when
// the unit changes in which the dialog shows lengths.
#pragma once

#include <string>

class LengthField {
 public:
  LengthField() = default;
  LengthField(int id, int value) : id_(id), x_(value), y_(value), shown_(text()) {}
  /// Of a grid, which can have fractions.
  LengthField(int id, int x, int y) : id_(id), x_(x), y_(y), isGrid_(true), shown_(text()) {}

  int id() const { return id_; }
  int x() const { return x_; }  ///< the length itself when there is one only
  int y() const { return y_; }
  const std::string& shown() const { return shown_; }  ///< to begin with

  /// Takes what was typed; an empty field keeps its value. False when it is no length.
  bool read();
  void show();  ///< in the board's unit of now

 private:
  std::string text() const;

  int id_ = 0;
  int x_ = 0, y_ = 0;
  bool isGrid_ = false;
  std::string shown_;
};
