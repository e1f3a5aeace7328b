# Installs the packages when they are missing or other than their list says.
case $(node --version 2>&1) in
  v[2-9][0-9].*) ;;
  *)
    echo 'Orvella needs Node.js 20 or newer. Install it, then start again.' >&2
    exit 1
    ;;
esac
if ! cmp -s package-lock.json node_modules/.installed-from; then
  # What is whole already stays in use meanwhile.
  if [ -f node_modules/.installed-from ]; then command=install; else command=ci; fi
  npm $command --no-audit --no-fund --loglevel=error
  cp package-lock.json node_modules/.installed-from
fi
