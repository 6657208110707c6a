// Letters: the fonts behind a Font, their measures, and texts on a Surface.
#include <QFontDatabase>
#include <QFontMetrics>
#include <cmath>
#include <utility>

#include "platform/qt/application.h"
#include "platform/qt/pixels.h"
#include "platform/qt/surface_impl.h"

namespace platform {

namespace {

QFont make(const Font& font) {
  QFont result = QFontDatabase::systemFont(font.face == "fixed" ? QFontDatabase::FixedFont
                                                                : QFontDatabase::GeneralFont);
  if (!font.face.empty() && font.face != "fixed") result.setFamily(fromText(font.face));
  result.setBold(font.bold);
  result.setItalic(font.italic);
  if (!font.smooth) result.setStyleStrategy(QFont::NoAntialias);
  if (font.height <= 0 && pixelRatio() != 1) {
    result.setPixelSize(
        std::max(1, int(std::lround(QFontInfo(result).pixelSize() * pixelRatio()))));
  } else if (font.height > 0) {
    // The height is that of the whole cell, which is more than the letters' own size.
    result.setPixelSize(font.height);
    const int cell = std::max(QFontMetrics(result).height(), 1);
    result.setPixelSize(std::max(1, int(std::lround(double(font.height) * font.height / cell))));
  }
  if (font.width > 0) {
    const int natural = std::max(QFontMetrics(result).averageCharWidth(), 1);
    result.setStretch(std::clamp(font.width * 100 / natural, 1, 4000));
  }
  return result;
}

}  // namespace

QFont toQt(const Font& font) {
  application();
  // A paint asks for the same few fonts over and over, and a zoom for new ones.
  constexpr size_t kKept = 64;
  static std::vector<std::pair<Font, QFont>> kept;
  static double keptRatio = 1;
  if (std::exchange(keptRatio, pixelRatio()) != pixelRatio()) kept.clear();
  for (const auto& [known, result] : kept)
    if (known == font) return result;
  if (kept.size() == kKept) kept.clear();
  return kept.emplace_back(font, make(font)).second;
}

QFont widgetFont(const Font& font) {
  QFont result = toQt(font);
  if (pixelRatio() != 1)
    result.setPixelSize(
        std::max(1, int(std::lround(QFontInfo(result).pixelSize() / pixelRatio()))));
  return result;
}

int textWidth(std::string_view text, const Font& font) {
  return QFontMetrics(toQt(font)).horizontalAdvance(fromText(text));
}
int textHeight(const Font& font) { return QFontMetrics(toQt(font)).height(); }
int averageLetterWidth(const Font& font) { return QFontMetrics(toQt(font)).averageCharWidth(); }

void Surface::text(int x, int y, std::string_view text, const Font& font) {
  const QFont face = toQt(font);
  const QFontMetrics measures(face);
  QPainter& p = impl_->painter();
  p.setFont(face);
  p.setPen(toQt(impl_->ink(impl_->textColour)));
  const QString letters = fromText(text);
  p.drawText(x, y + measures.ascent(), letters);
  impl_->changed();
  const int slant = measures.height();  // letters may lean out of their cell
  impl_->touch(
      {x - slant, y, x + measures.horizontalAdvance(letters) + slant, y + measures.height()});
}

}  // namespace platform
