#include "pdf_engine/text_edit/pictures.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "pdf_engine/pdf/write.h"

namespace pdf_editor::text_edit {
namespace {

std::string operator_for(const Matrix& m) {
  // What makes a space of thousands of points small is undone behind it.
  constexpr int decimals = 10;
  std::string text;
  for (double value : {m.a, m.b, m.c, m.d, m.e, m.f})
    text += pdf::write::fmt_number(value, decimals) + " ";
  return text + "cm";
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
    if (!page.clips[i].is_box || !is_inside(picture.box(), page.clips[i].box))
      frames.insert(frames.begin(), i);
  return frames;
}

/// The first ones first. Those that come again are of interest only where they did last.
std::vector<size_t> settings_of(const PageText& page, const ShownPicture& picture) {
  const std::string& content = page.streams[picture.stream].content;
  std::vector<size_t> settings;
  std::set<std::string> names;
  for (size_t i = picture.setting; i != SIZE_MAX; i = page.settings[i].before)
    if (const pdf::Span& span = page.settings[i].span;
        names.insert(content.substr(span.start, span.size())).second)
      settings.push_back(i);
  std::ranges::reverse(settings);
  return settings;
}

bool stands_inside(const PageText& page, size_t place, const std::vector<size_t>& clips) {
  for (; place != SIZE_MAX; place = page.clips[place].around)
    if (std::ranges::find(clips, place) != clips.end()) return true;
  return false;
}

/// The first of PageText::places that the picture is below of.
auto next_place(const PageText& page, const ShownPicture& picture) {
  return std::ranges::find_if(page.places, [&](const OpenPlace& it) {
    return it.stream == picture.stream && it.position >= picture.span.end;
  });
}

/// A picture that is moved comes to lie on fields that are drawn later, unless they hid some of it
/// before. All of PageText::places from the answer on are above them; 0: there are none.
size_t above_fields(const PageText& page, const ShownPicture& picture, const pdf::Rect& box) {
  const auto own = static_cast<size_t>(next_place(page, picture) - page.places.begin());
  size_t lowest = 0;
  for (const Cover& cover : page.covers)
    if (cover.places > own && meet(cover.box, box) && !meet(cover.box, picture.seen()))
      lowest = cover.places;
  return lowest;
}

/// Words that are seen in the box now, and would lie below the picture if it came behind the first
/// `texts` of the page.
bool hides_words(const PageText& page, const ShownPicture& picture, size_t texts,
                 const pdf::Rect& box) {
  for (size_t i = next_place(page, picture)->texts; i < texts; ++i)
    for (size_t k = page.shown[i].first; k < page.shown[i].end; ++k) {
      const Place at = page.glyphs[k].origin;
      if (is_inside({at.x, at.y, at.x, at.y}, box) && !page.glyphs[k].is_blank() &&
          std::ranges::none_of(page.covers, [&](const Cover& cover) {
            return cover.after > i && cover.lies_over(at);
          }))
        return true;
    }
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
  std::vector<size_t> frames, settings;
  if (!change.object) frames = frames_of(page, picture), settings = settings_of(page, picture);

  std::optional<std::string> object;
  if (change.object) object = pdf::write::write_reference(*change.object);
  const std::string& content = page.streams[picture.stream].content;
  std::string draw =
      change.object ? "/% Do" : content.substr(picture.span.start, picture.span.size());
  auto drawn_at = [&](Matrix around) {
    std::string text = " q ";
    if (!change.object && !picture.fill.empty()) text += picture.fill + " ";
    const auto go_to = [&](const Matrix& there) {
      if (there != around)
        text += operator_for(there.then(around.inverse().value_or(Matrix()))) + " ";
      around = there;
    };
    for (const size_t frame : frames) {
      const Clip& clip = page.clips[frame];
      go_to(clip.span ? clip.matrix.then(to_box) : to_box);
      const std::string& around_it = page.streams[clip.stream].content;
      text += !clip.paint.empty() ? clip.outline(around_it) + " W n"
              : clip.span         ? around_it.substr(clip.path.start, clip.path.size())
                          : fmt::format("{} {} {} {} re W n", pdf::write::fmt_number(clip.box.left),
                                        pdf::write::fmt_number(clip.box.bottom),
                                        pdf::write::fmt_number(clip.box.width()),
                                        pdf::write::fmt_number(clip.box.height()));
      text += " ";
    }
    for (const size_t number : settings) {
      const GraphicsSetting& setting = page.settings[number];
      go_to(setting.matrix.then(to_box));
      text += content.substr(setting.span.start, setting.span.size()) + " ";
    }
    go_to(wanted);
    return text + draw + " Q ";
  };
  const auto place_from = [&](size_t lowest) {
    return std::find_if(page.places.begin() + static_cast<long>(lowest), page.places.end(),
                        [&](const OpenPlace& it) {
                          return it.stream == picture.stream && it.position >= picture.span.end &&
                                 is_inside(box, it.clip) && !stands_inside(page, it.inside, frames);
                        });
  };
  size_t lowest = above_fields(page, picture, box);
  auto place = place_from(lowest);
  const bool is_last = place == page.places.end();
  if (lowest > 0 && ((is_last && picture.stream != 0) ||
                     hides_words(page, picture, is_last ? page.shown.size() : place->texts, box)))
    lowest = 0, place = place_from(0);
  if (lowest == 0 && frames.empty() && is_inside(box, picture.clip)) {
    result.content.push_back({picture.stream, picture.span, drawn_at(picture.matrix), object});
    return result;
  }
  if (lowest > 0 && place == page.places.end()) {
    result.content.push_back({picture.stream, picture.span, " "});
    draw_on_top(page, result, drawn_at(Matrix()));
    result.content.back().object = object;
    result.content.back().category = "XObject";
    return result;
  }
  // Old clips may cut the new place off: then it is drawn as soon as they are over.
  if (place == page.places.end()) {
    for (size_t i = picture.inside; i != SIZE_MAX; i = page.clips[i].around)
      if (!page.clips[i].is_box || !is_inside(box, page.clips[i].box)) result.clips[i] = {box};
    result.content.push_back({picture.stream, picture.span, drawn_at(picture.matrix), object});
    return result;
  }
  result.content.push_back({picture.stream, picture.span, " "});
  result.content.push_back(
      {picture.stream, {place->position, place->position}, drawn_at(place->matrix), object});
  return result;
}

}  // namespace pdf_editor::text_edit
