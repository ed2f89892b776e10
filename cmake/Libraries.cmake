# Libraries of Debian that the program uses, one for one job. They are found here, once, because a
# program needs those of all the modules that it is linked with. A module that needs another one may
# also find it itself: find_package, or pkg_check_modules with IMPORTED_TARGET GLOBAL.
set(CMAKE_FIND_PACKAGE_TARGETS_GLOBAL ON)
find_package(PkgConfig REQUIRED)

find_package(Threads REQUIRED)
find_package(fmt REQUIRED)
find_package(nlohmann_json REQUIRED)
find_package(tomlplusplus REQUIRED)
find_package(ZLIB REQUIRED)
pkg_check_modules(ZIP REQUIRED IMPORTED_TARGET GLOBAL libzip)  # office files
pkg_check_modules(XLSXWRITER REQUIRED IMPORTED_TARGET GLOBAL xlsxwriter)
pkg_check_modules(DEFLATE REQUIRED IMPORTED_TARGET GLOBAL libdeflate)  # packs smaller than zlib
find_package(OpenSSL REQUIRED)
find_package(CURL REQUIRED)
pkg_check_modules(SODIUM REQUIRED IMPORTED_TARGET GLOBAL libsodium)
pkg_check_modules(NSS REQUIRED IMPORTED_TARGET GLOBAL nss)
pkg_check_modules(P11KIT REQUIRED IMPORTED_TARGET GLOBAL p11-kit-1)
pkg_check_modules(SECRET REQUIRED IMPORTED_TARGET GLOBAL libsecret-1)
pkg_check_modules(PCRE2 REQUIRED IMPORTED_TARGET GLOBAL libpcre2-8)

# Text and pictures
find_package(ICU REQUIRED COMPONENTS uc i18n data)
pkg_check_modules(TEXT REQUIRED IMPORTED_TARGET GLOBAL harfbuzz harfbuzz-subset freetype2 fontconfig icu-uc)
pkg_check_modules(ENCHANT REQUIRED IMPORTED_TARGET GLOBAL enchant-2)
find_package(JPEG REQUIRED)
find_package(PNG REQUIRED)
find_package(TIFF REQUIRED)
find_package(GIF REQUIRED)
pkg_check_modules(WEBP REQUIRED IMPORTED_TARGET GLOBAL libwebp libwebpdemux)

# Windows: for src/framework alone
find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets PrintSupport DBus Xml Svg)
pkg_check_modules(XCB REQUIRED IMPORTED_TARGET GLOBAL xcb)

find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
