#pragma once

#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/job_control.h"
#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::compression {

/// What the pages of a document do with its pictures and fonts.
struct Usage {
  struct Drawn {
    double width = 0, height = 0;  ///< points, the largest; infinite when nobody knows
  };
  std::unordered_map<pdf::Reference, Drawn> pictures;  ///< masks are as large as their picture
  std::unordered_map<pdf::Reference, std::set<uint32_t>> codes;  ///< shown with each font
  /// The pages on which a letter of the font is shown that no page before had.
  std::unordered_map<pdf::Reference, std::vector<uint32_t>> first_shown;
  std::unordered_set<pdf::Reference> whole_fonts;  ///< any letter may be needed
  /// False: something could not be read, and nothing may be left out.
  bool complete = true;
};

/// Looks at everything that pages, notes and form fields draw, and at forms that nobody draws now.
/// A stopped `job` gives an incomplete answer.
Usage survey_usage(const pdf::Reader& reader, const JobControl& job = {});

}  // namespace pdf_editor::compression
