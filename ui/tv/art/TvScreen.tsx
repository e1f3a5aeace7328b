import { useCallback, useEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { useLocation, useParams } from 'react-router'
import { Image, Plug, Tv } from 'lucide-react'
import { tvNameOf } from '../../../shared/tvName'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { GridZoom } from '../../parts/grid/GridZoom'
import { Screen } from '../../parts/Screen'
import { Spinner } from '../../parts/Spinner'
import { useTakeFocusOfReplacedElement } from '../../parts/hooks/useTakeFocusOfReplacedElement'
import { findTvByKey, type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { useIsNewNavigation } from '../../window/history/useIsNewNavigation'
import { TvArtInspector } from '../inspector/TvArtInspector'
import { useTvStatusFeed } from '../inspector/useTvStatusFeed'
import { TvSettingsModal } from '../settings/TvSettingsModal'
import { TvNameInline } from '../renaming/TvNameInline'
import { useOrientationPolling } from '../useOrientationPolling'
import { useStableTv } from '../useStableTv'
import { TvArtMenu, type TvArtMenuPlace } from './TvArtMenu'
import type { TvPiece } from './pieces/tvPieces'
import { TvArtGrid } from './grid/TvArtGrid'
import { TvArtGridSkeleton } from './grid/TvArtGridSkeleton'
import { ConnectionIcon, TvHeaderActions } from './TvScreenHeader'
import { useTvScreenState, type OpenTvArt } from './useTvScreenState'
import { useAutoConnectTv, type TvConnection } from './useAutoConnectTv'
import { useTvGridColumns } from './grid/useTvGridColumns'
import styles from './TvScreen.module.css'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'

/**
 * Shows the art on the TV `shown`, or else on the TV in the window's address. Creates a new screen for each TV, so that
 * no state of the previous TV's screen is left.
 */
export function TvScreenRoute({ shown = null }: { shown?: TvKey | null }) {
  const params = useParams()
  const tvKey = shown ?? params.tvKey ?? ''
  const saved = useStoreState((state) => findTvByKey(state.tvManagement.selectedTVs, tvKey))
  const areTvsLoaded = useStoreState((state) => state.tvManagement.isLoaded)
  // The user can come here with "Back", or may have removed the TV on another computer.
  if (areTvsLoaded && !saved) {
    return (
      <EmptyState icon={<Tv />} title="This TV was removed.">
        To see its art, add the TV again.
      </EmptyState>
    )
  }
  return <TvScreen key={tvKey} {...{ tvKey, saved }} isHome={shown !== null} />
}

/** The screen with the art on one TV. */
function TvScreen({ tvKey, saved, isHome }: { tvKey: TvKey; saved: WindowTv | undefined; isHome: boolean }) {
  const tv = useStableTv(saved ?? { ip: '', deviceKey: tvKey })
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
  const status = useTvStatusFeed(tv, { isUsable: connection.isUsable, areSettingsOpen })
  const isWorkspace = connection.isUsable || art.state.isLoading

  const content = useRef<HTMLDivElement>(null)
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
          <Content place={content}>
            {art.state.isLoading ? (
              <TvArtGridSkeleton columns={columns} portrait={portrait} />
            ) : hasGrid ? (
              width !== null && <TvArtWithMenu {...{ art, content, width, columns, portrait }} />
            ) : (
              <NothingToShow art={art} />
            )}
          </Content>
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

/**
 * The area with the art. When it appears, it gets the focus if the focused element disappears at the same time, such as
 * the "Connect" button.
 */
function Content({ place, children }: { place: RefObject<HTMLDivElement | null>; children: ReactNode }) {
  useTakeFocusOfReplacedElement(place)
  return (
    <div ref={place} tabIndex={-1} className={styles.content}>
      {children}
    </div>
  )
}

interface TvArtWithMenuProps {
  art: OpenTvArt
  content: RefObject<HTMLElement | null>
  width: number
  columns: number
  portrait: boolean
}

function TvArtWithMenu({ art, content, width, columns, portrait }: TvArtWithMenuProps) {
  const { tvArt, actions, running, settings, selection, visible, selected, currentId } = art
  const [menu, setMenu] = useState<TvArtMenuPlace | null>(null)
  const closeMenu = useCallback(() => setMenu(null), [])
  useClickElsewhere(selected.length > 0, selection.resetSelection)

  const openMenu = (item: TvPiece, anchor: { x: number; y: number } | HTMLElement) => {
    const isButton = anchor instanceof HTMLElement
    if (isButton && menu?.openedByButtonOf === item.content_id) {
      closeMenu()
      return
    }
    const isOneOfMany = selected.length > 1 && selection.isSelected(item)
    if (!isOneOfMany) selection.selectSingle(item)
    setMenu({
      items: isOneOfMany ? selected : [item],
      anchor: isButton ? { current: anchor } : anchor,
      openedByButtonOf: isButton ? item.content_id : null,
    })
  }

  return (
    <>
      <TvArtGrid
        scroller={content}
        items={visible}
        thumbnails={tvArt.thumbnails}
        settingsInScope={settings.inScope}
        settingsOfSelected={settings.selected}
        selection={selection}
        width={width}
        columns={columns}
        portrait={portrait}
        currentId={currentId}
        menuOf={menu?.openedByButtonOf ?? null}
        busyId={running.showing}
        onMenu={openMenu}
      />
      <TvArtMenu
        place={menu}
        scroller={content}
        currentId={currentId}
        isShowing={running.showing !== null}
        isDeleting={running.isDeleting}
        onShow={(item) => actions.show(item)}
        onDelete={(items) => actions.deleteIfConfirmed(items)}
        onClose={closeMenu}
      />
    </>
  )
}

/**
 * Calls `onClick`, which clears the selection, after clicks outside the art and the inspector. Clicks in menus and
 * dialogs don't count, so the selection stays if the user cancels a deletion.
 */
function useClickElsewhere(isActive: boolean, onClick: () => void) {
  useEffect(() => {
    if (!isActive) return
    const page = document.getElementById('root')
    const listen = (event: MouseEvent) => {
      const path = event.composedPath()
      const isKept = path.some((part) => part instanceof HTMLElement && 'keepsSelection' in part.dataset)
      if (!isKept && (!page || path.includes(page))) onClick()
    }
    window.addEventListener('click', listen)
    return () => window.removeEventListener('click', listen)
  }, [isActive, onClick])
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
          Make sure the TV is on and try again.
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

function NotConnected({ connection: { availability, connect } }: { connection: TvConnection }) {
  return (
    <div className={styles.connection}>
      {availability === 'none' ? (
        <EmptyState icon={<Plug />} title="Not Connected" action={<ConnectToTv onClick={connect} />}>
          Connect to your TV to view and manage your art library.
        </EmptyState>
      ) : (
        <Connecting isAsking={availability === 'awaiting'} />
      )}
    </div>
  )
}

function ConnectToTv({ onClick }: { onClick(): void }) {
  const button = useRef<HTMLButtonElement>(null)
  useTakeFocusOfReplacedElement(button)
  return (
    <Button ref={button} variant="primary" onClick={onClick}>
      Connect to TV
    </Button>
  )
}

function Connecting({ isAsking }: { isAsking: boolean }) {
  const place = useRef<HTMLDivElement>(null)
  useTakeFocusOfReplacedElement(place)
  return (
    <div ref={place} tabIndex={-1}>
      <EmptyState
        icon={<Spinner size={32} />}
        title={isAsking ? 'Waiting for approval on your TV...' : 'Connecting to TV...'}
      >
        {isAsking && 'Choose Allow on the TV. Its art then appears here.'}
      </EmptyState>
    </div>
  )
}
