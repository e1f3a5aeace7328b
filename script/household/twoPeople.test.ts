import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { buildAll } from '../build.mjs'
import { Household } from './household'
import { runRandomActions } from './randomActions'
import { syncAndReportProblems } from './syncAndReportProblems'

/**
 * Two people use two computers and one account server at the same time. Their actions are random, the server sends
 * malformed lists, and processes are killed. Afterwards, everything that nobody has deleted must still be there. The
 * test takes minutes, so it runs only if the number of actions is given: ORVELLA_ACTIONS=360 npx vitest run
 * script/household
 */
const actions = Number(process.env.ORVELLA_ACTIONS) || 0

it.runIf(actions > 0)(`${actions} actions of two people on two computers lose nothing`, async () => {
  await buildAll()
  const household = await Household.create()
  const { computers, server, log, pictures, collections, tvs, problems } = household
  try {
    await Promise.all(computers.map((computer) => computer.setUpAndStart()))
    await runRandomActions(household, actions)
    server.clearFaults()
    log.push('Everybody looks at everything')
    await syncAndReportProblems(household)

    console.log(`${pictures.length} pictures, ${collections.length} collections, ${tvs.length} TVs`)
    const file = join(tmpdir(), 'two-people.txt')
    writeFileSync(file, log.join('\n'))
    expect(problems, `What happened is told in ${file}`).toEqual([])
  } finally {
    await household.close()
  }
})
