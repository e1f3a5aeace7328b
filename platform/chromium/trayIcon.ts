import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { MenuItem } from '../desktop'
import { isOnPath } from './findBrowser'

type Build = () => MenuItem[] | Promise<MenuItem[]>

/**
 * An icon in the system's tray, shown by yad where that is installed. Its menu has one level and can't ask for its
 * content when it opens, so it is brought up to date at each change.
 */
export class TrayIcon {
  private build: Build = () => []
  private rows: Row[] = []
  private shown = ''

  private constructor(
    private readonly yad: ChildProcess,
    onClick: () => void,
  ) {
    createInterface({ input: yad.stdout! }).on('line', (line) => {
      if (line === 'icon') onClick()
      else this.rows[Number(line)]?.run?.()
    })
    yad.stdin!.on('error', () => {})
  }

  /** Null without yad. */
  static create(icon: string, onClick: () => void): TrayIcon | null {
    if (!isOnPath('yad')) return null
    // yad goes on without us, unless it is told to quit when our end of its pipe closes. The first window needs the
    // machine for itself.
    const script =
      '{ cat; echo quit; } | { sleep 1; exec yad --notification --listen --image="$1" --command="echo icon"; }'
    const yad = spawn('sh', ['-c', script, 'tray', icon], { stdio: ['pipe', 'pipe', 'ignore'] })
    return new TrayIcon(yad, onClick)
  }

  setMenu(build: Build): void {
    this.build = build
    this.refresh()
  }

  setToolTip(text: string): void {
    this.tell(`tooltip:${text}`)
  }

  destroy(): void {
    this.yad.stdin!.end()
  }

  refresh(): void {
    Promise.resolve(this.build())
      .then((menu) => {
        this.rows = flatten(menu)
        const text = this.rows
          .map(({ label, run }, index) => plain(label) + (run ? `!echo ${index}` : ''))
          .join('|')
        if (text !== this.shown) this.tell(`menu:${text}`)
        this.shown = text
      })
      .catch((error: unknown) => console.warn('[Desktop] The menu of the tray could not be built:', error))
  }

  private tell(line: string): void {
    if (this.yad.stdin!.writable) this.yad.stdin!.write(`${withoutLineEnds(line)}\n`)
  }
}

interface Row {
  /** Empty for a line between items. */
  label: string
  run?: () => void
}

/** An item whose submenu offers one thing does that thing itself; of a longer submenu each gets a row. */
export function flatten(menu: MenuItem[]): Row[] {
  return menu.flatMap((item): Row[] => {
    const label = item.type === 'separator' ? '' : (item.label ?? '')
    if (!item.submenu) return [{ label, run: item.enabled === false ? undefined : item.click }]
    const choices = flatten(item.submenu).filter(({ run }) => run)
    if (choices.length < 2) return [{ label, run: choices[0]?.run }]
    return choices.map((choice) => ({ label: `${label}: ${choice.label}`, run: choice.run }))
  })
}

/** Without signs that would end an item or begin its command. A single "_" would vanish, for an access key. */
const plain = (label: string) => withoutLineEnds(label).replace(/[|!]/g, ' ').replaceAll('_', '__').trim()

/**
 * Each line is an instruction for yad, and one of them runs commands. It also ends a line at "\r", NUL and U+2029,
 * any of which a TV's name may contain.
 */
const withoutLineEnds = (text: string) => text.replace(/[\p{Cc}\u2028\u2029]/gu, ' ')
