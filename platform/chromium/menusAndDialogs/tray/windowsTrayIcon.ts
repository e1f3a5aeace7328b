import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'
import { setTimeout } from 'node:timers/promises'
import type { BuildMenu, DesktopTray, MenuItem } from '../../../desktop'
import { findItemByIndexPath, toDrawnItems } from '../menuItems'

/** Starting the program at once would slow down the first window. */
const START_AFTER_MS = 1000

/**
 * A tray icon on Windows. `windowsTrayProgram.ts` shows it in a process of its own, because a crash in its native code
 * would otherwise end Orvella.
 */
export class WindowsTrayIcon implements DesktopTray {
  private build: BuildMenu = () => []

  /** `program` is the built file of `windowsTrayProgram.ts`, `icon` an .ico file. */
  constructor(program: string, icon: string, toolTip: string) {
    setTimeout(START_AFTER_MS)
      // On Windows, Node.js kills its child processes when it ends, and a killed program leaves its icon behind. A
      // detached one isn't killed. It removes its icon and ends when it notices that Orvella has ended.
      .then(() =>
        this.answerTrayProgram(spawn(process.execPath, [program, icon, toolTip], { detached: true })),
      )
      .catch(warnOfFailure)
  }

  /** Calls `build` each time the user opens the menu. */
  setMenu(build: BuildMenu): void {
    this.build = build
  }

  refreshMenu(): void {}

  /** Answers the program's lines. A line is either "menu", which asks for the menu, or the key of the chosen item. */
  private answerTrayProgram(program: ChildProcess): void {
    // The menu that the program shows. The next one may have other items under the same keys.
    let menu: MenuItem[] = []
    createInterface({ input: program.stdout! }).on('line', (line) => {
      if (line !== 'menu') return findItemByIndexPath(menu, line)?.click?.()
      void this.buildMenu().then((built) => {
        menu = built
        program.stdin!.write(`${JSON.stringify(toDrawnItems(menu))}\n`)
      })
    })
    program.stdin!.on('error', () => {})
    program.stderr!.on('data', warnOfFailure)
    program.on('error', warnOfFailure)
  }

  private async buildMenu(): Promise<MenuItem[]> {
    try {
      return await this.build()
    } catch (error) {
      console.warn('[Desktop] The menu of the tray could not be built:', error)
      return []
    }
  }
}

const warnOfFailure = (reason: unknown) => console.warn('[Desktop] The tray icon has failed:', String(reason))
