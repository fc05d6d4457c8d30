#!/bin/bash
# Writes the installation settings (Dev/Foun/installation.h): write-settings.sh KEYS TABLES FILE
#
# One key stands here, that of the backup's records. The drives' two are those in KEYS/drives.key,
# which the modelled drives read, too. All others follow from KEYS/installation.secret, so that a
# build keeps its keys. TABLES is the source of the byte scrambler's tables.
set -euo pipefail
umask 077
keys=$1 tables=$2 file=$3

# hexadecimal FILE OFFSET LENGTH
hexadecimal() { od -An -v -tx1 -j "$2" -N "$3" "$1" | tr -d ' \n'; }

# table NAME: its bytes, as 0x63 0x7c ...
table() { sed -n "/ $1 = {/,/}/p" "$tables" | grep -o '0x[0-9a-f]*'; }

# scrambled DIGITS: one round of tp_cipher::Encrypt, as the storage layer expects this key
scrambled() {
  local -a sbox mask
  local i
  mapfile -t sbox < <(table SBOX)
  mapfile -t mask < <(table KEY)
  for ((i = 0; i < ${#1} / 2; ++i)); do
    printf %02x $((sbox[0x${1:2*i:2}] ^ mask[i % ${#mask[@]}]))
  done
}

# key NAME LENGTH: up to 32 bytes that belong to this name
key() {
  local digits
  digits=$({ cat "$keys/installation.secret" && printf %s "$1"; } | openssl dgst -sha256 -r)
  printf '  "%s": "%s",\n' "$1" "${digits:0:$((2 * $2))}"
}

# digests NAME ADDRESS...: of addresses that a file of the user's may put in place of the usual one
digests() {
  local name=$1 address list=
  for address in "${@:2}"; do
    list+=" $(printf %s "$address" | openssl dgst -sha256 -r | cut -c 1-64)"
  done
  printf '  "%s": "%s",\n' "$name" "${list:1}"
}

{
  echo '{'
  printf '  "DriveAuthKey": "%s",\n' "$(hexadecimal "$keys/drives.key" 0 32)"
  printf '  "SAreaKey": "%s",\n' "$(scrambled "$(hexadecimal "$keys/drives.key" 32 32)")"

  # Shared with the maker's servers and packages.
  key ServerKey 32
  key EncryptedFileSignature 16

  # For the files that the product keeps encrypted.
  key ConfigKey 32

  # The maker's servers for trials.
  digests PolicyOverrides https://policy-trial.orvenda.example/channel/policy
  digests ReportOverrides https://report-trial.orvenda.example/user_report \
    https://report-stage.orvenda.example/user_report

  # Databases that former versions have written on users' drives carry this one, so it stays.
  printf '  "BackupRecordKey": "%s",\n' 'Oefrczhe_#!)~&2u7l03x4l2s9u14m8v'

  # The vendor mode of SATA drives: the features of the three enable steps and of the disable step,
  # and the end of the sector that the third step carries.
  key AtaVendorEnable 3
  key AtaVendorDisable 1
  key AtaVendorSector 16

  # The vendor mode of NVMe drives: the sub-command code, the values that open and close it (32-bit,
  # little-endian), and the key that both commands carry.
  key NvmeVendorCode 4
  key NvmeVendorOpen 4
  key NvmeVendorClose 4
  key NvmeVendorKey 16

  cat <<'END'
  "PackageKeyMember": "KEY",
  "ModelMember": "MODEL",
  "LatestFirmwareMember": "LATESTFW",
  "PolicyUrl": "https://policy.orvenda.example/channel/policy",
  "ReportUrl": "https://report.orvenda.example/user_report"
}
END
} >"$file.new"
mv "$file.new" "$file"
