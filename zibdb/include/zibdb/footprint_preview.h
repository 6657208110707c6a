// A database that shows one footprint, and the picture of it.
//
// It is made from the technology template of the footprint's own units. The footprint is the first
// there, and component 1 is one of it. The person's board is never active while this is at work.
#pragma once

class FootprintPreview {
 public:
  FootprintPreview() = default;
  ~FootprintPreview();
  FootprintPreview(const FootprintPreview&) = delete;
  FootprintPreview& operator=(const FootprintPreview&) = delete;

  int database() const { return database_; }  ///< 0 while there is none

  /// Makes the database anew. False when there is none to work with; the person has been told when
  /// the template is missing.
  bool loadTemplate(const char* name);

  /// False when the footprint cannot be had; what was shown before is gone then, too.
  bool loadFrom(const char* library, const char* footprint);
  bool copyFrom(int board, const char* footprint);
  /// The library may have layers of its own: what it draws there is not here.
  bool isWhole() const { return isWhole_; }

  void close();
  void draw(void* canvas) const;  ///< as large as it fits

 private:
  bool take(int source, const char* footprint);

  int database_ = 0;
  bool isWhole_ = true;
};

// Of the active database.
void emptyActiveDatabase();  ///< of footprints, components and drawing
void forgetChanges();
void addComponent(const char* name, int footprint);  ///< at the origin
