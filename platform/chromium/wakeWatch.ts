import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { isOnPath } from './findBrowser'

const TICK_MS = 5000
const SLEPT_MS = 15_000

/** No system tells a plain process that it has slept. Its clock has then gone further than its timers. */
export function watchForWake(
  onWake: () => void,
  { tickMs = TICK_MS, sleptMs = SLEPT_MS, now = Date.now } = {},
) {
  let last = now()
  return setInterval(() => {
    const passed = now() - last
    last = now()
    if (passed > tickMs + sleptMs) onWake()
  }, tickMs).unref()
}

/** Linux desktops tell on their message bus when the screen is no longer locked. */
export function watchForUnlock(onUnlock: () => void): () => void {
  if (!isOnPath('dbus-monitor') || !process.env.DBUS_SESSION_BUS_ADDRESS) return () => {}
  // It would outlive a host that is killed, so its shell ends it when our end of the pipe closes, after Ctrl+C too.
  const script = 'trap "" INT; dbus-monitor --session "$1" & cat; kill $!'
  const monitor = spawn('sh', ['-c', script, 'unlock', "type='signal',member='ActiveChanged'"], {
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  let isScreenSaver = false
  createInterface({ input: monitor.stdout }).on('line', (line) => {
    if (line.startsWith('signal')) isScreenSaver = line.includes('.ScreenSaver;')
    else if (isScreenSaver && line.trim() === 'boolean false') onUnlock()
  })
  monitor.on('error', () => {})
  return () => void monitor.stdin.end()
}
