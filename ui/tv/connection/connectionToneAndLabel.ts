import type { TvConnectionState } from '../../../shared/bridge/tv'

interface ConnectionLook {
  tone: 'on' | 'pending' | 'off'
  label?: string
}

const offline: ConnectionLook = { tone: 'off', label: 'Offline' }
const looks: Partial<Record<TvConnectionState, ConnectionLook>> = {
  authorized: { tone: 'on' },
  'pre-check': { tone: 'pending', label: 'Connecting…' },
  connecting: { tone: 'pending', label: 'Connecting…' },
  awaiting_authorization: { tone: 'pending', label: 'Allow on TV' },
}

/**
 * The colour for the state of a TV's connection, and a text such as "Offline". There is no text while the connection is
 * ready, and none for a TV that isn't saved any more.
 */
export const connectionToneAndLabel = (
  isSaved: boolean,
  state: TvConnectionState | undefined,
): ConnectionLook => (isSaved ? ((state && looks[state]) ?? offline) : { tone: 'off' })
