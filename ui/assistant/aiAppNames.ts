import { hostBridge } from '../bridge'

export type AiApp =
  'Claude Code' | 'Claude' | 'Cursor' | 'VS Code' | 'Windsurf' | 'Zed' | 'ChatGPT' | 'Codex' | 'An AI agent'

/**
 * The first pattern that matches the name sent by an app decides. So Cursor must precede VS Code, because Cursor sends
 * "cursor-vscode".
 */
const apps: [pattern: RegExp, app: AiApp][] = [
  [/^claude-code$/, 'Claude Code'],
  [/^(claude|local-agent-mode)/, 'Claude'],
  [/cursor/, 'Cursor'],
  [/visual studio code|vscode/, 'VS Code'],
  [/windsurf|codeium/, 'Windsurf'],
  [/(?<![a-z])zed(?![a-z])/, 'Zed'],
  [/chatgpt|^openai/, 'ChatGPT'],
  [/codex/, 'Codex'],
]

/**
 * The name of an AI app for the start of a sentence. An unknown app is called "An AI agent", and Codex is called
 * "ChatGPT" in builds for an app store. `clientName` is the name that the app sends.
 */
export function aiAppNameAtSentenceStart(
  clientName: string | null | undefined,
  { storeBuild = hostBridge.isStoreBuild } = {},
): AiApp {
  const name = clientName?.toLowerCase() ?? ''
  const app = apps.find(([pattern]) => pattern.test(name))?.[1] ?? 'An AI agent'
  return app === 'Codex' && storeBuild ? 'ChatGPT' : app
}

export type AiAppLabel = Exclude<AiApp, 'An AI agent'> | 'AI Agent'

/** The name of an AI app in a list. An unknown app is called "AI Agent". */
export function aiAppNameInList(clientName: string | null | undefined): AiAppLabel {
  const app = aiAppNameAtSentenceStart(clientName)
  return app === 'An AI agent' ? 'AI Agent' : app
}
