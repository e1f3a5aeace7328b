import { useState, type ReactNode } from 'react'
import { useNavigate, useParams } from 'react-router'
import {
  CalendarPlus,
  Cpu,
  Fingerprint,
  Image,
  Info,
  Network,
  Pencil,
  Star,
  Trash2,
  Tv,
  TvMinimal,
  Unplug,
} from 'lucide-react'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { Card } from '../../parts/Card'
import { joinClassNames } from '../../parts/joinClassNames'
import { EmptyState } from '../../parts/EmptyState'
import { HeaderActionMenu } from '../../parts/HeaderActionMenu'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import { Row } from '../../parts/Row'
import { Screen } from '../../parts/Screen'
import { Spinner } from '../../parts/Spinner'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { findTvByKey, type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { availabilityOf } from '../connection/tvAvailability'
import { useLastOpenedTvStatus } from '../connection/useLastOpenedTvStatus'
import { ConnectButton } from '../connection/ConnectButton'
import { PictureBadge } from '../PictureBadge'
import { ArtSettingsPanel } from '../settings/ArtSettingsPanel'
import { usePrimaryTvChoice } from '../usePrimaryTvChoice'
import { useConnectTv } from '../connection/useConnectTv'
import { useRemoveTv } from '../useRemoveTv'
import { useTvMemoizedByKeyAndIp } from '../useTvMemoizedByKeyAndIp'
import { RenameTvDialog } from '../renaming/RenameTvDialog'
import { titleAndSubtitleOf, useLoadCurrentPieceWhenReady } from './useLoadCurrentPieceWhenReady'
import styles from './TvDetailScreen.module.css'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

/** The details of one saved TV: the art that it shows, its settings and its technical data. */
export function TvDetailScreen() {
  const { tvKey } = useParams()
  const tv = useStoreState((state) => findTvByKey(state.tvManagement.selectedTVs, tvKey))
  const navigate = useNavigate()
  if (tv) return <TvDetails key={tvKeyOf(tv)} saved={tv} />
  return (
    <div className={styles.missing}>
      <EmptyState
        icon={<Tv />}
        title="TV Not Found"
        action={
          <Button variant="primary" onClick={() => void navigate('/')}>
            Go Home
          </Button>
        }
      >
        This TV is no longer in your list.
      </EmptyState>
    </div>
  )
}

function TvDetails({ saved }: { saved: WindowTv }) {
  const tv = useTvMemoizedByKeyAndIp(saved)
  const name = tvNameOf(saved)
  const lastOpened = useLastOpenedTvStatus()
  const { availability, connect } = useConnectTv(
    tv,
    availabilityOf(lastOpened.tvKey === tvKeyOf(tv) ? lastOpened.state : undefined),
    '[TvDetailScreen]',
  )
  const [renamed, setRenamed] = useState<string | null>(null)
  const { primaryKey, savePrimary } = usePrimaryTvChoice()
  const remove = useRemoveTv()
  const isPrimary = primaryKey === tvKeyOf(tv)
  const isReady = availability === 'ready'
  const condition = isReady ? styles.connected : availability !== 'none' && styles.connecting
  const tvIcon = <Tv aria-hidden className={joinClassNames(styles.tv, condition)} />
  return (
    <Screen
      leading={tvIcon}
      title={name}
      actions={
        <>
          <IconButton
            label={isPrimary ? 'Remove as Primary TV' : 'Make Primary TV'}
            pressed={isPrimary}
            icon={<Star fill={isPrimary ? 'currentColor' : 'none'} />}
            onClick={() => savePrimary(isPrimary ? null : tvKeyOf(tv))}
          />
          {isReady ? (
            <Button icon={<Unplug />} onClick={disconnectIfConfirmed}>
              Disconnect
            </Button>
          ) : (
            <ConnectButton variant="primary" availability={availability} onClick={() => connect()} />
          )}
          <HeaderActionMenu
            triggerTooltip="TV actions"
            items={[
              {
                key: 'edit-name',
                label: 'Edit Name',
                icon: <Pencil />,
                onClick: () => setRenamed(name),
              },
              {
                key: 'remove-tv',
                label: 'Remove TV',
                icon: <Trash2 />,
                danger: true,
                onClick: () => remove(tv, name),
              },
            ]}
          />
        </>
      }
    >
      <div className={styles.columns}>
        <NowShowing {...{ tv, isReady }} portrait={saved.orientation === 'portrait'} />
        <div className={styles.column}>
          <ArtSettingsPanel {...{ tv, availability }} idleNote={null} logTag="[TvDetailScreen]" />
          <About tv={saved} name={name} tvIcon={tvIcon} />
        </div>
      </div>
      <RenameTvDialog tv={saved} name={renamed} onClose={() => setRenamed(null)} />
    </Screen>
  )
}

async function disconnectIfConfirmed() {
  try {
    const isSure = await hostBridge.dialog.confirm({
      title: 'Disconnect TV',
      message: 'Disconnect from this TV?',
      detail: 'Are you sure you want to disconnect?',
      buttons: ['Cancel', 'Disconnect'],
      defaultId: 1,
      cancelId: 0,
    })
    if (isSure) await hostBridge.tvConnection.disconnect()
  } catch (error) {
    console.error('[TvDetailScreen] Disconnect failed:', error)
  }
}

interface NowShowingProps {
  tv: WindowTv
  isReady: boolean
  portrait: boolean
}

function NowShowing({ tv, isReady, portrait }: NowShowingProps) {
  const { piece, preview, isLoading } = useLoadCurrentPieceWhenReady(tv, isReady)
  const { title, subtitle } = titleAndSubtitleOf(piece)
  if (!isReady) {
    return (
      <div className={styles.column}>
        <div className={styles.stage}>
          <p>Click Connect to load the current artwork.</p>
        </div>
        <Card title="Now Showing">
          <div aria-hidden className={styles.lines}>
            <span />
            <span />
          </div>
        </Card>
      </div>
    )
  }
  return (
    <div className={styles.column}>
      <div className={styles.stage}>
        {preview ? (
          <>
            <Picture src={preview} alt="Current art" fit={portrait ? 'contain' : 'cover'} eager />
            <PictureBadge>Current</PictureBadge>
            {isLoading && <Spinner label="Loading" size={24} />}
          </>
        ) : isLoading ? (
          <Spinner label="Loading" size={24} />
        ) : (
          <p>
            <Image aria-hidden />
            {piece ? 'Preview unavailable' : 'No art displayed'}
          </p>
        )}
      </div>
      <Card title="Now Showing">
        <h3 className={styles.piece}>{title}</h3>
        <p className={styles.quiet}>{subtitle}</p>
        <Row title="Status">Connected</Row>
        {piece?.content_id && (
          <Row title="Content ID">
            <span className={styles.id}>{piece.content_id}</span>
          </Row>
        )}
      </Card>
    </div>
  )
}

/** A TV's record, with fields that Orvella no longer saves. Only old records have them. */
type Described = WindowTv & { discovered?: string | number; deviceInfo?: { version?: string } | null }

function About({ tv, name, tvIcon }: { tv: Described; name: string; tvIcon: ReactNode }) {
  const { deviceInfo } = tv
  const firmware = deviceInfo?.firmwareVersion
  const rows: [label: string, icon: ReactNode, value: string | null | undefined][] = [
    ['Name', tvIcon, name],
    ['Model', <TvMinimal />, String(tv.modelName || 'Unknown')],
    ['IP Address', <Network />, tv.ip || 'Unknown'],
    ['Device ID', <Fingerprint />, deviceInfo?.id],
    ['API Version', <Info />, tv.apiVersion || deviceInfo?.version],
    ['Firmware', <Cpu />, firmware === 'Unknown' ? null : firmware],
    ['Type', <Tv />, deviceInfo?.type],
    ['Added', <CalendarPlus />, tv.discovered ? new Date(tv.discovered).toLocaleDateString() : null],
  ]
  return (
    <Card title="About This TV">
      {rows.map(
        ([label, icon, value]) =>
          value && (
            <Row key={label} icon={icon} title={label}>
              <span className={styles.id} {...nameTooltipAttributes(value)}>
                {value}
              </span>
            </Row>
          ),
      )}
    </Card>
  )
}
