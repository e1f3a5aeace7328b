import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { startHome } from './home'
import type { TvOptions } from './tv/simulatedTv'

/**
 * Starts the whole simulated home and prints one line of JSON with its addresses. It ends on SIGTERM and SIGINT,
 * and when the process that started it has gone.
 *
 *   --folder <path>   where the home keeps its state between runs
 */
const { values } = parseArgs({ options: { folder: { type: 'string' } } })

const lifelike: TvOptions = { answerAfterMs: [20, 200] }
const tvs: TvOptions[] = [
  { kind: 'frame-2024', name: 'Living Room', ...lifelike },
  { kind: 'frame-2022', name: 'Hallway', hangs: 'portrait', ...lifelike },
  { kind: 'frame-2021', name: 'Bedroom', ...lifelike },
]

const home = await startHome({ tvs, folder: values.folder && join(values.folder, 'tvs') })
console.log(JSON.stringify({ home: home.address }))

const parent = process.ppid
const watch = setInterval(() => {
  if (process.ppid !== parent) stop()
}, 1000)

function stop() {
  clearInterval(watch)
  home.stop()
}
process.once('SIGTERM', stop)
process.once('SIGINT', stop)
