import { isObject } from './jsonObject'

/** The host's refusal of what it can't begin: nothing of it has reached a TV. */
export const NOT_CONNECTED = 'Not connected to TV'

export const NOT_CONNECTED_CODE = 'NOT_CONNECTED'
export const TV_UNREACHABLE_CODE = 'TV_UNREACHABLE'

/** Whether a request failed before anything of it reached its TV: the TV is off, or hasn't let Orvella in. */
export const isOutOfReach = (error: unknown): boolean =>
  isObject(error) && (error.code === NOT_CONNECTED_CODE || error.code === TV_UNREACHABLE_CODE)
