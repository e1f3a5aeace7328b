import { codedError } from '../../shared/errorCodes'

/** The text that the window shows beside a TV of a wall or scene if the TV isn't connected or doesn't answer. */
export const OFFLINE = 'Not connected'
export const offlineError = () => codedError('NOT_CONNECTED', OFFLINE)
