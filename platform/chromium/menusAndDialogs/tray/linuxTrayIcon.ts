import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { BuildMenu, DesktopTray, MenuItem } from '../../../desktop'
import { isOnPath } from '../../system/programsOnPath'
import { withoutControlCharacters } from './withoutControlCharacters'

/**
 * A tray icon on Linux, which the program yad shows. yad's menu has only one level. yad needs the menu before the user
 * opens it, so Orvella sends yad a new menu after each change.
 */
export class LinuxTrayIcon implements DesktopTray {
  private build: BuildMenu = () => []
  private rows: Row[] = []
  private shown = ''

  private constructor(
    private readonly yad: ChildProcess,
    toolTip: string,
    onClick: () => void,
  ) {
    createInterface({ input: yad.stdout! }).on('line', (line) => {
      if (line === 'icon') onClick()
      else this.rows[Number(line)]?.run?.()
    })
    yad.stdin!.on('error', () => {})
    this.sendLineToYad(`tooltip:${toolTip}`)
  }

  /** Returns null if yad isn't installed. */
  static create(icon: string, toolTip: string, onClick: () => void): LinuxTrayIcon | null {
    if (!isOnPath('yad')) return null
    // yad would keep running after Orvella has ended, so the shell tells it to quit when the pipe closes. yad starts
    // after a second, so that it doesn't slow down the first window.
    const script =
      '{ cat; echo quit; } | { sleep 1; exec yad --notification --listen --image="$1" --command="echo icon"; }'
    const yad = spawn('sh', ['-c', script, 'tray', icon], { stdio: ['pipe', 'pipe', 'ignore'] })
    return new LinuxTrayIcon(yad, toolTip, onClick)
  }

  /** Calls `build` now and in `refreshMenu`, but not when the user opens the menu. */
  setMenu(build: BuildMenu): void {
    this.build = build
    this.refreshMenu()
  }

  refreshMenu(): void {
    Promise.resolve(this.build())
      .then((menu) => {
        this.rows = flattenMenuForTray(menu)
        const text = this.rows
          .map(({ label, run }, index) => escapeForYad(label) + (run ? `!echo ${index}` : ''))
          .join('|')
        if (text !== this.shown) this.sendLineToYad(`menu:${text}`)
        this.shown = text
      })
      .catch((error: unknown) => console.warn('[Desktop] The menu of the tray could not be built:', error))
  }

  /**
   * yad reads each line as an instruction, and some instructions run commands. So a text such as a TV's name must not
   * contain a line end. For yad, "\r", NUL and U+2029 are line ends, too.
   */
  private sendLineToYad(line: string): void {
    if (this.yad.stdin!.writable) this.yad.stdin!.write(`${withoutControlCharacters(line)}\n`)
  }
}

interface Row {
  /** Empty for a separator. */
  label: string
  run?: () => void
}

/**
 * Puts all items on one level. An item whose submenu has a single action runs this action itself. If a submenu has
 * several actions, each of them gets its own row.
 */
export function flattenMenuForTray(menu: MenuItem[]): Row[] {
  return menu.flatMap((item): Row[] => {
    const label = item.type === 'separator' ? '' : (item.label ?? '')
    if (!item.submenu) return [{ label, run: item.enabled === false ? undefined : item.click }]
    const choices = flattenMenuForTray(item.submenu).filter(({ run }) => run)
    if (choices.length < 2) return [{ label, run: choices[0]?.run }]
    return choices.map((choice) => ({ label: `${label}: ${choice.label}`, run: choice.run }))
  })
}

/**
 * Prepares a label for yad. Replaces "|" and "!" by spaces, because they separate items and commands. Doubles "_",
 * because a single one marks an access key.
 */
const escapeForYad = (label: string) =>
  withoutControlCharacters(label).replace(/[|!]/g, ' ').replaceAll('_', '__').trim()
