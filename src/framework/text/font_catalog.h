#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/text/font_face.h"
#include "framework/text_system.h"

struct _FcConfig;
struct _FcCharSet;
struct _FcPattern;

namespace framework {

/// Which fonts there are, and which of them serves a font or a character.
class FontCatalog {
 public:
  /// `fontconfig`: the text of a configuration file; empty for the desktop's own.
  explicit FontCatalog(std::string_view fontconfig);
  ~FontCatalog();
  FontCatalog(const FontCatalog&) = delete;

  std::vector<SharedString> families() const;
  bool add(std::vector<uint8_t> file);

  /// The face of the first family that exists: the font's own, its fallbacks, the system's.
  FontFacePtr match(const Font& font);
  /// A face that has all of `characters`, or none. `emoji` asks coloured fonts first; `neighbour`
  /// is a kana or hangul of the same text, which tells the language of its Han characters.
  FontFacePtr find(const Font& font, std::u32string_view characters, bool emoji,
                   char32_t neighbour = 0);

 private:
  struct Entry {
    std::string file;
    int index = 0;
    float weight = 400;
    bool slanted = false;
    int width = 100;
    bool colored = false;
    _FcCharSet* characters = nullptr;
    std::shared_ptr<const std::vector<uint8_t>> memory;
    std::vector<FontFacePtr> faces;  ///< opened so far, by synthetic style
    bool damaged = false;
  };
  void add_pattern(_FcPattern* pattern, std::shared_ptr<const std::vector<uint8_t>> memory);
  const std::vector<size_t>* family(std::string_view name) const;
  FontFacePtr best(const std::vector<size_t>& entries, const Font& font,
                   std::u32string_view characters);
  FontFacePtr open(Entry& entry, const Font& font);

  _FcConfig* config_ = nullptr;
  std::vector<Entry> entries_;
  std::unordered_map<std::string, std::vector<size_t>> by_family_;  ///< lower-case names
  std::vector<SharedString> names_;
};

}  // namespace framework
