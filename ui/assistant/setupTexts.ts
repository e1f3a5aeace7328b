import type { AssistantLaunch } from '../../shared/bridge/assistant'

/** The name under which AI apps list Orvella. */
export const mcpServerName = 'orvella'

/** How an AI app starts the adapter. Some apps refuse empty lists, so those are left out. */
function serverEntry({ command, args, env }: AssistantLaunch) {
  return {
    command,
    ...(args.length > 0 && { args }),
    ...(Object.keys(env).length > 0 && { env }),
  }
}

export const setupJson = (launch: AssistantLaunch): string =>
  JSON.stringify({ mcpServers: { [mcpServerName]: serverEntry(launch) } }, null, 2)

/** One word for a shell, whatever is in it. */
export const shellQuote = (value: string): string => `"${value.replace(/["\\$`]/g, '\\$&')}"`

/** To be run once in a terminal. */
export function claudeCodeCommand({ command, args, env }: AssistantLaunch): string {
  return [
    'claude mcp add',
    '--scope user',
    mcpServerName,
    ...Object.entries(env).map(([name, value]) => `--env ${asWord(`${name}=${value}`)}`),
    '--',
    ...[command, ...args].map(shellQuote),
  ].join(' ')
}

const asWord = (text: string) => (/^[\w=./:@%+,-]*$/.test(text) ? text : shellQuote(text))

export function cursorLink(launch: AssistantLaunch): string {
  const config = base64(JSON.stringify(serverEntry(launch)))
  return `cursor://anysphere.cursor-deeplink/mcp/install?name=${mcpServerName}&config=${encodeURIComponent(config)}`
}

export const vsCodeLink = (launch: AssistantLaunch): string =>
  `vscode:mcp/install?${encodeURIComponent(JSON.stringify({ name: mcpServerName, ...serverEntry(launch) }))}`

/** Home folders have names in every script; `btoa` alone takes only Latin ones. */
const base64 = (text: string) =>
  btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(''))
