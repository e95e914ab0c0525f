#!/bin/sh
# Starts the program from wherever its folder lies.
here=$(dirname "$(readlink -f "$0")")
program=${here%/*}
# The host mostly waits: the memory that its start has used goes back to the system, but not between two answers.
export MALLOC_TRIM_THRESHOLD_=262144 MALLOC_MMAP_THRESHOLD_=33554432

# An update is loaded: src/main/updater/program-folder.ts tells the whole way. This version stays until the new one has
# renamed `trying`, which it does when its window and its service are there.
if [ -h "$program/next" ] && mv -T "$program/next" "$program/trying"; then
  "$program/trying" "$@" &
  new=$!
  for signal in HUP INT TERM; do trap "kill -$signal $new" $signal; done
  ticks=$((${ORVEK_FIRST_START_LIMIT_S:-90} * 5))
  while [ -h "$program/trying" ] && kill -0 $new 2>/dev/null; do
    [ $ticks -gt 0 ] || kill -KILL $new
    ticks=$((ticks - 1))
    sleep 0.2
  done
  # A signal ends the waiting, but not the program.
  while wait $new; code=$?; kill -0 $new 2>/dev/null; do :; done
  trap - HUP INT TERM
  # Ended by the user, or become the program.
  if [ $code -eq 0 ] || [ ! -h "$program/trying" ]; then exit $code; fi
  # Killed from outside it may well be good.
  [ $code -eq 137 ] && [ $ticks -ge 0 ] || mv -T "$program/trying" "$program/failed"
fi
exec "$here/node" "$here/app/main/index.js" "$@"
