#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf_engine/joining/file_targets.h"
#include "pdf_engine/joining/join_pages.h"
#include "pdf_engine/joining/sink.h"

namespace pdf_editor::joining {

/// Other values for some entries of a dictionary that is copied.
struct EntryChanges {
  std::map<std::string, std::string, std::less<>> set;  ///< value texts, ready to be written
  std::vector<std::string> removed;
};

/// Copies pages of one file, with everything that they need, into a sink. What belongs to the
/// document as a whole or to other pages stays behind, and references to it become null.
class Importer {
 public:
  /// Both must outlive the importer.
  Importer(const InputFile& file, Sink& sink);
  Importer(const Importer&) = delete;

  /// Announces that a page goes into the new document as the object `number`. All pages must be
  /// announced before anything is written: links need their numbers. A page may come twice.
  void choose(uint32_t page, uint32_t number);
  /// To be called once after that: gives the annotations of the pages their numbers.
  void find_annotations();

  /// A widget on a chosen page. The form decides what becomes of its field.
  struct Widget {
    pdf::Reference original;
    uint32_t number;
    bool is_copy;  ///< another one stands for the original already
  };
  const std::vector<Widget>& widgets() const { return widgets_; }

  void write_pages(pdf::Reference parent);
  /// Writes everything that was referred to so far, and what that refers to.
  void drain();

  bool takes_whole_file() const { return chosen_pages_ == tree_.pages.size(); }
  /// Where a page of the file went; nothing when it stays behind.
  std::optional<uint32_t> number_of_page(uint32_t page) const;
  std::optional<uint32_t> number_of_page(pdf::Reference page) const;

  /// The new number of an object, which is then copied, too. 0 when it stays behind.
  uint32_t number_for(pdf::Reference id);
  /// Somebody else writes the object under this number, or, with 0, nobody does.
  void reserve(pdf::Reference id, uint32_t number);

  /// The value as it may stand in `holder`, with the references that it needs there.
  std::string write(const pdf::Object& value, Holder holder);
  std::string write_dictionary(const pdf::Dictionary& dictionary, Holder holder,
                               const EntryChanges& changes);
  /// A destination that names its page itself: "[12 0 R /Fit]". Nothing when the page stays behind.
  std::optional<std::string> destination(const pdf::Object& value);

  /// "/Helv 12 Tf 0 g" as it may stand in `holder`.
  std::string write_appearance(const std::string& appearance, Holder holder) {
    return sink_.string(holder, with_renamed_fonts(appearance));
  }
  std::string with_renamed_fonts(const std::string& appearance) const;

  /// The new pages come below a node that may turn or crop them.
  bool inherits_from_target = false;
  /// What the form changes in widgets, by their new numbers.
  std::unordered_map<uint32_t, EntryChanges> changed_annotations;
  /// Fonts of the form that have other names in the new one; both as written.
  std::map<std::string, std::string, std::less<>> renamed_fonts;

  /// By which the structure tree finds what is on the pages; see JoinedStructure. Without a next
  /// one, nothing has a key.
  int64_t* next_structure_key = nullptr;
  std::unordered_map<int64_t, int64_t> structure_keys;  ///< old to new

  const pdf::Reader& reader() const { return reader_; }
  const std::vector<FileTargets::Bookmark>& bookmarks() const {
    return targets_->bookmarks(reader_, tree_);
  }
  const std::vector<FileTargets::Name>& names() const { return targets_->names(reader_, tree_); }
  Sink& sink() { return sink_; }

 private:
  struct Annotation {
    pdf::Reference original;
    uint32_t number;
  };
  struct Page {
    uint32_t index, number;
    std::vector<Annotation> annotations;
    std::unordered_map<uint32_t, uint32_t> copies;  // of annotations that stand elsewhere, too
  };

  void write(const pdf::Object& value, Holder holder, std::string& out, int depth);
  void write(const pdf::Dictionary& dictionary, Holder holder, std::string& out, int depth,
             const EntryChanges* changes);
  /// None for a second copy of a page: its content belongs to nobody.
  std::optional<int64_t> structure_key(const pdf::Object& value);
  void write_page(const Page& page, pdf::Reference parent);
  std::string annotation_list(const Page& page, const pdf::Object& value);
  void write_annotation(const Annotation& annotation);
  std::string resources_of(const pdf::Dictionary& page, pdf::Reference id, Holder holder);
  bool changes_resources() const { return reader_.was_repaired() || !takes_whole_file(); }
  /// What the content gets in place of the resources; nothing when they can stay.
  std::optional<pdf::Dictionary> changed_resources(const pdf::Object& resources,
                                                   std::string_view content) const;
  /// The node of the page tree that this page has its resources from.
  std::optional<pdf::Reference> node_with_resources(pdf::Reference page);
  std::optional<std::string> page_content(const pdf::Dictionary& page);
  void copy(pdf::Reference id, uint32_t number);
  void copy_stream(const pdf::FetchedObject& stream, uint32_t number);

  const pdf::Reader& reader_;
  const pdf::PageTree& tree_;
  std::shared_ptr<FileTargets> targets_;
  Sink& sink_;
  std::vector<Page> pages_;
  std::vector<uint32_t> page_numbers_;  // by page; 0 for those that stay behind
  size_t chosen_pages_ = 0;
  std::string address_base_;  // of relative web addresses; empty: none
  std::vector<Widget> widgets_;

  std::vector<uint32_t> numbers_;                                   // by old number; 0 unknown
  const std::unordered_map<uint32_t, uint32_t>* copies_ = nullptr;  // of the page being written
  std::vector<std::pair<pdf::Reference, uint32_t>> queue_;

  // Of the page tree, by old number; read when a page has no resources of its own
  std::unordered_map<uint32_t, pdf::Reference> parents_;
  std::unordered_set<uint32_t> with_resources_;
  std::unordered_map<uint32_t, uint32_t> node_resources_;  // to the new object that pages share
};

}  // namespace pdf_editor::joining
