// Pictures on the disk and in the program.
#pragma once

#include <QIcon>
#include <QImage>

#include "platform/surface.h"

namespace platform {

class PictureImage {
 public:
  explicit PictureImage(QImage image) : image(std::move(image)) {}
  const QImage image;
};

/// The picture of that name, null when there is none.
QImage pictureNamed(std::string_view name);
/// The same for a window; one without a picture of its own shows the suite's.
QIcon iconNamed(std::string_view name);

}  // namespace platform
