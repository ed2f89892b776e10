#include "shell/web_address.h"

#include <gtest/gtest.h>

using shell::WebAddress;

namespace {

TEST(WebAddress, ShowsWhereItLeads) {
  struct Case {
    const char *link, *address, *shown;
  } cases[] = {
      {"HTTPS://Example.org/a b?c=ä", "https://example.org/a%20b?c=%C3%A4",
       "https://example.org/a%20b?c=%C3%A4"},
      {"https://bücher.example/", "https://xn--bcher-kva.example/", "https://bücher.example/"},
      // Cyrillic letters in a Latin name, and a whole name of them
      {"https://pаypal.com/", "https://xn--pypal-4ve.com/", "https://xn--pypal-4ve.com/"},
      {"https://аррӏе.com/", "https://xn--80ak6aa92e.com/", "https://xn--80ak6aa92e.com/"},
      {"https://москва.рф/", "https://xn--80adxhks.xn--p1ai/", "https://москва.рф/"},
      {"https://bank.example@evil.example:8080/x", "https://evil.example:8080/x",
       "https://evil.example:8080/x"},
      {"https://evil.example/\u202egpj.exe", "https://evil.example/%E2%80%AEgpj.exe",
       "https://evil.example/%E2%80%AEgpj.exe"},
      {"mailto:anna@example.org?Subject=Hi&attach=/etc/passwd&bcc=x@y.z&body=a%20b",
       "mailto:anna@example.org?Subject=Hi&body=a%20b",
       "mailto:anna@example.org?Subject=Hi&body=a%20b"},
      {"www.example.org/a", "http://www.example.org/a", "http://www.example.org/a"},
      {"anna@example.org", "mailto:anna@example.org", "mailto:anna@example.org"},
  };
  for (const Case& it : cases) {
    auto address = WebAddress::read(it.link);
    ASSERT_TRUE(address) << it.link;
    EXPECT_EQ(address->address, it.address);
    EXPECT_EQ(address->shown, it.shown);
  }
  for (const char* link : {"file:///etc/passwd", "javascript:alert(1)", "https:/x", "https://", "x",
                           "a/b@c.d", "https://a\nb.example/", "https://exa mple.org/"})
    EXPECT_FALSE(WebAddress::read(link)) << link;

  std::string long_one = "https://example.org/" + std::string(5000, 'a') + "end";
  auto address = WebAddress::read(long_one);
  EXPECT_EQ(address->address, long_one);
  EXPECT_LT(address->shown.size(), 200u);
  EXPECT_TRUE(address->shown.starts_with("https://example.org/") &&
              address->shown.ends_with("end"));
}

}  // namespace
