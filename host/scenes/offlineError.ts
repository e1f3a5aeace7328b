import { codedError } from '../../shared/errorCodes'

/** The error text for a TV that isn't connected or doesn't answer. */
export const OFFLINE = 'Not connected'
export const offlineError = () => codedError('NOT_CONNECTED', OFFLINE)
