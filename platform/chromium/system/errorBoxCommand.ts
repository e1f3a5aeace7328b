import type { PlatformName } from '../../desktop'
import { isOnPath } from './programsOnPath'

/**
 * Returns the command that shows an error message without a window of Orvella. Null if no installed program can do it.
 */
export function errorBoxCommand(
  platform: PlatformName,
  title: string,
  text: string,
  isThere: (program: string) => boolean = isOnPath,
): [program: string, args: string[]] | null {
  if (platform === 'darwin') {
    const lines = [
      'on run {theTitle, theText}',
      'display alert theTitle message theText as critical',
      'end run',
    ]
    return ['osascript', [...lines.flatMap((line) => ['-e', line]), title, text]]
  }
  if (platform === 'win32') {
    const box = `[Windows.Forms.MessageBox]::Show(${quoteForPowerShell(text)}, ${quoteForPowerShell(title)}, 'OK', 'Error')`
    const script = Buffer.from(`Add-Type -AssemblyName System.Windows.Forms; ${box}`, 'utf16le')
    // PowerShell needs a console, and a detached process has none. So `start` opens one for PowerShell.
    const options = ['-NoProfile', '-WindowStyle', 'Hidden', '-EncodedCommand', script.toString('base64')]
    return ['cmd', ['/d', '/c', 'start', '/min', 'powershell', ...options]]
  }
  const boxes: [string, string[]][] = [
    ['zenity', ['--error', '--no-markup', '--title', title, '--text', text]],
    ['kdialog', ['--title', title, '--error', text]],
    ['xmessage', ['-center', `${title}\n\n${text}`]],
  ]
  return boxes.find(([program]) => isThere(program)) ?? null
}

/**
 * Quotes a text for PowerShell. Doubles all single quotes in it, also typographic ones, because PowerShell treats each
 * of them as the end of a text.
 */
const quoteForPowerShell = (text: string) => `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`
