#!/usr/bin/env bash
# Fails when the library lacks a function that the header declares: check_exports.sh HEADER LIBRARY [FAMILIES]
# FAMILIES is a pattern for the beginnings of names, such as "Core_|Live_".
set -eu -o pipefail
declared=$(sed -n 's/^RIGBRIDGE_API [^(]*[ *]\([A-Za-z_0-9]*\)(.*/\1/p' "$1" | grep -E "^(${3:-})" | sort)
exported=$(nm -D --defined-only "$2" | awk '{ print $3 }' | sort)
missing=$(comm -23 <(echo "$declared") <(echo "$exported"))
[ -z "$missing" ] || { printf 'declared but not exported:\n%s\n' "$missing"; exit 1; }
echo "$(echo "$declared" | wc -l) functions are exported"
