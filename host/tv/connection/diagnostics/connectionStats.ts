/** Counts how often and how long one TV has been connected, for error reports. */
export class ConnectionStats {
  lastError: string | null = null
  private readonly startedAt: number
  private connects = 0
  private drops = 0
  private connectedSince: number | null = null
  /** How long all earlier connections lasted together, without the current one. */
  private earlierMs = 0
  private lastDropAt: number | null = null

  constructor(private readonly now: () => number) {
    this.startedAt = now()
  }

  recordStateChange(isConnected: boolean): void {
    const now = this.now()
    if (isConnected) {
      this.connects += 1
      this.connectedSince = now
    } else if (this.connectedSince !== null) {
      this.drops += 1
      this.lastDropAt = now
      this.earlierMs += now - this.connectedSince
      this.connectedSince = null
    }
  }

  summary() {
    const now = this.now()
    const connectedForMs = this.connectedSince === null ? 0 : now - this.connectedSince
    return {
      connects: this.connects,
      drops: this.drops,
      connectedForMs,
      totalConnectedMs: this.earlierMs + connectedForMs,
      trackedForMs: now - this.startedAt,
      lastDropAt: this.lastDropAt === null ? null : new Date(this.lastDropAt).toISOString(),
      lastError: this.lastError,
    }
  }
}
