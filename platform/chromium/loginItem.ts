import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { PlatformName } from '../desktop'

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

  get exists(): boolean {
    return existsSync(this.path)
  }

  set(openAtLogin: boolean): void {
    if (!openAtLogin) return rmSync(this.path, { force: true })
    mkdirSync(dirname(this.path), { recursive: true })
    writeFileSync(this.path, startFile(this.platform, [...this.command, LOGIN_FLAG]))
  }
}

function startFile(platform: PlatformName, command: string[]): string {
  if (platform === 'win32') return `@start "" /min ${command.map((part) => `"${part}"`).join(' ')}\r\n`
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
