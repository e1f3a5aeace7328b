import type { AssistantLaunch } from '../../shared/bridge/assistant'

/** The name under which AI apps list Orvella. */
const mcpServerName = 'orvella'

/**
 * The configuration with which an AI app starts the adapter, the program that connects the app to Orvella. Empty `args`
 * and `env` are left out, because some apps reject them.
 */
function serverEntry({ command, args, env }: AssistantLaunch) {
  return {
    command,
    ...(args.length > 0 && { args }),
    ...(Object.keys(env).length > 0 && { env }),
  }
}

export const setupJson = (launch: AssistantLaunch): string =>
  JSON.stringify({ mcpServers: { [mcpServerName]: serverEntry(launch) } }, null, 2)

/** Quotes a text for a shell, so that it counts as one word. */
const shellQuote = (value: string): string => `"${value.replace(/["\\$`]/g, '\\$&')}"`

/** The command that adds Orvella to Claude Code. The user runs it once in a terminal. */
export function claudeCodeCommand({ command, args, env }: AssistantLaunch): string {
  return [
    'claude mcp add',
    '--scope user',
    mcpServerName,
    ...Object.entries(env).map(([name, value]) => `--env ${quoteIfNecessary(`${name}=${value}`)}`),
    '--',
    ...[command, ...args].map(shellQuote),
  ].join(' ')
}

const quoteIfNecessary = (text: string) => (/^[\w=./:@%+,-]*$/.test(text) ? text : shellQuote(text))

export function cursorInstallLink(launch: AssistantLaunch): string {
  const config = encodeBase64(JSON.stringify(serverEntry(launch)))
  return `cursor://anysphere.cursor-deeplink/mcp/install?name=${mcpServerName}&config=${encodeURIComponent(config)}`
}

export const vsCodeInstallLink = (launch: AssistantLaunch): string =>
  `vscode:mcp/install?${encodeURIComponent(JSON.stringify({ name: mcpServerName, ...serverEntry(launch) }))}`

/**
 * Encodes any text as Base64. `btoa` alone fails for characters beyond Latin-1, which names of home folders may have.
 */
const encodeBase64 = (text: string) =>
  btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(''))
