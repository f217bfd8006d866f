#!/bin/bash
# Draws the letters of a font for font() in import.lua, by ImageMagick: ./letters.sh DejaVu-Serif 32 letters.pam
export LC_ALL=C.UTF-8
cell=$(($2 * 5 / 4))
for code in {33..126} {161..255}; do
    letter=$(printf "\\u$(printf %04x $code)")
    case $letter in [\\%@]) letter="\\$letter" ;; esac
    letters+=(-annotate "+$((code % 16 * cell + cell / 8))+$((code / 16 * cell - 2 * cell))" "$letter")
done
convert -size $((16 * cell))x$((14 * cell)) xc:black -fill white -font "$1" -pointsize "$2" -gravity NorthWest \
    "${letters[@]}" -alpha off -colorspace Gray -depth 8 "$3"
