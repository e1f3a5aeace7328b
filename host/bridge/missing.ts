import type { AnyHandlerName } from '../../shared/bridge'

/**
 * Members of the bridge that nobody answers yet. Whoever writes a handler takes its name out of here; a test
 * compares this list with the handlers. It ends empty.
 */
export const withoutHandler: AnyHandlerName[] = []

/** Members that answer but leave out a step. Whoever adds the step, with its test, takes the line out. */
export const withoutStep: { member: AnyHandlerName; step: string }[] = [
  { member: 'settings.replaceWalls', step: 'sends the walls to the account' },
]
