#include "pdf_editor/viewer/page_images.h"

#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <tuple>

#include "foundation/log.h"

namespace pdf_editor::viewer::images {

using engine::EngineError;
using engine::PageKey;
using framework::Image;
using framework::ImagePtr;

namespace {

constexpr std::string_view log_target = "pdf_editor::viewer::images";

/// Blocks of this size and more go back to the system when they are freed. Left to itself the
/// allocator would keep the memory of old pictures for as long as the program runs.
[[maybe_unused]] const int returned_size = mallopt(M_MMAP_THRESHOLD, 256 << 10);

uint32_t pixels(float length, uint32_t most) {
  return static_cast<uint32_t>(
      std::min(std::max(1.0f, std::round(length)), static_cast<float>(most)));
}

}  // namespace

std::string ImageKey::text() const {
  const std::string page_text =
      fmt::format("PageKey {{ id: {}, rev: {} }}", page.id, page.revision);
  if (is_preview()) return fmt::format("Preview({})", page_text);
  return fmt::format("Tile {{ page: {}, scale: {}, col: {}, row: {} }}", page_text, scale, col,
                     row);
}

bool ImageKey::operator<(const ImageKey& other) const {
  return std::tie(page.id, page.revision, scale, row, col) <
         std::tie(other.page.id, other.page.revision, other.scale, other.row, other.col);
}

PageImages::PageImages(engine::Engine engine, engine::DocumentId document, engine::PageTable pages,
                       uint64_t budget)
    : engine_(std::move(engine)), document_(document), budget_(budget) {
  pages_changed(std::move(pages));
}

// --- Asking --------------------------------------------------------------------------------------

void PageImages::request(const ImageKey& key, engine::Priority priority, Requester requester) {
  if (cache_.contains(key) || failed_.contains(key)) return;
  auto pending = pending_.find(key);
  if (pending != pending_.end()) {
    pending->second.wanted_by |= static_cast<uint8_t>(requester);
    if (priority >= pending->second.priority) return;
  }
  auto request = render_request(key);
  if (!request) return;
  request->priority = priority;
  if (pending == pending_.end())
    pending = pending_.emplace(key, Pending{static_cast<uint8_t>(requester), priority, {}}).first;
  pending->second.priority = priority;
  pending->second.renders.push_back(
      spawn(render(key, engine_.render_page(document_, std::move(*request)))));
}

std::optional<engine::RenderRequest> PageImages::render_request(const ImageKey& key) const {
  const engine::PageEntry* page = find_page(key.page);
  if (!page) return std::nullopt;
  engine::RenderRequest request{.page = key.page};
  if (key.is_preview()) {
    request.text_first = true;
    request.target_width = preview_width;
    request.target_height =
        pixels(page->height * preview_width / std::max(page->width, 1.0f), 8 * preview_width);
    return request;
  }
  const float scale = static_cast<float>(key.scale) / 1000;
  request.target_width = pixels(page->width * scale, 65536);
  request.target_height = pixels(page->height * scale, 65536);
  const uint32_t x = key.col * tile_size, y = key.row * tile_size;
  if (x >= request.target_width || y >= request.target_height) return std::nullopt;
  request.crop = {x, y, std::min(request.target_width - x, tile_size),
                  std::min(request.target_height - y, tile_size)};
  return request;
}

void PageImages::retain_wanted(Requester requester, const ImageKeys& wanted) {
  for (auto it = pending_.begin(); it != pending_.end();) {
    if (!wanted.contains(it->first)) it->second.wanted_by &= ~static_cast<uint8_t>(requester);
    it = it->second.wanted_by ? std::next(it) : pending_.erase(it);
  }
}

std::vector<framework::ImagePtr> PageImages::previews(std::span<const engine::PageEntry> pages,
                                                      size_t start, size_t end,
                                                      engine::Priority priority,
                                                      Requester requester) {
  std::vector<framework::ImagePtr> pictures;
  ImageKeys wanted;
  for (size_t i = start; i < end; ++i) {
    const ImageKey key = ImageKey::preview(pages[i].key);
    request(key, priority, requester);
    pictures.push_back(preview(pages[i].key));
    wanted.insert(key);
  }
  retain_wanted(requester, wanted);
  return pictures;
}

Task<void> PageImages::render(ImageKey key, engine::Ticket<engine::PageBitmap> ticket) {
  auto reply = co_await std::move(ticket);
  // This drops the task's own handle too: it ends all the same.
  if (pending_.erase(key) == 0) co_return;
  const bool is_whole =
      reply && reply->pixels.size() >= size_t{4} * reply->width * reply->height && reply->width > 0;
  if (is_whole) {
    store(key, std::move(*reply));
  } else {
    log_debug(log_target, "render of {} failed or was cancelled", key.text());
    failed_.insert(key);
    if (!reply && (reply.error() == EngineError::Kind::TooComplex ||
                   reply.error() == EngineError::Kind::EngineFailed))
      refused_.emplace(key.page, reply.error().kind);
  }
  notify();
}

// --- Keeping -------------------------------------------------------------------------------------

void PageImages::store(const ImageKey& key, engine::PageBitmap bitmap) {
  log_debug(log_target, "rendered {}, cache {} MB", key.text(), used_ >> 20);
  const uint64_t size = bitmap.pixels.size();
  if (auto old = cache_.find(key); old != cache_.end()) remove(old);
  shrink_to(budget_ - std::min(size, budget_));
  used_ += size;
  cache_[key] = {Image::create(static_cast<int>(bitmap.width), static_cast<int>(bitmap.height),
                               std::move(bitmap.pixels), true),
                 ++tick_};
}

void PageImages::shrink_to(uint64_t bytes) {
  while (used_ > bytes && !cache_.empty())
    remove(std::ranges::min_element(cache_, {},
                                    [](const auto& entry) { return entry.second.last_used; }));
}

PageImages::Cache::iterator PageImages::remove(Cache::iterator entry) {
  used_ -= entry->second.image->pixels().size();
  return cache_.erase(entry);
}

void PageImages::remove_page(PageKey page) {
  for (auto it = first_of(page); it != cache_.end() && it->first.page == page;) it = remove(it);
}

ImagePtr PageImages::find(const ImageKey& key) {
  auto found = cache_.find(key);
  if (found == cache_.end()) return nullptr;
  found->second.last_used = ++tick_;
  return found->second.image;
}

ImagePtr PageImages::preview(PageKey page) {
  if (auto image = find(ImageKey::preview(page))) return image;
  auto old = outdated_.find(page.id);
  return old == outdated_.end() ? nullptr : find(ImageKey::preview(old->second));
}

std::vector<PageImages::Picture> PageImages::substitutes(PageKey page, uint32_t scale) {
  std::vector<Picture> all;
  if (auto image = preview(page)) all.push_back({ImageKey::preview(page), std::move(image)});
  auto add_nearest_tiles = [&](PageKey shown) {
    auto distance = [&](uint32_t other) { return other > scale ? other - scale : scale - other; };
    uint32_t nearest = 0;
    for (auto it = first_of(shown); it != cache_.end() && it->first.page == shown; ++it) {
      const uint32_t other = it->first.scale;
      if (other == 0 || (other == scale && shown == page)) continue;
      if (nearest == 0 || distance(other) < distance(nearest)) nearest = other;
    }
    if (nearest == 0) return;
    for (auto it = cache_.lower_bound({shown, nearest});
         it != cache_.end() && it->first.page == shown && it->first.scale == nearest; ++it) {
      it->second.last_used = ++tick_;
      all.push_back({it->first, it->second.image});
    }
  };
  if (auto old = outdated_.find(page.id); old != outdated_.end()) add_nearest_tiles(old->second);
  add_nearest_tiles(page);
  return all;
}

void PageImages::drop_outdated(uint64_t page_id) {
  auto old = outdated_.find(page_id);
  if (old == outdated_.end()) return;
  remove_page(old->second);
  outdated_.erase(old);
}

// --- Following the document ----------------------------------------------------------------------

const engine::PageEntry* PageImages::find_page(PageKey key) const {
  auto found = positions_.find(key.id);
  if (found == positions_.end()) return nullptr;
  const engine::PageEntry& page = (*pages_)[found->second];
  return page.key == key ? &page : nullptr;
}

void PageImages::pages_changed(engine::PageTable pages) {
  auto before = std::exchange(pages_, std::move(pages));
  positions_.clear();
  for (size_t i = 0; i < pages_->size(); ++i) positions_[(*pages_)[i].key.id] = i;

  if (before) {
    for (const engine::PageEntry& old : *before) {
      if (find_page(old.key)) continue;
      auto place = positions_.find(old.key.id);
      const engine::PageEntry* now =
          place == positions_.end() ? nullptr : &(*pages_)[place->second];
      if (!now || now->width != old.width || now->height != old.height) {
        drop_outdated(old.key.id);
        remove_page(old.key);
        continue;
      }
      // Undo brings back a state whose pictures may still be here.
      if (auto kept = outdated_.find(old.key.id);
          kept != outdated_.end() && kept->second == now->key)
        outdated_.erase(kept);
      // Changed twice before the first change was drawn: the oldest pictures stay.
      auto first = first_of(old.key);
      if (first == cache_.end() || first->first.page != old.key) continue;
      drop_outdated(old.key.id);
      outdated_[old.key.id] = old.key;
    }
  }
  std::erase_if(pending_, [&](const auto& entry) { return !find_page(entry.first.page); });
  std::erase_if(failed_, [&](const ImageKey& key) { return !find_page(key.page); });
  std::erase_if(refused_, [&](const auto& entry) { return !find_page(entry.first); });
  notify();
}

void PageImages::rest() {
  constexpr uint64_t most = 32 << 20;  // a large display full of pages
  pending_.clear();
  shrink_to(std::min(most, budget_));
  malloc_trim(0);  // those that stay lie behind the room of the others
}

}  // namespace pdf_editor::viewer::images
