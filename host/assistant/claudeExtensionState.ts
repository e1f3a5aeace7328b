import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ClaudeDesktopState } from '../../shared/bridge/assistant'
import { isObject } from '../../shared/jsonObject'
import { systemFolderForApplicationData, type Computer } from '../dataFolder'
import { MIN_CONNECTOR_VERSION } from './connectorVersion'
import { hasCode } from '../../shared/errorCodes'

/** The id that Claude Desktop makes from the author and the name in the extension's manifest. */
const EXTENSION_ID = 'local.mcpb.orvella.orvella'

export interface ExtensionStateOnDisk {
  installed: boolean
  enabled: boolean
  connectorVersion: number | null
}

/**
 * Reads from Claude Desktop's folder whether Orvella's extension is installed and switched on, and its version. Null if
 * this isn't known: on Linux, and if the folder is missing or can't be read.
 */
export function readExtensionStateFromDisk(computer: Required<Computer>): ExtensionStateOnDisk | null {
  if (!['darwin', 'win32'].includes(computer.platform)) return null
  const folder = join(systemFolderForApplicationData(computer), 'Claude')
  try {
    readdirSync(folder)
  } catch {
    return null
  }
  try {
    const constants = join(folder, 'Claude Extensions', EXTENSION_ID, 'server', 'connectorVersion.js')
    const version = /CONNECTOR_VERSION\s*=\s*(\d+)/.exec(readFileSync(constants, 'utf8'))?.[1]
    return {
      installed: true,
      enabled: isSwitchedOn(join(folder, 'Claude Extensions Settings', `${EXTENSION_ID}.json`)),
      // The first version of the extension had no version number, so a missing number counts as 1.
      connectorVersion: Number(version ?? 1),
    }
  } catch (error) {
    const isMissing = hasCode(error, 'ENOENT')
    return isMissing ? { installed: false, enabled: false, connectorVersion: null } : null
  }
}

function isSwitchedOn(settings: string): boolean {
  try {
    const stored: unknown = JSON.parse(readFileSync(settings, 'utf8'))
    return !(isObject(stored) && stored.isEnabled === false)
  } catch {
    return true
  }
}

type Clients = readonly (string | null)[]

const isClaudeDesktopClient = (client: string | null) =>
  /^(claude-ai$|local-agent-mode)/.test(client?.toLowerCase() ?? '')

interface Seen {
  disk: ExtensionStateOnDisk | null
  liveClients: Clients
  outdatedClients: Clients
}

/**
 * The state of Orvella's extension in Claude Desktop. If the extension isn't found in Claude Desktop's folder, it
 * counts as installed while it is connected.
 */
export function claudeDesktopExtensionState({
  disk,
  liveClients,
  outdatedClients,
}: Seen): ClaudeDesktopState {
  if (outdatedClients.some(isClaudeDesktopClient)) return 'outdated'
  const isLive = liveClients.some(isClaudeDesktopClient)
  if (!disk) return isLive ? 'installed' : 'unknown'
  if (!disk.installed) return isLive ? 'installed' : 'not_installed'
  if ((disk.connectorVersion ?? 1) < MIN_CONNECTOR_VERSION) return 'outdated'
  return disk.enabled ? 'installed' : 'disabled'
}
