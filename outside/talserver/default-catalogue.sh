#!/bin/bash
# Makes the catalogue of what the default machine's drives can get: default-catalogue.sh TALPACK FOLDER
set -euo pipefail
talpack=$1 folder=$2
rm -rf "$folder"
mkdir -p "$folder/files"
cp "$(dirname "$0")/default-news.json" "$folder/catalogue.json"
for picture in "$(dirname "$0")"/banners/*.jpg; do
  cp "$picture" "$folder/files"
  digest=$(openssl dgst -sha256 -binary "$picture" | base64)
  sed -i "s|@${picture##*/}|$digest|" "$folder/catalogue.json"
done
# No package needs a Mac, but it might leave one at home. Not every folder can hold one.
temporary=$(mktemp -d /tmp/catalogue-XXXXXX)
trap 'rm -rf "$temporary"' EXIT
export MAC_MACHINE="$temporary/mac"

pack() { "$talpack" "$folder" "$@" >/dev/null; }

for model in V2 Ruvask Kestan; do
  pack FWUP "model=Orvenda Portable SSD $model"
  pack SAREA "model=Orvenda Portable SSD $model" version=00000001
done
for model in V2 Ruvask; do
  pack BB "model=Orvenda Portable SSD $model" version=010001
done
for model in "901" "101 2GB"; do
  pack FWUP "model=Orvenda SSD $model"
done
