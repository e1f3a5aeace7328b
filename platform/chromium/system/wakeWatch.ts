import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { isOnPath } from './programsOnPath'

const TICK_MS = 5000
const SLEPT_MS = 15_000

/**
 * Calls `onWake` after the computer has slept. Returns a function that stops the watch. Node.js doesn't report sleep,
 * but timers stop during it. So a timer that fires much too late shows that the computer has slept.
 */
export function watchForWake(
  onWake: () => void,
  { tickMs = TICK_MS, sleptMs = SLEPT_MS, now = Date.now } = {},
): () => void {
  let last = now()
  const timer = setInterval(() => {
    const passed = now() - last
    last = now()
    if (passed > tickMs + sleptMs) onWake()
  }, tickMs).unref()
  return () => clearInterval(timer)
}

/**
 * Calls `onUnlock` when the user unlocks the screen. Only works on Linux, where desktops report this on a message bus.
 */
export function watchForUnlockOnLinux(onUnlock: () => void): () => void {
  if (!isOnPath('dbus-monitor') || !process.env.DBUS_SESSION_BUS_ADDRESS) return () => {}
  // dbus-monitor would keep running after the host has ended, so the shell stops it when the pipe closes. The shell
  // ignores Ctrl+C, because it would otherwise end before it has stopped dbus-monitor.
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
