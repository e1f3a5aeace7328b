import { posix } from 'node:path'
import { homedir } from 'node:os'
import { usualDataFolder, type Computer } from '../dataFolder'

export const DISCOVERY_FILE = 'assistant.json'

/** The App Store build's identifier, by which macOS names its sandbox. */
const BUNDLE_ID = 'com.orvella.desktop'

/** Written by the application while it listens, read by whoever wants to reach it. */
export interface AssistantDiscovery {
  protocol: number
  socketPath: string
  pid: number
  appVersion: string
}

/**
 * Where an Orvella of this user may have its data, in the order in which to look. A run with a folder of its own is
 * reached by naming it: nobody must come from there to the real TVs, or from here to simulated ones.
 */
export function candidateDataDirs({
  env = process.env,
  platform = process.platform,
  home = homedir(),
}: Computer = {}): string[] {
  if (env.ORVELLA_DATA) return [env.ORVELLA_DATA]
  const computer = { env, platform, home }
  const installed = usualDataFolder({ ...computer, developmentMode: false })
  const development = usualDataFolder({ ...computer, developmentMode: true })
  const sandboxed = posix.join(
    home,
    'Library/Containers',
    BUNDLE_ID,
    'Data/Library/Application Support/Orvella',
  )
  const folders = platform === 'darwin' ? [installed, sandboxed] : [installed]
  return env.ORVELLA_DEV === '1' ? [development, ...folders] : [...folders, development]
}
