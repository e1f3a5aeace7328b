import { mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, isAbsolute, join } from 'node:path'
import type { PlatformName } from '../desktop'
import { foldersOf } from './findBrowser'

/** Tells a start at login from one by hand. */
export const LOGIN_FLAG = '--opened-at-login'

/** A file in the place where the system looks for what to start at login. */
export class LoginItem {
  private readonly path: string

  constructor(
    private readonly platform: PlatformName,
    home: string,
    /** Program and arguments of this application. */
    private readonly command: string[],
    /** Where a Linux user has the settings of their programs, if not in the usual place. */
    configFolder = join(home, '.config'),
  ) {
    this.path = {
      linux: join(configFolder, 'autostart', 'orvella.desktop'),
      darwin: join(home, 'Library', 'LaunchAgents', 'orvella.plist'),
      win32: join(
        home,
        ...['AppData', 'Roaming', 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'Startup'],
        'Orvella.cmd',
      ),
    }[platform]
  }

  get isOn(): boolean {
    const item = this.read()
    return item !== null && !SWITCHED_OFF.test(item)
  }

  set(openAtLogin: boolean): void {
    // One that was switched off in the system's list stays there, so that it can be switched on again.
    if (!openAtLogin) return this.isOn ? rmSync(this.path, { force: true }) : undefined
    mkdirSync(dirname(this.path), { recursive: true })
    writeFileSync(this.path, this.content)
  }

  /** Node.js or Orvella may have moved since the item was written. */
  refresh(): void {
    try {
      if (this.isOn && this.read() !== this.content) this.set(true)
    } catch (error) {
      console.warn('[Desktop] The login item could not be written anew:', error)
    }
  }

  private get content(): string {
    return startFile(this.platform, [...this.command, LOGIN_FLAG])
  }

  private read(): string | null {
    try {
      return readFileSync(this.path, 'utf8')
    } catch {
      return null
    }
  }
}

/** How Linux desktops note in the file that its user has switched it off in their list. */
const SWITCHED_OFF = /^(Hidden=true|X-GNOME-Autostart-enabled=false)\s*$/m

/**
 * The running program under the name that outlives an upgrade: its real folder often has the version in its name. fnm's
 * folders on the PATH end with the shell that they were made for.
 */
export function lastingProgram(program: string, env = process.env): string {
  const real = realpathSync(program)
  const isSame = (path: string) => {
    try {
      return realpathSync(path) === real
    } catch {
      return false
    }
  }
  return (
    foldersOf(env)
      .filter((folder) => isAbsolute(folder) && !folder.includes('fnm_multishells'))
      .map((folder) => join(folder, basename(program)))
      .find(isSame) ?? program
  )
}

function startFile(platform: PlatformName, command: string[]): string {
  if (platform === 'win32') {
    const parts = command.map((part) => `"${part.replaceAll('%', '%%')}"`).join(' ')
    // The file is written in UTF-8, and folders may be called "Jürgen".
    return `@chcp 65001 >nul\r\n@start "" /min ${parts}\r\n`
  }
  if (platform === 'darwin') {
    const parts = command.map((part) => `<string>${escapeXml(part)}</string>`).join('')
    return (
      '<?xml version="1.0" encoding="UTF-8"?>\n<plist version="1.0"><dict><key>Label</key><string>orvella</string>' +
      `<key>ProgramArguments</key><array>${parts}</array><key>RunAtLoad</key><true/></dict></plist>\n`
    )
  }
  const line = command
    .map((part) => `"${part.replace(/(["\\`$])/g, '\\\\$1').replaceAll('%', '%%')}"`)
    .join(' ')
  return `[Desktop Entry]\nType=Application\nName=Orvella\nExec=${line}\n`
}

const escapeXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
