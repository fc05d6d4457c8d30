#!/bin/bash
# Draws the build's keys into the folder $1, unless they are there.
#   signing.pem, signing.pub.pem  the Ed25519 pair that signs programs and packages
#   drives.key                    DriveAuthKey and SAreaKey, 32 bytes each, for the modelled drives
#   installation.secret           32 bytes, from which all other keys of the installation follow
set -eu
umask 077
mkdir -p "$1"
cd "$1"
[ -s signing.pem ] || openssl genpkey -algorithm ed25519 -out signing.pem
[ -s signing.pub.pem ] || openssl pkey -in signing.pem -pubout -out signing.pub.pem

# draw FILE LENGTH
draw() {
  [ -s "$1" ] || { openssl rand -out "$1.new" "$2" && mv "$1.new" "$1"; }
}
draw drives.key 64
draw installation.secret 32
