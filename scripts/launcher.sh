#!/bin/sh
# Starts the program from wherever its folder lies.
here=$(dirname "$(readlink -f "$0")")
exec "$here/node" "$here/app/main/index.js" "$@"
