#!/bin/bash
# Makes the catalogue of what the default machine's drives can get: default-catalogue.sh TALPACK FOLDER
set -euo pipefail
talpack=$1 folder=$2
libraries=$(dirname "$talpack")/../../..
rm -rf "$folder"
mkdir -p "$folder"
# No package needs a Mac, but it might leave one at home.
export MAC_MACHINE="$folder/mac"

pack() { "$talpack" "$folder" "$@" >/dev/null; }

for model in V2 Ruvask Kestan; do
  pack FWUP "model=Orvenda Portable SSD $model"
  pack SAREA "model=Orvenda Portable SSD $model" version=00000001
done
for model in V2 Ruvask; do
  pack BB "model=Orvenda Portable SSD $model" version=010001
done
# With the product's own flasher, once there is one.
if [ -e "$libraries/libFWFLASH.dylib" ]; then
  pack FWUP "model=Orvenda SSD 901"
  pack FWUP "model=Orvenda SSD 101 2GB"
fi
rm -rf "$MAC_MACHINE" "$MAC_MACHINE.lock"
