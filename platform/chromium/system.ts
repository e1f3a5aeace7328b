import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { PlatformName } from '../desktop'
import { errorBox } from './errorBox'

type Run = (program: string, args: string[]) => Promise<void>

/** What the system's own programs do for us: open addresses, files and folders. */
export class SystemPrograms {
  constructor(
    private readonly platform: PlatformName,
    readonly run: Run = runDetached,
  ) {}

  /** Rejects when no application takes it. */
  open(addressOrPath: string): Promise<void> {
    if (this.platform === 'darwin') return this.run('open', [addressOrPath])
    if (this.platform === 'win32') return this.run('rundll32', ['url.dll,FileProtocolHandler', addressOrPath])
    return this.run('xdg-open', [addressOrPath])
  }

  async showError(title: string, text: string): Promise<void> {
    const box = errorBox(this.platform, title, text)
    if (box) await this.run(...box).catch(() => {})
  }

  async showInFolder(path: string): Promise<void> {
    if (this.platform === 'darwin') return this.run('open', ['-R', path])
    if (this.platform === 'win32') return this.run('explorer', [`/select,"${path}"`])
    // A comma would end the list's first entry.
    const file = `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`
    const call = ['--session', '--print-reply', '--dest=org.freedesktop.FileManager1', '--type=method_call']
    const target = ['/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1.ShowItems']
    // Not every desktop has a file manager that can mark a file.
    await this.run('dbus-send', [...call, ...target, file, 'string:']).catch(() => this.open(dirname(path)))
  }
}

const LONG_ENOUGH_MS = 3000

/** Some openers live as long as what they opened: one that hasn't failed soon has done its work. */
function runDetached(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: 'ignore',
      detached: true,
      // It wants quotes around a path with a space, but not around all of "/select,…".
      windowsVerbatimArguments: program === 'explorer',
    })
    const timer = setTimeout(resolve, LONG_ENOUGH_MS)
    child.unref()
    child.on('error', () => reject(new Error('No application could open this.')))
    child.on('exit', (code) => {
      clearTimeout(timer)
      if (code === 0 || program === 'explorer') resolve()
      else reject(new Error('No application could open this.'))
    })
  })
}
