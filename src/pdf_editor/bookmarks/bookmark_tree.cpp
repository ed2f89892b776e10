#include "pdf_editor/bookmarks/bookmark_tree.h"

#include <algorithm>

namespace pdf_editor::bookmarks {

using engine::OutlineItem;

namespace {

/// The list that holds the bookmark at the end of the path; null when there is none.
template <class List>
List* siblings(List& bookmarks, const BookmarkPath& path) {
  List* level = &bookmarks;
  for (size_t i = 0; i + 1 < path.size(); ++i) {
    if (path[i] >= level->size()) return nullptr;
    level = &(*level)[path[i]].children;
  }
  return !path.empty() && path.back() < level->size() ? level : nullptr;
}

}  // namespace

const OutlineItem* find(const Bookmarks& bookmarks, const BookmarkPath& path) {
  const Bookmarks* level = siblings(bookmarks, path);
  return level ? &(*level)[path.back()] : nullptr;
}

BookmarkPath add(Bookmarks& bookmarks, uint64_t page, std::string title,
                 const PagePosition& position) {
  const auto place = position(page);
  const auto next = std::ranges::find_if(bookmarks, [&](const OutlineItem& item) {
    const auto other = item.page_id ? position(*item.page_id) : std::nullopt;
    return other && other > place;
  });
  const auto added = bookmarks.insert(
      next, OutlineItem{.page_id = page, .title = std::move(title), .stored = false});
  return {static_cast<size_t>(added - bookmarks.begin())};
}

std::optional<BookmarkPath> remove(Bookmarks& bookmarks, const BookmarkPath& path) {
  Bookmarks* level = siblings(bookmarks, path);
  if (!level) return path;
  level->erase(level->begin() + static_cast<std::ptrdiff_t>(path.back()));
  BookmarkPath next = path;
  if (!level->empty())
    next.back() = std::min(path.back(), level->size() - 1);
  else
    next.pop_back();
  return next.empty() ? std::nullopt : std::optional(next);
}

bool can_move(const Bookmarks& bookmarks, const BookmarkPath& path, bool up) {
  const Bookmarks* level = siblings(bookmarks, path);
  return level && (up ? path.back() > 0 : path.back() + 1 < level->size());
}

BookmarkPath move(Bookmarks& bookmarks, BookmarkPath path, bool up) {
  if (!can_move(bookmarks, path, up)) return path;
  Bookmarks& level = *siblings(bookmarks, path);
  const size_t other = up ? path.back() - 1 : path.back() + 1;
  std::swap(level[path.back()], level[other]);
  path.back() = other;
  return path;
}

bool rename(Bookmarks& bookmarks, const BookmarkPath& path, std::string title) {
  Bookmarks* level = siblings(bookmarks, path);
  if (!level || title.empty() || (*level)[path.back()].title == title) return false;
  (*level)[path.back()].title = std::move(title);
  return true;
}

}  // namespace pdf_editor::bookmarks
