import './installPackages.mjs'

import('./checks.mjs')
