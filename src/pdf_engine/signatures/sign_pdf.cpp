/*
 * Signs a PDF by adding an update behind the old bytes, which stay as they are. `Writer` lays out
 * the field and a signature dictionary with a gap of zeros, and fills in /ByteRange; `sign_pdf`
 * then has the container built over everything but the gap and writes it there in hex. That order
 * is fixed, because /ByteRange is itself signed while the digits in the gap are not. `sign_file`
 * writes old bytes and update to a replacement file, reads the signature back, and commits only
 * when it is Valid.
 */
#include "pdf_engine/signatures/sign_pdf.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/trim.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/usage_rights.h"
#include "pdf_engine/signatures/cades.h"
#include "pdf_engine/signatures/read_signatures.h"
#include "pdf_engine/signatures/signature_field_edit.h"
#include "pdf_engine/signatures/signature_fields.h"
#include "platform/file_replacement.h"

namespace pdf_editor::sign {

using namespace pdf;
using certstore::Parts;
using content::marks::Drawing;
using content::marks::ShownPage;
using engine::Rect;
using update::IncrementalUpdate;
using enum SignError::Kind;

namespace {

// Both ends of the period still count as valid: a signing time equal to `not_after` passes.
Result<void, SignError> check_certificate(const SignRequest& request) {
  const certstore::CertificateSummary& summary = request.key.summary;
  if (request.signing_time < summary.not_before) return Err(SignError(CertificateNotYetValid));
  if (request.signing_time > summary.not_after) return Err(SignError(CertificateExpired));
  if (!summary.signing_usage) return Err(SignError(NotForSigning));
  return {};
}

/// The box, moved onto the page; it shrinks when the page is smaller.
Rect on_page(Rect box, float width, float height) {
  // Shrinking comes first, so that the upper bounds for clamp are not negative. On a page 595
  // wide, a box of width 200 at x 500 moves to 395.
  box.width = std::min(box.width, width);
  box.height = std::min(box.height, height);
  box.x = std::clamp(box.x, 0.f, width - box.width);
  box.y = std::clamp(box.y, 0.f, height - box.height);
  return box;
}

/// The signature dictionary as it lies in the file: with room for what is known only later.
struct Layout {
  std::string tail;         ///< everything behind the old file
  uint64_t tail_start = 0;  ///< in the file
  size_t range = 0;         ///< of the numbers of /ByteRange, in the tail
  size_t contents = 0;      ///< of the digits of /Contents, in the tail
  size_t digits = 0;

  Parts signed_parts(std::string_view old) const {
    const std::string_view view = tail;
    // `contents` points at the first digit, so the brackets are left out as well. With `contents`
    // 101 and 8 digits, '<' is at 100 and '>' at 109; the parts end before 100 and go on at 110.
    return {old, view.substr(0, contents - 1), view.substr(contents + digits + 1)};
  }
};

// Holds the place for three numbers of up to ten digits. `locate` searches for exactly this text
// and overwrites it without changing its length.
constexpr std::string_view range_placeholder = "[0 0000000000 0000000000 0000000000]";

class Writer {
 public:
  Writer(const SignRequest& request, const Reader& reader) : request_(request), reader_(reader) {}

  /// `room` is for the container, in bytes.
  Result<Layout, SignError> lay_out(size_t room) {
    auto update = IncrementalUpdate::open(reader_);
    if (!update)
      return Err(SignError(update.error().kind == ReadError::Kind::Password ? Encrypted
                                                                            : UnreadableStructure));
    const auto pages = page_entries(reader_);
    if (!pages) return Err(SignError(UnreadableStructure));
    size_t index = request_.place ? request_.place->page : 0;
    // Nobody sees it; any page will do that the file has not lost.
    if (!request_.place)
      while (index + 1 < pages->size() && !reader_.get_object((*pages)[index].page)) ++index;
    // Catches a place on a page that no longer exists, and also a document without pages.
    if (index >= pages->size()) return Err(SignError(PageChanged));
    const PageEntry& page = (*pages)[index];

    // Done only while the form has no signature field; once it has one, the update leaves these
    // parts of the document alone.
    if (collect_signature_fields(reader_).empty()) {
      save::remove_usage_rights(*update);
      if (request_.place) keep_appearances(*update);
    }
    // Both numbers are reserved up front, because the field refers to the signature before that
    // object is written.
    const Reference signature = update->new_object(), field = update->new_object();
    TRY(write_field(*update, page, signature, field));
    if (!add_signature_field(*update, page.page, field)) return Err(SignError(UnreadableStructure));
    update->add_object(signature, signature_dictionary(room));

    auto finished = std::move(*update).finish();
    if (!finished) return Err(SignError(UnreadableStructure));
    return locate(*finished, signature, 2 * room);
  }

 private:
  // One object serves as form field and as widget on the page. Without a place it gets an empty
  // rectangle and an empty appearance.
  Result<void, SignError> write_field(IncrementalUpdate& update, const PageEntry& page,
                                      Reference signature, Reference field) {
    std::string rectangle = "0 0 0 0";
    std::optional<Reference> appearance;
    if (request_.place) {
      const ShownPage shown(page);
      const Rect box = TRY(place_on(page));
      const Box corners = shown.to_page(box);
      rectangle = fmt::format("{} {} {} {}", write::fmt_number(corners[0], 3),
                              write::fmt_number(corners[1], 3), write::fmt_number(corners[2], 3),
                              write::fmt_number(corners[3], 3));
      auto font = fonts::AppearanceFont::choose_embedded(
          {}, fmt::format("{}", fmt::join(request_.look.lines, "\n")));
      Drawing drawing;
      if (!draw_signature(request_.look, box, drawing, font, update))
        return Err(SignError(SigningInternal));
      appearance = drawing.write(shown, box, update);
      if (!appearance) return Err(SignError(SigningInternal));
    } else {
      appearance =
          update.add_stream("/Type /XObject /Subtype /Form /BBox [0 0 0 0]", SourceBytes());
    }
    // The flags 132 are 4 (print) plus 128 (locked).
    ObjectText text(
        fmt::format("<< /Type /Annot /Subtype /Widget /FT /Sig /F 132 /P {} /Rect [{}] /V {} /AP "
                    "<< /N {} >> /T ",
                    write::write_reference(page.page), rectangle, write::write_reference(signature),
                    write::write_reference(*appearance)));
    update.add_object(field, text.text(new_field_name(reader_)).literal(" >>"));
    return {};
  }

  Result<Rect, SignError> place_on(const PageEntry& page) const {
    const pdf::Rect visible = visible_box(page);
    auto width = static_cast<float>(visible.width()), height = static_cast<float>(visible.height());
    // A quarter turn swaps the sides as the reader sees them: 90 and 270 give an odd count of
    // turns, 0 and 180 an even one.
    if (page.rotate.value_or(0) / 90 % 2 != 0) std::swap(width, height);
    const SignaturePlace& place = *request_.place;
    constexpr float rounding = 1;
    // The box was chosen on a page of the recorded size. A difference of up to 1 passes as
    // rounding; more means that the box may no longer fit what is there.
    if (std::abs(width - place.page_width) > rounding ||
        std::abs(height - place.page_height) > rounding)
      return Err(SignError(PageChanged));
    return on_page(place.box, width, height);
  }

  ObjectText signature_dictionary(size_t room) const {
    ObjectText text("<< /Type /Sig /Filter /Adobe.PPKLite /SubFilter /ETSI.CAdES.detached /M ");
    text.text(date::format_pdf_date(request_.signing_time, request_.utc_offset_minutes));
    // A text that is empty after trimming leaves out its key too.
    const auto add = [&](std::string_view key, std::string_view value) {
      if (value = foundation::trimmed(value); !value.empty()) text.literal(key).text(value);
    };
    add(" /Name ", request_.key.summary.subject_name);
    add(" /Reason ", request_.reason);
    add(" /Location ", request_.location);
    add(" /ContactInfo ", request_.contact_info);
    // `locate` looks for the placeholder and for "/Contents <" behind it, so wording and order
    // here must match it. Each byte of room takes two digits.
    return text.literal(fmt::format(" /ByteRange {} /Contents <{}> >>", range_placeholder,
                                    std::string(2 * room, '0')));
  }

  Result<Layout, SignError> locate(const update::AppendedUpdate& update, Reference signature,
                                   size_t digits) const {
    Layout layout{.tail_start = reader_.data().size(), .digits = digits};
    uint64_t skip = layout.tail_start;
    for (std::string_view piece : update.bytes.pieces()) {
      // The part of this piece that belongs to the old file. With an old file of 1000 bytes and a
      // first piece of 1200, the first 1000 are skipped and 200 go to the tail.
      const size_t known = std::min<uint64_t>(skip, piece.size());
      skip -= known;
      layout.tail += piece.substr(known);
    }
    // The search starts at the signature's own object, so that the same text in an earlier object
    // is not taken for it.
    const size_t start = update.offsets.at(signature) - layout.tail_start;
    layout.range = layout.tail.find(range_placeholder, start);
    constexpr std::string_view mark = "/Contents <";
    layout.contents = layout.tail.find(mark, layout.range) + mark.size();

    // The gap includes both brackets, hence the minus 1 and the plus 2. With a tail start of 1000,
    // `contents` 501, 8 digits and 2000 bytes in all, the range becomes [0 1500 1510 490].
    const uint64_t gap_start = layout.tail_start + layout.contents - 1;
    const uint64_t gap_end = gap_start + digits + 2;
    const std::string range =
        fmt::format("[0 {} {} {}", gap_start, gap_end, update.bytes.size() - gap_end);
    // One character must be left for the closing bracket.
    if (range.size() >= range_placeholder.size()) return Err(SignError(UnreadableStructure));
    // Spaces fill the range up to the length of the placeholder. Any other length would shift the
    // offsets that were just computed.
    layout.tail.replace(layout.range, range_placeholder.size(),
                        fmt::format("{:<{}}]", range, range_placeholder.size() - 1));
    return layout;
  }

  const SignRequest& request_;
  const Reader& reader_;
};

}  // namespace

// Returns only what has to follow the old bytes; the caller puts the two together.
Result<std::string, SignError> sign_pdf(const SignRequest& request, const Reader& reader,
                                        TimestampServer* server, const JobControl& job) {
  TRY(check_certificate(request));
  if (docmdp_forbids_changes(reader)) return Err(SignError(CertifiedNoChanges));

  // An estimate, with more for a time stamp. Without a server and with two certificates of 1500
  // bytes, it is 7096 bytes or 14192 digits.
  size_t room = 4096 + (server ? 16384 : 0);
  for (const auto& certificate : request.key.chain) room += certificate.der().size();
  for (int attempt = 0; attempt < 2; ++attempt) {
    Layout layout = TRY(Writer(request, reader).lay_out(room));
    const std::string container =
        TRY(build_container(request.key, layout.signed_parts(reader.data()), server, job));
    // The layout cannot be stretched afterwards, since the container already covers its
    // /ByteRange. So a second round lays out and signs anew with the size now known.
    if (container.size() > room) {
      room = container.size() + 2048;  // the next time stamp may be longer
      continue;
    }
    const std::string digits = security::hex_string(container);
    // Skips the first character of `digits` and overwrites just as many zeros as the container
    // needs. The zeros left over stay as filling, so no offset moves.
    layout.tail.replace(layout.contents, 2 * container.size(), digits, 1, 2 * container.size());
    return std::move(layout.tail);
  }
  return Err(SignError(SigningInternal));
}

Result<void, SignError> sign_file(const SignRequest& request, const std::filesystem::path& source,
                                  const std::string& password, const std::filesystem::path& target,
                                  TimestampServer* server, const JobControl& job) {
  const auto old = SourceBytes::read_file(source);
  if (!old) return Err(SignError(InputUnreadable, old.error()));
  const auto reader = Reader::open(*old, {.password = password});
  if (!reader)
    return Err(SignError(reader.error().kind == ReadError::Kind::Password ? Encrypted
                                                                          : UnreadableStructure));
  const std::string tail = TRY(sign_pdf(request, *reader, server, job));

  const auto unwritable = [](const platform::FileError& error) {
    SignError failure(OutputUnwritable, error.message());
    failure.system_code = error.code;
    return Err(std::move(failure));
  };
  auto file = platform::FileReplacement::begin(target);
  if (!file) return unwritable(file.error());
  // The old bytes go first and unchanged, as the offsets in the tail count from the start of the
  // whole file.
  if (auto written = file->write(old->view()); !written) return unwritable(written.error());
  if (auto written = file->write(tail); !written) return unwritable(written.error());

  const auto result = SourceBytes::map_file(file->new_file());
  if (!result) return Err(SignError(OutputUnwritable, result.error()));
  const auto reports = read_signatures(*result, password);
  // The new signature is the one that reaches to the very end of the file; earlier ones end before
  // the update.
  const auto ours = std::ranges::find(reports, result->size(), &SignatureReport::signed_end);
  if (ours == reports.end() || ours->status != SignatureStatus::Valid)
    return Err(SignError(SelfCheckFailed));
  // The last chance to cancel: behind this the file is committed.
  if (job.is_cancelled()) return Err(SignError(Cancelled));
  if (auto done = file->commit(); !done) return unwritable(done.error());
  return {};
}

}  // namespace pdf_editor::sign
