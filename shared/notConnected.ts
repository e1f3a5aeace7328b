import { isObject } from './jsonObject'

/** The host's error if it can't start a request because the TV isn't connected. Nothing has reached the TV then. */
export const NOT_CONNECTED = 'Not connected to TV'

export const NOT_CONNECTED_CODE = 'NOT_CONNECTED'
export const TV_UNREACHABLE_CODE = 'TV_UNREACHABLE'

/** Whether a request failed before anything reached the TV, because the TV is off or hasn't allowed Orvella. */
export const isOutOfReach = (error: unknown): boolean =>
  isObject(error) && (error.code === NOT_CONNECTED_CODE || error.code === TV_UNREACHABLE_CODE)
