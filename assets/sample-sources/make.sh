#!/bin/sh
# Makes the sample documents and their pictures anew. Needs chromium, poppler-utils, imagemagick and
# the fonts Noto Sans and Noto Serif.
set -e
cd "$(dirname "$0")"
out=../samples
for page in *.html; do
  name=${page%.html}
  chromium --headless --no-sandbox --user-agent="Kelvo PDF samples" --no-pdf-header-footer \
    --generate-pdf-document-outline --print-to-pdf="$out/$name.pdf" "$page"
  pdftoppm -png -singlefile -scale-to-x 560 -scale-to-y -1 "$out/$name.pdf" "$out/$name"
  convert "$out/$name.png" -crop 560x350+0+0 +repage -colors 96 "$out/$name.png"
done
