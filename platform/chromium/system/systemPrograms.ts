import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { PlatformName } from '../../desktop'
import { errorBoxCommand } from './errorBoxCommand'

type Run = (program: string, args: string[]) => Promise<void>

/** Opens addresses, files and folders, and shows errors, with the system's own programs. */
export class SystemPrograms {
  constructor(
    private readonly platform: PlatformName,
    readonly run: Run = runDetached,
  ) {}

  /** Opens an address, a file or a folder. Rejects if no application can do that. */
  open(addressOrPath: string): Promise<void> {
    if (this.platform === 'darwin') return this.run('open', [addressOrPath])
    if (this.platform === 'win32') return this.run('rundll32', ['url.dll,FileProtocolHandler', addressOrPath])
    return this.run('xdg-open', [addressOrPath])
  }

  async showError(title: string, text: string): Promise<void> {
    const box = errorBoxCommand(this.platform, title, text)
    if (box) await this.run(...box).catch(() => {})
  }

  async showInFolder(path: string): Promise<void> {
    if (this.platform === 'darwin') return this.run('open', ['-R', path])
    if (this.platform === 'win32') return this.run('explorer', [`/select,"${path}"`])
    // dbus-send would take a comma in the path for the end of the path.
    const file = `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`
    const call = ['--session', '--print-reply', '--dest=org.freedesktop.FileManager1', '--type=method_call']
    const target = ['/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1.ShowItems']
    // If the file manager can't show the file in its folder, only the folder is opened.
    await this.run('dbus-send', [...call, ...target, file, 'string:']).catch(() => this.open(dirname(path)))
  }
}

const LONG_ENOUGH_MS = 3000

/**
 * Starts a program. Resolves when the program ends without an error, or after three seconds, because some programs run
 * until the user closes their window.
 */
function runDetached(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: 'ignore',
      detached: true,
      // explorer needs quotes only around the path, and not around the whole argument "/select,…".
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
