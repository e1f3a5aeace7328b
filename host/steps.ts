import type { Host } from './host'

export interface Step {
  name: string
  /** Does the work of the step. If it returns "end", no further step runs. */
  run(host: Host): unknown
  /** True if Orvella can't be used without this step. If such a step fails, the start ends with the step's error. */
  vital?: true
}

/** Runs the steps one after another. A failed step is only logged, unless it is vital. */
export async function runStepsInOrder(steps: Step[], host: Host): Promise<'done' | 'end'> {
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

/** Starts all steps without waiting for them, because the process is about to end. */
export function startStepsWithoutWaiting(steps: Step[], host: Host): void {
  for (const step of steps) void runStepsInOrder([step], host).catch(() => {})
}
