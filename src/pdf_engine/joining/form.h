#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf_engine/joining/importer.h"

namespace pdf_editor::joining {

/// The form of the new document, which grows file by file.
struct JoinedForm {
  struct Resource {
    std::string kind, name;  ///< "Font", "Helv"; as written
    uint32_t number;
  };
  std::vector<uint32_t> fields, calculated;
  std::vector<Resource> resources;
  std::string default_appearance;  ///< empty: none
  int64_t signature_flags = 0;
  /// Every file with fields wants viewers to draw them anew. Where only some do, the others would
  /// lose what viewers cannot draw.
  std::optional<bool> needs_appearances;

  /// What is taken already: names of fields at the top, in UTF-8, and of resources with what they
  /// hold, if that can be compared.
  std::set<std::string> names;
  std::map<std::pair<std::string, std::string>, std::string> known_resources;

  bool empty() const { return fields.empty(); }
  /// Takes note of the names that a document's own form uses.
  void add_names_of(const pdf::Reader& reader);
  /// The text of the /AcroForm dictionary.
  std::string dictionary(Sink& sink, Holder holder) const;
};

/// Brings the fields of one file along: those with a widget on a chosen page, or all when the whole
/// file is taken.
class FormImport {
 public:
  FormImport(Importer& importer, JoinedForm& joined) : importer_(importer), joined_(joined) {}

  /// To be called before the pages are written: decides what changes in their widgets.
  void plan();
  /// Writes the fields that are no widgets of the chosen pages.
  void write();

 private:
  struct Field {
    pdf::Reference id;
    uint32_t parent = 0;         // old numbers
    std::vector<uint32_t> kids;  // in order
    bool is_read = false, exists = false, is_taken = false;
    uint32_t number = 0;                // the new one
    bool is_on_page = false;            // the importer writes it
    std::vector<uint32_t> copies;       // of a widget whose page was taken more than once
    std::optional<uint32_t> split_off;  // the field, when it and its first widget come apart
  };

  void read_fields(std::vector<pdf::Reference> open);
  void read_field(Field& field, std::vector<pdf::Reference>& open);
  bool stands_above(uint32_t field, uint32_t other) const;
  void take(uint32_t field);
  void give_number(Field& field);
  void split_copied_widget(Field& field, const pdf::Dictionary& dictionary);
  void choose_names();
  std::optional<std::string> name_of(const Field& field) const;
  void import_resources(const pdf::Dictionary& form);
  std::string kids_text(const Field& field) const;
  /// The object that is the field itself, not its widget.
  uint32_t field_number(const Field& field) const { return field.split_off.value_or(field.number); }
  EntryChanges& changes(uint32_t number) { return importer_.changed_annotations[number]; }

  Importer& importer_;
  JoinedForm& joined_;
  std::unordered_map<uint32_t, Field> fields_;  // by old number
  std::vector<uint32_t> order_;                 // as they were met
  std::vector<std::pair<uint32_t, pdf::Dictionary>> split_fields_;
  std::map<std::string, std::string> new_names_;  // of all fields at the top
};

/// The whole value with everything that it refers to, for comparing; empty when it holds a stream
/// or is long.
std::string expanded_text(const pdf::Reader& reader, const pdf::Object& value);

}  // namespace pdf_editor::joining
