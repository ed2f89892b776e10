#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/entity.h"
#include "framework/image.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::viewer::images {

/// Names one picture: a preview of a whole page, 320 pixels wide, or one tile of a page.
struct ImageKey {
  engine::PageKey page;
  uint32_t scale = 0;         ///< thousandths of a pixel for each point; 0: the preview
  uint32_t row = 0, col = 0;  ///< counts tiles from the top left corner

  static ImageKey preview(engine::PageKey page) { return {page}; }
  bool is_preview() const { return scale == 0; }
  std::string text() const;
  bool operator==(const ImageKey&) const = default;
  bool operator<(const ImageKey& other) const;
};
using ImageKeys = std::set<ImageKey>;

inline constexpr uint32_t preview_width = 320;
inline constexpr uint32_t tile_size = 1024;

/// Who wants pictures. Each asks for its own, and gives up its own.
enum class Requester : uint8_t { Viewer = 1, Sidebar = 2, Organizer = 4 };

/// The rendered pictures of one document's pages, shared by all who show them. What is asked for
/// and not here comes from the engine later, and notifies. Unused pictures go when memory is short.
class PageImages : public framework::Model {
 public:
  static constexpr uint64_t default_budget = 384 << 20;  ///< bytes

  PageImages(engine::Engine engine, engine::DocumentId document, engine::PageTable pages,
             uint64_t budget = default_budget);

  void request(const ImageKey& key, engine::Priority priority, Requester requester);
  /// After asking for all that a frame needs: renders that only `requester` still waited for and
  /// that are not in `wanted` are cancelled.
  void retain_wanted(Requester requester, const ImageKeys& wanted);

  /// The picture, if it is here; it counts as used now.
  framework::ImagePtr find(const ImageKey& key);
  /// A page's preview, or the one from before its last change.
  framework::ImagePtr preview(engine::PageKey page);
  /// Those of the pages [start, end), which a list shows. Missing ones are asked for, and what
  /// `requester` wanted before is not any more.
  std::vector<framework::ImagePtr> previews(std::span<const engine::PageEntry> pages, size_t start,
                                            size_t end, engine::Priority priority,
                                            Requester requester);
  bool has_failed(const ImageKey& key) const { return failed_.contains(key); }
  /// Why the page as it is now can never be shown.
  std::optional<engine::EngineError::Kind> refusal(engine::PageKey page) const {
    auto found = refused_.find(page);
    return found == refused_.end() ? std::nullopt : std::optional(found->second);
  }

  struct Picture {
    ImageKey key;
    framework::ImagePtr image;
  };
  /// What can stand in for tiles that are not here yet, from bottom to top: a preview, tiles from
  /// before the page's last change, tiles of the nearest other scale.
  std::vector<Picture> substitutes(engine::PageKey page, uint32_t scale);
  /// The page is complete: what stood in for it may go.
  void drop_outdated(uint64_t page_id);
  /// Pictures from before the page's last change still stand in for it.
  bool is_outdated(uint64_t page_id) const { return outdated_.contains(page_id); }

  /// Follows the document. A page that changed keeps its old pictures until the new ones are here,
  /// unless it has another size now.
  void pages_changed(engine::PageTable pages);
  /// The document is out of sight: cancels all renders and keeps little more than what was shown
  /// last, so that it is there at once when the document comes back.
  void rest();

  uint64_t used() const { return used_; }
  size_t pending_count() const { return pending_.size(); }

 private:
  struct Cached {
    framework::ImagePtr image;
    uint64_t last_used;
  };
  struct Pending {
    uint8_t wanted_by;
    engine::Priority priority;
    /// A second one when it became more urgent: the first may be running already.
    std::vector<Task<void>> renders;
  };
  using Cache = std::map<ImageKey, Cached>;

  const engine::PageEntry* find_page(engine::PageKey key) const;
  std::optional<engine::RenderRequest> render_request(const ImageKey& key) const;
  Task<void> render(ImageKey key, engine::Ticket<engine::PageBitmap> ticket);
  void store(const ImageKey& key, engine::PageBitmap bitmap);
  /// Removes what was not used for the longest time.
  void shrink_to(uint64_t bytes);
  Cache::iterator remove(Cache::iterator entry);
  /// All pictures of one page stand side by side.
  Cache::iterator first_of(engine::PageKey page) { return cache_.lower_bound({page}); }
  void remove_page(engine::PageKey page);

  engine::Engine engine_;
  engine::DocumentId document_;
  engine::PageTable pages_;
  std::unordered_map<uint64_t, size_t> positions_;
  Cache cache_;
  uint64_t budget_, used_ = 0, tick_ = 0;
  std::map<ImageKey, Pending> pending_;
  ImageKeys failed_;
  std::unordered_map<engine::PageKey, engine::EngineError::Kind> refused_;
  /// By page id: the state of the page that its old pictures show.
  std::unordered_map<uint64_t, engine::PageKey> outdated_;
};

}  // namespace pdf_editor::viewer::images
