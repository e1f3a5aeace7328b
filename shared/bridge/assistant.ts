export interface AssistantLaunch {
  command: string
  args: string[]
  env: Record<string, string>
}

export type ClaudeDesktopState = 'not_installed' | 'installed' | 'disabled' | 'outdated' | 'unknown'

export interface AssistantStatus {
  enabled: boolean
  listening: boolean
  socketPath: string
  lastActivity: { tool: string; client: string | null; at: string } | null
  /**
   * The names of the AI apps that use Orvella now: one for each running adapter, which is the program that passes an
   * app's calls on to Orvella. Null for an app without a name.
   */
  connections: (string | null)[]
  /** Those of `connections` whose adapter is too old for this version of Orvella. */
  outdatedConnections: (string | null)[]
  /** The command with which an AI app starts the adapter. */
  launch: AssistantLaunch
  claudeDesktop: ClaudeDesktopState
}

export type AssistantActivity =
  | { phase: 'start' | 'done'; tool: string; client: string | null }
  | { phase: 'error'; tool?: string; client: string | null; message: string }
  | { phase: 'status'; enabled: boolean }
  | { phase: 'connections'; connections: (string | null)[]; outdated: (string | null)[] }

/**
 * A request that a tool for AI apps sends to the window, because it needs the window's data. The window answers it once
 * with `respond`.
 */
export interface AssistantRendererRequest {
  id: number
  op: string
  args: Record<string, unknown>
}

export type AssistantAnswer = { result: unknown } | { error: string }
