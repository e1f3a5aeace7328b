import { Settings, Star, Trash2, Tv } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import { tvKeyOf } from '../../../shared/tvKeys'
import { IconButton } from '../../parts/IconButton'
import type { WindowTv } from '../../window/savedTvs'
import type { TvAvailability } from '../connection/tvAvailability'
import { ConnectButton } from '../connection/ConnectButton'
import { usePrimaryTvChoice } from '../usePrimaryTvChoice'
import { useRemoveTv } from '../useRemoveTv'
import type { TvConnection } from './useAutoConnectTv'
import styles from './TvScreen.module.css'

/** A TV icon in the colour of the connection. It is green only while the TV is connected. */
export function ConnectionIcon({ availability }: { availability: TvAvailability }) {
  const condition =
    availability === 'ready' ? 'connected' : availability === 'none' ? 'disconnected' : 'connecting'
  const said = { connected: 'Connected', connecting: 'Connecting', disconnected: 'Not connected' }
  return (
    <Tv role="img" aria-label={said[condition]} className={joinClassNames(styles.tv, styles[condition])} />
  )
}

interface TvHeaderActionsProps {
  tv: WindowTv
  isSaved: boolean
  name: string
  connection: TvConnection
  hasSettings: boolean
  onSettings(): void
}

/** The header's buttons for the TV itself: connect, primary TV, settings and remove. */
export function TvHeaderActions({
  tv,
  isSaved,
  name,
  connection: { availability, connect },
  hasSettings,
  onSettings,
}: TvHeaderActionsProps) {
  const { primaryKey, savePrimary } = usePrimaryTvChoice()
  const remove = useRemoveTv()
  const isPrimary = primaryKey === tvKeyOf(tv)
  return (
    <>
      {availability !== 'ready' && (
        <ConnectButton small availability={availability} disabled={!isSaved} onClick={connect} />
      )}
      <IconButton
        label={isPrimary ? 'Remove as Primary TV' : 'Make Primary TV'}
        aria-label={
          isPrimary ? `Remove ${name || 'this TV'} as primary TV` : `Make ${name || 'this TV'} the primary TV`
        }
        pressed={isPrimary}
        icon={<Star fill={isPrimary ? 'currentColor' : 'none'} />}
        disabled={!isSaved}
        onClick={() => savePrimary(isPrimary ? null : tvKeyOf(tv))}
      />
      <IconButton
        label={hasSettings ? 'TV settings' : 'Connect to your TV to change its settings'}
        aria-label={hasSettings ? `Open settings for ${name}` : `Settings for ${name} need a connected TV`}
        icon={<Settings />}
        disabled={!hasSettings}
        onClick={onSettings}
      />
      <IconButton
        label="Remove TV"
        aria-label={`Remove ${name}`}
        icon={<Trash2 />}
        onClick={() => remove(tv, name)}
      />
    </>
  )
}
