import { useLayoutEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { useLocation, useParams } from 'react-router'
import { Image, Tv } from 'lucide-react'
import { tvNameOf } from '../../../shared/tvName'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { GridZoom } from '../../parts/grid/GridZoom'
import { Screen } from '../../parts/Screen'
import { useTakeFocusOfReplacedElement } from '../../parts/hooks/useTakeFocusOfReplacedElement'
import { findTvByKey, type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { screenScrollerMark, useMainScrollReset } from '../../window/history/ScrollReset'
import { useIsNewNavigation } from '../../window/history/useIsNewNavigation'
import { getArtModeStatusLabel } from '../inspector/artModeStatusLabel'
import { TvArtInspector } from '../inspector/TvArtInspector'
import { useTvStatusFeed } from '../inspector/useTvStatusFeed'
import { TvSettingsModal } from '../settings/TvSettingsModal'
import { TvNameInline } from '../renaming/TvNameInline'
import { useOrientationPolling } from '../useOrientationPolling'
import { useTvMemoizedByKeyAndIp } from '../useTvMemoizedByKeyAndIp'
import { TvArtGridSkeleton } from './grid/TvArtGridSkeleton'
import { ConnectionIcon, TvHeaderActions } from './TvScreenHeader'
import { useTvScreenState, type OpenTvArt } from './useTvScreenState'
import { useAutoConnectTv } from './useAutoConnectTv'
import { useTvGridColumns } from './grid/useTvGridColumns'
import styles from './TvScreen.module.css'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { TvArtWithMenu } from './TvArtWithMenu'
import { NotConnected } from './NotConnected'

/**
 * Shows the art on the TV `shown`, which Home passes, or else on the TV whose key is in the route. Also connects this
 * TV, but never switches it on when it is shown on Home. Creates a new screen for each TV, so that no state of the
 * previous TV's screen is left.
 */
export function TvScreenRoute({ shown = null }: { shown?: TvKey | null }) {
  const params = useParams()
  const tvKey = shown ?? params.tvKey ?? ''
  const saved = useStoreState((state) => findTvByKey(state.tvManagement.selectedTVs, tvKey))
  const areTvsLoaded = useStoreState((state) => state.tvManagement.isLoaded)
  // The user can return to the screen of a removed TV with "Back", or may have removed the TV on another computer.
  if (areTvsLoaded && !saved) {
    return (
      <EmptyState icon={<Tv />} title="This TV was removed.">
        To see its art, add the TV again.
      </EmptyState>
    )
  }
  // The TV may have got another key since this route was opened, because its device id became known.
  const currentKey = tvKeyOf(saved) ?? tvKey
  return <TvScreen key={currentKey} tvKey={currentKey} saved={saved} isHome={shown !== null} />
}

/** The screen with the art on one TV. */
function TvScreen({ tvKey, saved, isHome }: { tvKey: TvKey; saved: WindowTv | undefined; isHome: boolean }) {
  const tv = useTvMemoizedByKeyAndIp(saved ?? { ip: '', deviceKey: tvKey })
  const isSaved = saved !== undefined
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  const location = useLocation() as { state: { renameTv?: number } | null }
  const [areSettingsOpen, setSettingsOpen] = useState(false)

  const name = tvNameOf(saved ?? tv)
  const orientation = (saved?.orientation || appOrientation) === 'portrait' ? 'portrait' : 'landscape'
  const portrait = orientation === 'portrait'
  useOrientationPolling([tvKey])
  const isNewVisit = useIsNewNavigation()
  // Home doesn't wake its TV, because Home often appears although nobody has chosen this TV, for example after another
  // TV was removed.
  const connection = useAutoConnectTv(tv, { isSaved, wakesTv: isNewVisit && !isHome })
  const art = useTvScreenState(tv, connection)
  useMainScrollReset(art.state.scope, art.state.filters)
  const status = useTvStatusFeed(tv, { isUsable: connection.isUsable, areSettingsOpen })
  const isArtModeOff = getArtModeStatusLabel(status.artmodeStatus) === 'Off'
  const isWorkspace = connection.isUsable || art.state.isLoading

  const content = useRef<HTMLDivElement>(null)
  /** How far the user had scrolled the art when the connection was lost, in pixels. */
  const scrolled = useRef(0)
  const { width, columns, zoom } = useTvGridColumns(content, orientation, isWorkspace)
  const hasGrid = !art.state.isLoading && art.visible.length > 0

  return (
    <Screen
      className={styles.screen}
      leading={<ConnectionIcon availability={connection.availability} />}
      title={<TvNameInline tv={saved} displayName={name} startEditing={location.state?.renameTv} />}
      actions={
        <>
          {isWorkspace && hasGrid && <GridZoom {...zoom} />}
          <TvHeaderActions
            {...{ tv, isSaved, name, connection }}
            hasSettings={isWorkspace}
            onSettings={() => setSettingsOpen(true)}
          />
        </>
      }
    >
      {isWorkspace ? (
        <div className={styles.workspace}>
          <ArtArea place={content} scrolled={scrolled} isLoading={art.state.isLoading}>
            {art.state.isLoading ? (
              <TvArtGridSkeleton columns={columns} portrait={portrait} />
            ) : hasGrid ? (
              width !== null && (
                <TvArtWithMenu {...{ art, content, width, columns, portrait }} isArtModeOff={isArtModeOff} />
              )
            ) : (
              <NothingToShow art={art} />
            )}
          </ArtArea>
          <TvArtInspector art={art} status={status} portrait={portrait} tvKey={tvKeyOf(tv)} />
        </div>
      ) : (
        <NotConnected connection={connection} />
      )}
      <TvSettingsModal
        isOpen={areSettingsOpen}
        onClose={() => setSettingsOpen(false)}
        tv={tv}
        tvName={name}
        availability={connection.availability}
      />
    </Screen>
  )
}

interface ArtAreaProps {
  place: RefObject<HTMLDivElement | null>
  scrolled: RefObject<number>
  isLoading: boolean
  children: ReactNode
}

/**
 * The area with the art. When it appears, it gets the focus if the focused element disappears at the same time, such as
 * the "Connect" button. If the connection is lost, the area disappears. Later, it is scrolled to the same position
 * again.
 */
function ArtArea({ place, scrolled, isLoading, children }: ArtAreaProps) {
  useTakeFocusOfReplacedElement(place)
  useLayoutEffect(() => {
    const area = place.current!
    return () => void (scrolled.current = area.scrollTop)
  }, [place, scrolled])
  useLayoutEffect(() => {
    if (!isLoading && scrolled.current > 0) place.current!.scrollTop = scrolled.current
  }, [place, scrolled, isLoading])
  return (
    <div ref={place} tabIndex={-1} className={styles.content} {...screenScrollerMark}>
      {children}
    </div>
  )
}

function NothingToShow({ art: { tvArt, scoped, state } }: { art: OpenTvArt }) {
  if (state.isUnreadable && state.artList.length === 0) {
    return (
      <div className={styles.nothing}>
        <EmptyState
          icon={<Image />}
          title="Couldn't read the TV's art"
          action={<Button onClick={() => tvArt.reloadAll()}>Try Again</Button>}
        >
          Make sure the TV is on and try again. If this doesn&apos;t help, unplug the TV for a minute.
        </EmptyState>
      </div>
    )
  }
  const hasOthers = scoped.length > 0
  const emptyLine =
    state.scope === 'store' ? 'Your TV art library is empty' : 'Upload photos to your TV to see them here'
  return (
    <div className={styles.nothing}>
      <EmptyState icon={<Image />} title={hasOthers ? 'No artworks match these filters' : 'No art found'}>
        {hasOthers ? 'Adjust the Art Inspector filters on the right to broaden the results.' : emptyLine}
      </EmptyState>
    </div>
  )
}
