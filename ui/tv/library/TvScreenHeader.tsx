/*
 * Shows how a TV's connection stands and offers the actions on the TV: connect, make primary, open
 * settings and remove. The icon and the connect button both read the flags that useTvConnection
 * returns, and both test isUsable first. No state is kept here: the primary TV and the removal
 * come from hooks, and the settings open through the caller's callback.
 */
import { Cable, Hourglass, Settings, Star, Trash2, Tv } from 'lucide-react'
import { Button } from '../../parts/Button'
import { classes } from '../../parts/classes'
import { IconButton } from '../../parts/IconButton'
import type { WindowTv } from '../../window/savedTvs'
import { usePrimaryTv } from '../usePrimaryTv'
import { useRemoveTv } from '../useRemoveTv'
import type { useTvConnection } from './useTvConnection'
import styles from './TvScreen.module.css'

type TvConnection = ReturnType<typeof useTvConnection>

/** Green is a TV that can be used, and nothing else. */
export function ConnectionIcon({ connection }: { connection: TvConnection }) {
  // The result is both the key into the spoken labels and the name of a CSS class, so a new
  // condition needs both. Waiting for approval counts as connecting, and a failed connection as
  // disconnected.
  const condition = connection.isUsable
    ? 'connected'
    : connection.isConnecting || connection.isAwaitingApproval
      ? 'connecting'
      : 'disconnected'
  const said = { connected: 'Connected', connecting: 'Connecting', disconnected: 'Not connected' }
  return <Tv role="img" aria-label={said[condition]} className={classes(styles.tv, styles[condition])} />
}

function ConnectionPill({ connection, canConnect }: { connection: TvConnection; canConnect: boolean }) {
  if (connection.isUsable) return null
  // Goes before the approval test because both flags can hold at once, for example while an
  // attempt from this page is still running.
  if (connection.isConnecting) {
    return (
      <Button small busy>
        Connecting
      </Button>
    )
  }
  if (connection.isAwaitingApproval) {
    return (
      <Button small disabled icon={<Hourglass />}>
        Awaiting
      </Button>
    )
  }
  // Without a saved TV, connectNow could only end in an error message, so the button is disabled
  // instead.
  return (
    <Button small icon={<Cable />} disabled={!canConnect} onClick={connection.connectNow}>
      Connect
    </Button>
  )
}

interface HeaderActionsProps {
  tvIp: string
  /**
   * Undefined disables connecting and the star, but not removal, which then gets an object with
   * the address alone.
   */
  tv: WindowTv | undefined
  name: string
  connection: TvConnection
  hasSettings: boolean
  onSettings(): void
}

/** What can be done with the TV itself. */
export function HeaderActions({ tvIp, tv, name, connection, hasSettings, onSettings }: HeaderActionsProps) {
  const { primaryIp, savePrimary } = usePrimaryTv()
  const remove = useRemoveTv()
  // The primary TV is matched by address. Pressing the star of the primary TV saves null, which
  // leaves no TV as primary.
  const isPrimary = primaryIp === tvIp
  return (
    <>
      <ConnectionPill connection={connection} canConnect={tv !== undefined} />
      <IconButton
        label={isPrimary ? 'Remove as Primary TV' : 'Make Primary TV'}
        aria-label={
          isPrimary ? `Remove ${name || 'this TV'} as primary TV` : `Make ${name || 'this TV'} the primary TV`
        }
        pressed={isPrimary}
        icon={<Star fill={isPrimary ? 'currentColor' : 'none'} />}
        disabled={!tv}
        onClick={() => savePrimary(isPrimary ? null : tvIp)}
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
        onClick={() => remove(tv ?? { ip: tvIp }, name)}
      />
    </>
  )
}
