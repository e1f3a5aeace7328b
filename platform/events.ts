/** The listeners of each event. `on` returns a function that removes the listener. */
export class EventListeners<Events extends { [E in keyof Events]: unknown[] }> {
  private readonly listeners: { [E in keyof Events]?: { call: (...args: Events[E]) => void }[] } = {}

  on<E extends keyof Events>(event: E, call: (...args: Events[E]) => void): () => void {
    const entry = { call }
    this.listeners[event] = [...(this.listeners[event] ?? []), entry]
    return () => {
      this.listeners[event] = this.listeners[event]?.filter((other) => other !== entry)
    }
  }

  fire<E extends keyof Events>(event: E, ...args: Events[E]): void {
    for (const { call } of this.listeners[event] ?? []) call(...args)
  }

  /**
   * Fires an event that announces a step, such as closing a window. Returns true if a listener has called
   * `preventDefault`: the caller must then skip this step.
   */
  fireAndCheckIfPrevented<E extends keyof Events>(
    event: E,
    ..._none: Events[E] extends [{ preventDefault(): void }] ? [] : [never]
  ): boolean {
    let isPrevented = false
    const cancelable = [{ preventDefault: () => void (isPrevented = true) }] as unknown as Events[E]
    this.fire(event, ...cancelable)
    return isPrevented
  }
}
