import type { Host } from './host'

export interface Step {
  name: string
  /** Answering "end" ends the start. */
  run(host: Host): unknown
  /** Without it nobody could use Orvella. */
  vital?: true
}

/** One after another. A step that fails costs its own work only, unless it is vital. */
export async function runSteps(steps: Step[], host: Host): Promise<'done' | 'end'> {
  for (const { name, run, vital } of steps) {
    try {
      if ((await run(host)) === 'end') return 'end'
    } catch (error) {
      console.error(`[Start] Could not ${name}:`, error)
      if (vital) throw error
    }
  }
  return 'done'
}

/** All at once and without waiting: the process is about to end. */
export function startSteps(steps: Step[], host: Host): void {
  for (const step of steps) void runSteps([step], host).catch(() => {})
}
