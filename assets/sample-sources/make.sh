#!/bin/sh
# Makes the sample documents and their pictures anew. Needs chromium, poppler-utils, imagemagick,
# librsvg2-bin, the fonts Noto Sans, Noto Serif and Old Standard, and a build of the program.
set -e
cd "$(dirname "$0")"
out=../samples
probe=${PROBE:-../../build/release/bin/pdf-probe}
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cp ./*.html "$work"

# Photographs have grain, and more pixels than a page needs.
for picture in observatory night-sky; do
  rsvg-convert -w 2000 $picture.svg -o "$work/$picture.png"
  convert "$work/$picture.png" -seed 7 -attenuate 0.12 +noise Gaussian -quality 88 "$work/$picture.jpg"
done

print() {
  chromium --headless --no-sandbox --user-agent="Kelvo PDF samples" --no-pdf-header-footer \
    --generate-pdf-document-outline --print-to-pdf="$1" "$2"
}

for page in "$work"/*.html; do
  name=$(basename "$page" .html)
  print "$out/$name.pdf" "$page"
done

# Bookmarks lack the blank where their heading goes on in the next line.
LC_ALL=C sed -i 's|/Title (Open nights at theobservatory)|/Title(Open nights at the observatory)|' \
  "$out/open-nights.pdf"

# The form's fields, in points from the top left: the lines of the page with room to write on.
fields() { # kind name x y w h, in millimetres
  "$probe" add-field "$form" "$1" "$2" "1,$(echo "$3 $4 $5 $6" | awk '{
    for (i = 1; i <= 4; i++) printf("%s%.1f", (i > 1 ? "," : ""), $i * 72 / 25.4) }')" "$work/next.pdf"
  mv "$work/next.pdf" "$form"
}
form=$out/membership-application.pdf
fields text "First name" 24 84 78 7
fields text "Last name" 108 84 78 7
fields text "Street and number" 24 101 78 7
fields text "Postcode and town" 108 101 78 7
fields text "Phone" 24 118 78 7
fields text "E-mail" 108 118 78 7
fields text "Collect the card at" 24 156 78 7
fields text "Kind of membership" 108 156 78 7
fields checkbox "Send me the programme once a month" 24.5 173.4 4.6 4.6
fields checkbox "I would like to help at events" 24.5 181.4 4.6 4.6
fields text "Date" 24 232 50 7

# A scan: paper, worn ink, slightly turned. It has no text.
pdftoppm -r 200 -png -singlefile "$out/book-page.pdf" "$work/book"
convert "$work/book.png" -fill '#f0e2c0' -opaque white -blur 0x0.7 -seed 3 -attenuate 0.25 \
  +noise Gaussian -background '#e8d8b2' -rotate 0.6 -quality 70 "$work/book.jpg"
"$probe" convert "$work/book.jpg" "$out/book-page.pdf"

for document in "$out"/*.pdf; do
  name=${document%.pdf}
  [ "$(basename "$name")" = garden-agreement-revised ] && continue
  pdftoppm -png -singlefile -scale-to-x 560 -scale-to-y -1 "$document" "$name"
  convert "$name.png" -crop 560x350+0+0 +repage -colors 96 "$name.png"
done
