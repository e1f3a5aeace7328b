/** True for addresses that begin with "http://" or "https://". */
export const isWebAddress = (value: unknown): value is string =>
  typeof value === 'string' && /^https?:\/\//i.test(value.trim())
