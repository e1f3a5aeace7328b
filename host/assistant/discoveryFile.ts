import { posix } from 'node:path'
import { homedir } from 'node:os'
import { defaultDataFolder, type Computer } from '../dataFolder'

export const DISCOVERY_FILE = 'assistant.json'

/** The identifier of the Mac App Store build, after which macOS names the folder of its sandbox. */
const BUNDLE_ID = 'com.orvella.desktop'

/** The content of the file from which adapters learn how to reach the running application. */
export interface AssistantDiscovery {
  protocol: number
  socketPath: string
  pid: number
  appVersion: string
}

/**
 * The possible data folders of a running Orvella, in the order in which to search them. If ORVELLA_DATA names a folder,
 * no other folder is searched, so that the adapter of a simulated home never reaches real TVs.
 */
export function candidateDataDirs({
  env = process.env,
  platform = process.platform,
  home = homedir(),
}: Computer = {}): string[] {
  if (env.ORVELLA_DATA) return [env.ORVELLA_DATA]
  const computer = { env, platform, home }
  const installed = defaultDataFolder({ ...computer, developmentMode: false })
  const development = defaultDataFolder({ ...computer, developmentMode: true })
  const sandboxed = posix.join(
    home,
    'Library/Containers',
    BUNDLE_ID,
    'Data/Library/Application Support/Orvella',
  )
  const folders = platform === 'darwin' ? [installed, sandboxed] : [installed]
  return env.ORVELLA_DEV === '1' ? [development, ...folders] : [...folders, development]
}
