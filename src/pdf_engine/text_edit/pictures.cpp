#include "pdf_engine/text_edit/pictures.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/write.h"

namespace pdf_editor::text_edit {
namespace {

std::string operator_for(const Matrix& m) {
  std::string text;
  for (double value : {m.a, m.b, m.c, m.d, m.e, m.f})
    text += pdf::write::fmt_number(value, 6) + " ";
  return text + "cm";
}

bool holds(const pdf::Rect& clip, const pdf::Rect& box) {
  constexpr double slack = 0.5;
  return clip.left <= box.left + slack && clip.bottom <= box.bottom + slack &&
         clip.right >= box.right - slack && clip.top >= box.top - slack;
}

/// The unit square on the box, with its upper edge where the page as shown has it.
Matrix upright(const pdf::Rect& box, int turns) {
  double w = box.width(), h = box.height();
  switch (turns) {
    case 1:
      return {0, h, -w, 0, box.right, box.bottom};
    case 2:
      return {-w, 0, 0, -h, box.right, box.top};
    case 3:
      return {0, -h, w, 0, box.left, box.top};
    default:
      return {w, 0, 0, h, box.left, box.bottom};
  }
}

/// Those that crop the picture, or give it another shape; the outermost first.
std::vector<size_t> frames_of(const PageText& page, const ShownPicture& picture) {
  std::vector<size_t> frames;
  for (size_t i = picture.inside; i != SIZE_MAX; i = page.clips[i].around)
    if (!page.clips[i].is_box || !holds(page.clips[i].box, picture.box()))
      frames.insert(frames.begin(), i);
  return frames;
}

bool stands_inside(const PageText& page, size_t place, const std::vector<size_t>& clips) {
  for (; place != SIZE_MAX; place = page.clips[place].around)
    if (std::ranges::find(clips, place) != clips.end()) return true;
  return false;
}

}  // namespace

PageChange change_picture(const PageText& page, const PictureChange& change) {
  const ShownPicture& picture = page.pictures[change.picture];
  const pdf::Rect old = picture.seen(), box = change.box.value_or(old);
  PageChange result;
  result.areas = {old, box};
  if (change.remove) {
    result.content.push_back({picture.stream, picture.span, " "});
    return result;
  }
  // Where the unit square comes to: as before, but in the new box, or upright in it.
  double x = old.width() > 0 ? box.width() / old.width() : 1;
  double y = old.height() > 0 ? box.height() / old.height() : 1;
  Matrix to_box{x, 0, 0, y, box.left - x * old.left, box.bottom - y * old.bottom};
  Matrix wanted = change.object ? upright(box, change.turns) : picture.matrix.then(to_box);
  // What was cropped stays so, and round pictures stay round.
  const std::vector<size_t> frames =
      change.object ? std::vector<size_t>() : frames_of(page, picture);

  std::optional<std::string> object;
  if (change.object) object = pdf::write::write_reference(*change.object);
  const std::string& content = page.streams[picture.stream].content;
  std::string draw =
      change.object ? "/% Do" : content.substr(picture.span.start, picture.span.size());
  auto drawn_at = [&](Matrix around) {
    std::string text = " q ";
    const auto go_to = [&](const Matrix& there) {
      text += operator_for(there.then(around.inverse().value_or(Matrix()))) + " ";
      around = there;
    };
    for (const size_t frame : frames) {
      const Clip& clip = page.clips[frame];
      go_to(clip.span ? clip.matrix.then(to_box) : to_box);
      text += clip.span
                  ? page.streams[clip.stream].content.substr(clip.path.start, clip.path.size())
                  : fmt::format("{} {} {} {} re W n", pdf::write::fmt_number(clip.box.left),
                                pdf::write::fmt_number(clip.box.bottom),
                                pdf::write::fmt_number(clip.box.width()),
                                pdf::write::fmt_number(clip.box.height()));
      text += " ";
    }
    go_to(wanted);
    return text + draw + " Q ";
  };
  if (frames.empty() && holds(picture.clip, box)) {
    result.content.push_back({picture.stream, picture.span, drawn_at(picture.matrix), object});
    return result;
  }
  // Old clips may cut the new place off: then it is drawn as soon as they are over.
  auto place = std::ranges::find_if(page.places, [&](const OpenPlace& it) {
    return it.stream == picture.stream && it.position >= picture.span.end && holds(it.clip, box) &&
           !stands_inside(page, it.inside, frames);
  });
  if (place == page.places.end()) {
    for (size_t i = picture.inside; i != SIZE_MAX; i = page.clips[i].around)
      if (!page.clips[i].is_box || !holds(page.clips[i].box, box)) result.clips[i] = {box};
    result.content.push_back({picture.stream, picture.span, drawn_at(picture.matrix), object});
    return result;
  }
  result.content.push_back({picture.stream, picture.span, " "});
  result.content.push_back(
      {picture.stream, {place->position, place->position}, drawn_at(place->matrix), object});
  return result;
}

}  // namespace pdf_editor::text_edit
