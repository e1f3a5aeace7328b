import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join } from 'node:path'
import type { PlatformName } from '../../desktop'
import { stableNodePath } from '../../nodeProgram'
import { desktopEntryFor } from './desktopEntry'
import { windowsStartFile } from './windowsStartFile.mjs'

/** Orvella gets this argument when the system starts it at login. */
const LOGIN_FLAG = '--opened-at-login'

export const wasOpenedAtLogin = (argv = process.argv) => argv.includes(LOGIN_FLAG)

/**
 * Returns the program and the arguments that start this copy of Orvella again. Leaves out what is only meant for this
 * start: the address of a sign-in, and `--fresh`, which deletes the simulated home.
 */
export const commandOfThisCopy = (): string[] =>
  [stableNodePath, ...process.argv.slice(1)].filter(
    (part) => ![LOGIN_FLAG, '--fresh'].includes(part) && !part.includes('://'),
  )

/**
 * Returns the login item of this copy of Orvella: the file with which the system starts it at login. Tests and runs
 * with simulated TVs pass another home folder, so that they don't change the user's real settings.
 */
export function loginItemOfThisCopy(platform: PlatformName, otherHome?: string): LoginItem {
  const { XDG_CONFIG_HOME: configFolder = '' } = process.env
  const usesConfigFolder = !otherHome && isAbsolute(configFolder)
  return new LoginItem(
    platform,
    otherHome ?? homedir(),
    commandOfThisCopy(),
    usesConfigFolder ? configFolder : undefined,
  )
}

/** The file that makes the system start Orvella at login. */
export class LoginItem {
  private readonly path: string

  constructor(
    private readonly platform: PlatformName,
    home: string,
    /** The program and the arguments that start this copy of Orvella. */
    private readonly command: string[],
    /** On Linux, the folder with the user's settings. */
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
    // If the user has switched the login item off in the system's settings, its file stays, so that they can switch it
    // on again there.
    if (!openAtLogin) return this.isOn ? rmSync(this.path, { force: true }) : undefined
    mkdirSync(dirname(this.path), { recursive: true })
    writeFileSync(this.path, this.content)
  }

  /** Updates the paths in the file, because Node.js or Orvella may have moved. */
  updatePaths(): void {
    try {
      if (this.isOn && this.read() !== this.content) this.set(true)
    } catch (error) {
      console.warn('[Desktop] The login item could not be updated:', error)
    }
  }

  private get content(): string {
    return createStartFileContent(this.platform, [...this.command, LOGIN_FLAG])
  }

  private read(): string | null {
    try {
      return readFileSync(this.path, 'utf8')
    } catch {
      return null
    }
  }
}

/** Linux desktops add one of these lines to the file when the user switches the login item off in their settings. */
const SWITCHED_OFF = /^(Hidden=true|X-GNOME-Autostart-enabled=false)\s*$/m

function createStartFileContent(platform: PlatformName, command: string[]): string {
  if (platform === 'win32') {
    const [node, ...args] = command.map((part) => `"${part.replaceAll('%', '%%')}"`)
    return windowsStartFile(node!, args)
  }
  if (platform === 'darwin') {
    const parts = command.map((part) => `<string>${escapeXml(part)}</string>`).join('')
    return (
      '<?xml version="1.0" encoding="UTF-8"?>\n<plist version="1.0"><dict><key>Label</key><string>orvella</string>' +
      `<key>ProgramArguments</key><array>${parts}</array><key>RunAtLoad</key><true/>` +
      // Without this type, macOS slows down the work of programs that it starts at login.
      '<key>ProcessType</key><string>Interactive</string></dict></plist>\n'
    )
  }
  return desktopEntryFor(command)
}

const escapeXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
