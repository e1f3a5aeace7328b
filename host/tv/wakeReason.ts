/**
 * Who wants a TV to be on. Orvella can't send a wake-up packet without such a reason, and the log names it. Code that
 * has no reason passes null instead. It then uses the TVs that are on, and leaves the others off.
 */
export type WakeReason =
  /** What a person does with this TV, for example "a person opens its screen". */
  | `a person ${string}`
  /** An automation that runs at most once a day. */
  | `the automation ${string}`
  | 'Orvella was started, and "Auto-Reconnect" is on'
