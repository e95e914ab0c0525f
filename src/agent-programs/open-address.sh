#!/bin/sh
# The BROWSER of agents that send their user to a page. When it doesn't open, nobody but this script knows its address.
case "$1" in
  *[\\\<\>[:space:][:cntrl:]]*) exit 1 ;;
  http://?* | https://?*) ;;
  *) exit 1 ;;
esac

# The opener may ask BROWSER as well, and must not come back here.
BROWSER="$ORVEK_USER_BROWSER" xdg-open "$1" && exit

# Sign-in addresses are longer than a screen is wide; in a field they can be copied whole.
case "${LC_ALL:-${LC_MESSAGES:-$LANG}}" in
  zh*) text="无法在浏览器中打开此地址：" ;;
  *) text="This address could not be opened in a browser:" ;;
esac
if command -v zenity >/dev/null; then
  exec zenity --entry --title=Zodivu --width=600 --text="$text" --entry-text="$1" >/dev/null
fi
exec kdialog --title Zodivu --inputbox "$text" "$1" >/dev/null
