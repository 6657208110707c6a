/*
 * Loads pictures by name from the installation folder and draws them at the desktop's scale. A
 * Picture is scaled once, when it is made; a name without a file leaves it with no image and size
 * 0.
 */
#include "platform/qt/pictures.h"

#include "platform/desktop.h"
#include "platform/files.h"
#include "platform/qt/application.h"
#include "platform/qt/surface_impl.h"

namespace platform {

QImage pictureNamed(std::string_view name) {
  for (const char* ending : {".png", ".xpm"}) {
    // The first file that exists decides, so a .png hides an .xpm of the same name.
    const std::string path = installationFolder() + "/pictures/" + std::string(name) + ending;
    if (fileExists(path)) return QImage(fromText(resolved(path)));
  }
  return {};
}

QIcon iconNamed(std::string_view name) {
  const QImage own = pictureNamed(name);
  return QPixmap::fromImage(own.isNull() ? pictureNamed("vantry") : own);
}

Picture::Picture(std::string_view name) {
  const QImage image = pictureNamed(name);
  if (image.isNull()) return;
  const QSize size(scaledToDesktop(image.width()), scaledToDesktop(image.height()));
  // From 16 to 32 each pixel is doubled and edges stay sharp; from 16 to 24 that would be uneven,
  // so it is smoothed.
  const bool isMultiple = size.width() % image.width() == 0;
  image_ = std::make_shared<PictureImage>(image.scaled(
      size, Qt::IgnoreAspectRatio, isMultiple ? Qt::FastTransformation : Qt::SmoothTransformation));
}

int Picture::width() const { return image_ ? image_->image.width() : 0; }
int Picture::height() const { return image_ ? image_->image.height() : 0; }

void Surface::picture(int x, int y, const Picture& picture) {
  if (!picture) return;
  impl_->painter().drawImage(x, y, picture.image_->image);
  impl_->touch({x, y, x + picture.width(), y + picture.height()});
}

}  // namespace platform
