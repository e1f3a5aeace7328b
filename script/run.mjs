const help = `Opens Orvella in a simulated home, which has TVs and an account.

  --lan     Use your own TVs. The account, found art and AI paintings are simulated,
            unless API_BASE_URL names an account server.
  --fresh   Start over as a new user, in a new simulated home.
  --dev     Development mode: changes to the page show at once.
  --help    Print this text.`

if (process.argv.includes('--help')) console.log(help)
else {
  import('./installPackages.mjs')
    .then(() => import('./build.mjs'))
    .then(({ buildAll }) => buildAll({ page: !process.argv.includes('--dev') }))
    .then(() => import('../dist/run.js'))
}
