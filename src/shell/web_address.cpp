#include "shell/web_address.h"

#include <fmt/format.h>
#include <unicode/uidna.h>
#include <unicode/uspoof.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/lower_case.h"

namespace shell {
namespace {

constexpr size_t kLongestShown = 160;  // characters

bool is_ascii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<signed char>(c) >= 0; });
}

/// Whatever is invisible, or turns the direction of the text around it.
bool is_hidden(UChar32 c) {
  return c < 0x20 || (c >= 0x7f && c < 0xa0) || c == 0xad || (c >= 0x200b && c <= 0x200f) ||
         (c >= 0x2028 && c <= 0x202e) || (c >= 0x2060 && c <= 0x206f) || c == 0xfeff || c == ' ';
}

/// Calls `f(character, its bytes)`; what is no text counts as hidden.
template <class F>
void each_character(std::string_view text, F f) {
  auto size = static_cast<int32_t>(text.size());
  for (int32_t at = 0; at < size;) {
    int32_t start = at;
    UChar32 c;
    U8_NEXT(text.data(), at, size, c);
    f(c < 0 ? 0 : c, text.substr(static_cast<size_t>(start), static_cast<size_t>(at - start)));
  }
}

/// The link as it may travel: what is hidden or no ASCII is written as %XX.
std::string escaped(std::string_view text) {
  std::string result;
  each_character(text, [&](UChar32 c, std::string_view bytes) {
    if (c > 0x7f || is_hidden(c))
      for (unsigned char byte : bytes) result += fmt::format("%{:02X}", byte);
    else
      result += bytes;
  });
  return result;
}

template <auto convert>
std::optional<std::string> convert_host(std::string_view host) {
  UErrorCode error = U_ZERO_ERROR;
  std::unique_ptr<UIDNA, decltype(&uidna_close)> rules(
      uidna_openUTS46(UIDNA_CHECK_BIDI | UIDNA_CHECK_CONTEXTJ | UIDNA_NONTRANSITIONAL_TO_ASCII |
                          UIDNA_NONTRANSITIONAL_TO_UNICODE | UIDNA_USE_STD3_RULES,
                      &error),
      uidna_close);
  char name[1024];
  UIDNAInfo info = UIDNA_INFO_INITIALIZER;
  int32_t length = convert(rules.get(), host.data(), static_cast<int32_t>(host.size()), name,
                           sizeof name, &info, &error);
  if (U_FAILURE(error) || info.errors) return std::nullopt;
  return std::string(name, static_cast<size_t>(length));
}

/// Letters of several scripts, or one that looks like a Latin name all through.
bool may_deceive(const std::string& host) {
  if (is_ascii(host)) return false;
  UErrorCode error = U_ZERO_ERROR;
  std::unique_ptr<USpoofChecker, decltype(&uspoof_close)> checker(uspoof_open(&error),
                                                                  uspoof_close);
  uspoof_setRestrictionLevel(checker.get(), USPOOF_HIGHLY_RESTRICTIVE);
  uspoof_setChecks(checker.get(),
                   USPOOF_RESTRICTION_LEVEL | USPOOF_INVISIBLE | USPOOF_MIXED_NUMBERS, &error);
  for (size_t start = 0; start <= host.size();) {
    size_t end = std::min(host.find('.', start), host.size());
    std::string label = host.substr(start, end - start);
    auto length = static_cast<int32_t>(label.size());
    if (uspoof_check2UTF8(checker.get(), label.data(), length, nullptr, &error)) return true;
    char looks[1024];
    int32_t size =
        uspoof_getSkeletonUTF8(checker.get(), 0, label.data(), length, looks, sizeof looks, &error);
    if (U_FAILURE(error)) return true;
    if (!is_ascii(label) && is_ascii({looks, static_cast<size_t>(size)})) return true;
    start = end + 1;
  }
  return false;
}

std::string cut_in_the_middle(std::string_view text) {
  std::vector<std::string_view> characters;
  each_character(text, [&](UChar32 c, std::string_view bytes) {
    if (!is_hidden(c)) characters.push_back(bytes);
  });
  std::string result;
  // The beginning says where it leads.
  size_t start = characters.size(), end = start;
  if (characters.size() > kLongestShown)
    start = kLongestShown * 3 / 4, end = characters.size() - kLongestShown / 4;
  for (size_t i = 0; i < characters.size(); ++i) {
    if (i == start) result += "…";
    if (i < start || i >= end) result += characters[i];
  }
  return result;
}

/// Programs for mail take more than they should from a link: other recipients, attached files.
std::string plain_mail(std::string_view link) {
  size_t question = std::min(link.find('?'), link.size());
  std::string mail = "mailto:" + escaped(link.substr(7, question - 7));
  char joint = '?';
  for (std::string_view rest = link.substr(std::min(question + 1, link.size())); !rest.empty();) {
    std::string_view field = rest.substr(0, rest.find('&'));
    rest.remove_prefix(std::min(field.size() + 1, rest.size()));
    std::string name = foundation::lower_case(field.substr(0, field.find('=')));
    if (name != "subject" && name != "body") continue;
    mail += std::exchange(joint, '&') + escaped(field);
  }
  return mail;
}

}  // namespace

std::optional<WebAddress> WebAddress::read(std::string_view link) {
  std::string scheme = foundation::lower_case(link.substr(0, link.find(':')));
  // Many documents leave out what kind of address it is.
  if (scheme.starts_with("www.")) return read("http://" + std::string(link));
  bool has_scheme = scheme.size() < link.size();
  size_t at = link.find('@');
  if (!has_scheme && at != 0 && at < link.find_first_of("/?#") && link.find('.', at) < link.size())
    return read("mailto:" + std::string(link));
  if (scheme == "mailto") {
    std::string mail = plain_mail(link);
    return WebAddress{mail, cut_in_the_middle(mail)};
  }
  if ((scheme != "http" && scheme != "https") || link.substr(scheme.size(), 3) != "://")
    return std::nullopt;
  std::string_view rest = link.substr(scheme.size() + 3);
  std::string_view authority = rest.substr(0, rest.find_first_of("/?#\\"));
  rest.remove_prefix(authority.size());
  // What stands before an "@" is no host, but looks like one.
  if (size_t at = authority.rfind('@'); at != std::string_view::npos)
    authority.remove_prefix(at + 1);
  std::string port;
  if (size_t colon = authority.rfind(':');
      colon != std::string_view::npos && !authority.ends_with(']')) {
    port = authority.substr(colon);
    authority = authority.substr(0, colon);
  }
  std::string host(authority), shown(authority);
  if (!authority.starts_with('[')) {  // an IPv6 address has no other form
    auto ascii = convert_host<uidna_nameToASCII_UTF8>(authority);
    if (!ascii || ascii->empty()) return std::nullopt;
    host = shown = *ascii;
    auto readable = convert_host<uidna_nameToUnicodeUTF8>(host);
    if (readable && !may_deceive(*readable)) shown = *readable;
  }
  std::string end = escaped(port) + escaped(rest);
  std::ranges::replace(end, '\\', '/');  // as browsers read it
  return WebAddress{scheme + "://" + host + end, cut_in_the_middle(scheme + "://" + shown + end)};
}

}  // namespace shell
