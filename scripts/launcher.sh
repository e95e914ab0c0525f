#!/bin/sh
# Starts the program from wherever its folder lies.
here=$(dirname "$(readlink -f "$0")")
# The host mostly waits: the memory that its start has used goes back to the system, but not between two answers.
export MALLOC_TRIM_THRESHOLD_=262144 MALLOC_MMAP_THRESHOLD_=33554432
exec "$here/node" "$here/app/main/index.js" "$@"
