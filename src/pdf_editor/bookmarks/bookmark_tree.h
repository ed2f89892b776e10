#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/engine/requests.h"

// Changes to a document's bookmarks. Each leaves the tree as it is when the path leads nowhere.

namespace pdf_editor::bookmarks {

using Bookmarks = std::vector<engine::OutlineItem>;
/// The place among the top bookmarks, then among the children, and so on.
using BookmarkPath = std::vector<size_t>;
/// Where a page stands in the document; nothing when it is gone.
using PagePosition = std::function<std::optional<size_t>(uint64_t page)>;

/// Null when the path leads nowhere.
const engine::OutlineItem* find(const Bookmarks& bookmarks, const BookmarkPath& path);

/// A new bookmark at the top level, before the first one that leads to a later page.
BookmarkPath add(Bookmarks& bookmarks, uint64_t page, std::string title,
                 const PagePosition& position);
/// What is selected afterwards: the next bookmark, the last one, or the one above.
std::optional<BookmarkPath> remove(Bookmarks& bookmarks, const BookmarkPath& path);
/// Changes places with the one before, or behind, at the same level.
bool can_move(const Bookmarks& bookmarks, const BookmarkPath& path, bool up);
BookmarkPath move(Bookmarks& bookmarks, BookmarkPath path, bool up);
/// False when nothing changed: an empty title never replaces one.
bool rename(Bookmarks& bookmarks, const BookmarkPath& path, std::string title);

}  // namespace pdf_editor::bookmarks
