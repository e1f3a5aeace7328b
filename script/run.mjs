import './packages.mjs'

import('./build.mjs')
  .then(({ buildAll }) => buildAll({ page: !process.argv.includes('--dev') }))
  .then(() => import('../dist/run.js'))
