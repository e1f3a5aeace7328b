import './packages.mjs'

import('./checks.mjs')
