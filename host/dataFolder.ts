import { homedir } from 'node:os'
import { join, posix, win32 } from 'node:path'

export interface Computer {
  platform?: NodeJS.Platform
  env?: NodeJS.ProcessEnv
  home?: string
}

/** The system's folder for the application data of the current user. */
export function systemFolderForApplicationData({
  platform = process.platform,
  env = process.env,
  home = homedir(),
}: Computer = {}): string {
  if (platform === 'win32') return env.APPDATA || win32.join(home, 'AppData', 'Roaming')
  if (platform === 'darwin') return posix.join(home, 'Library', 'Application Support')
  const { XDG_CONFIG_HOME: chosen = '' } = env
  // `XDG_CONFIG_HOME` is ignored if it is a relative path. Such a path would lead to a different folder each time that
  // Orvella is started from another place.
  return posix.isAbsolute(chosen) ? chosen : posix.join(home, '.config')
}

/** The default data folder. Other programs, such as the adapter for AI apps, look for a running Orvella there. */
export const defaultDataFolder = ({
  developmentMode,
  ...computer
}: Computer & { developmentMode: boolean }): string =>
  join(systemFolderForApplicationData(computer), developmentMode ? 'Orvella Dev' : 'Orvella')
