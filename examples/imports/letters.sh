#!/bin/bash
# Draws the letters of a font for font() in import.lua, by ImageMagick: ./letters.sh DejaVu-Serif 32 letters.pam
export LC_ALL=C.UTF-8
font=$1 size=$2
draw() { convert -size "$1" xc:black -fill white -font "$font" -pointsize "$size" -gravity NorthWest "${@:2}"; }
# From the tallest letter's top to the longest tail, which lie elsewhere in each font. Some have no accents.
read -r height top < <(draw $((20 * size))x$((3 * size)) -annotate "+$size+$size" "HlpyÀÃÅÎÔÖÛÝ|_gjçµ" -trim -format "%h %Y\n" info:)
cell=$((height > size * 5 / 4 ? height : size * 5 / 4))
for code in {33..126} {161..255}; do
    letter=$(printf "\\u$(printf %04x $code)")
    case $letter in [\\%@]) letter="\\$letter" ;; esac
    place=$(printf %+d%+d $((code % 16 * cell + cell / 8)) $((code / 16 * cell - 2 * cell + size - top)))
    letters+=(-annotate "$place" "$letter")
done
draw $((16 * cell))x$((14 * cell)) "${letters[@]}" -alpha off -colorspace Gray -depth 8 "$3"
