#include "pdf_engine/engine/named_places.h"

#include <algorithm>
#include <cmath>

#include "foundation/trim.h"

namespace pdf_editor::engine {

using pdf::Dictionary;
using pdf::Object;

namespace {

bool is_at(const pdf::Box& rect, const FS_RECTF& box) {
  const auto near = [](double a, double b) { return std::abs(a - b) < 0.01; };
  return near(std::min(rect[0], rect[2]), std::min(box.left, box.right)) &&
         near(std::max(rect[0], rect[2]), std::max(box.left, box.right)) &&
         near(std::min(rect[1], rect[3]), std::min(box.bottom, box.top)) &&
         near(std::max(rect[1], rect[3]), std::max(box.bottom, box.top));
}

}  // namespace

bool NamedPlaces::read(const EngineDocument& document) {
  if (!read_.is_same(document.bytes)) {
    read_ = document.bytes;
    reader_ = nullptr, tree_ = nullptr;
    file_.reset(), bookmarks_.reset(), links_of_.reset();
    names_ = {};
    if (document.file && document.file->reader.data().is_same(document.bytes))
      file_ = document.file;
    else if (auto objects = document.objects())
      file_ = std::move(*objects);
    if (file_) reader_ = &file_->reader, tree_ = &file_->pages;
    if (reader_) names_ = pdf::dests::NamedDests::build(*reader_);
  }
  return reader_;
}

std::optional<NamedPlaces::Place> NamedPlaces::target_of(const Dictionary& holder) const {
  const Object* target = holder.get("Dest");
  const Object action = target ? Object() : reader_->resolve(holder, "A");
  if (const Dictionary* entries = action.dictionary();
      entries && reader_->resolve(*entries, "S").is_name("GoTo"))
    target = entries->get("D");
  const auto found =
      target ? pdf::dests::resolve_destination(*reader_, names_, *target) : std::nullopt;
  if (!found || !found->page) return std::nullopt;
  const auto page = tree_->index_of.find(found->page->number);
  if (page == tree_->index_of.end()) return std::nullopt;

  Place place{.engine_page = static_cast<uint32_t>(page->second)};
  const auto number = [&](size_t i) {
    return i < found->view.size() ? reader_->resolve(found->view[i]).number() : std::nullopt;
  };
  const auto y = number(2);
  if (y && found->view.front().is_name("XYZ"))
    place.at = FilePlace{static_cast<float>(number(1).value_or(0)), static_cast<float>(*y)};
  return place;
}

void NamedPlaces::read_links(uint32_t engine_page) {
  links_of_ = engine_page;
  links_.clear();
  const auto page = reader_->resolve_dictionary(Object(tree_->pages[engine_page].page));
  const Object annotations = page ? reader_->resolve(*page, "Annots") : Object();
  if (!annotations.array()) return;
  for (const pdf::Spanned& element : *annotations.array())
    if (auto link = reader_->resolve_dictionary(element.value);
        link && reader_->resolve(*link, "Subtype").is_name("Link"))
      links_.push_back(std::move(*link));
}

const Dictionary* NamedPlaces::find_link(uint32_t engine_page, size_t number, const FS_RECTF& box) {
  if (engine_page >= tree_->pages.size()) return nullptr;
  if (links_of_ != engine_page) read_links(engine_page);
  const Object* rect = number < links_.size() ? links_[number].get("Rect") : nullptr;
  const auto place = rect ? pdf::read_box(*reader_, *rect) : std::nullopt;
  return place && is_at(*place, box) ? &links_[number] : nullptr;
}

std::optional<Dictionary> NamedPlaces::find_bookmark(uint32_t serial, std::string_view title) {
  if (!bookmarks_) bookmarks_ = pdf::outline::read_outline_items(*reader_);
  if (serial >= bookmarks_->size() || foundation::trimmed((*bookmarks_)[serial].title) != title)
    return std::nullopt;
  return reader_->resolve_dictionary(Object((*bookmarks_)[serial].id));
}

std::string NamedPlaces::turn_of(const Dictionary& holder) const {
  const Object action = reader_->resolve(holder, "A");
  if (!action.dictionary() || !reader_->resolve(*action.dictionary(), "S").is_name("Named"))
    return "";
  const Object turn = reader_->resolve(*action.dictionary(), "N");
  return turn.name() ? *turn.name() : "";
}

std::optional<NamedPlaces::Place> NamedPlaces::of_link(const EngineDocument& document,
                                                       uint32_t engine_page, size_t number,
                                                       const FS_RECTF& box) {
  if (!read(document) || !has_names()) return std::nullopt;
  const Dictionary* link = find_link(engine_page, number, box);
  return link ? target_of(*link) : std::nullopt;
}

std::optional<NamedPlaces::Place> NamedPlaces::of_bookmark(const EngineDocument& document,
                                                           uint32_t serial,
                                                           std::string_view title) {
  if (!read(document) || !has_names()) return std::nullopt;
  const auto bookmark = find_bookmark(serial, title);
  return bookmark ? target_of(*bookmark) : std::nullopt;
}

std::string NamedPlaces::turn_of_link(const EngineDocument& document, uint32_t engine_page,
                                      size_t number, const FS_RECTF& box) {
  const Dictionary* link = read(document) ? find_link(engine_page, number, box) : nullptr;
  return link ? turn_of(*link) : "";
}

std::string NamedPlaces::turn_of_bookmark(const EngineDocument& document, uint32_t serial,
                                          std::string_view title) {
  const auto bookmark = read(document) ? find_bookmark(serial, title) : std::nullopt;
  return bookmark ? turn_of(*bookmark) : "";
}

}  // namespace pdf_editor::engine
