import { useRef, useState, type CSSProperties, type RefObject } from 'react'
import { X } from 'lucide-react'
import type { Orientation } from '../../../shared/bridge/pictures'
import { CollectionFormModal } from '../../collections/form/CollectionFormModal'
import { isStoreBuildGuest } from '../../collections/pickableCollections'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { joinClassNames } from '../../parts/joinClassNames'
import { countColumns, gridMarks } from '../../parts/grid/gridMarks'
import { GridZoom } from '../../parts/grid/GridZoom'
import { IconButton } from '../../parts/IconButton'
import { useStoreState } from '../../appStore'
import type { ImageAdjustment } from '../framing/adjustment'
import { CropAdjustModal } from '../framing/editor/CropAdjustModal'
import { FullDialog } from '../../parts/FullDialog'
import { useFramingOrientation } from '../../tv/useFramingOrientation'
import type { WindowTv } from '../../window/savedTvs'
import { GuestNote } from './CollectionSelect'
import { FitSelector } from './FitSelector'
import { ImportSummary } from './ImportSummary'
import { ImportFooter } from './ImportFooter'
import { importSettings, mostImportColumns } from './importSettings'
import { StagingTile } from './StagingTile'
import type { StagedFile } from './stagedFiles'
import { useImportedPhotos, type StagedPhoto } from './useImportedPhotos'
import { useSaveAndSendChoice, type SaveAndSendProps } from './useSaveAndSendChoice'
import { useChosenOrSuggestedTv } from './useChosenOrSuggestedTv'
import styles from './ImageStaging.module.css'

export interface ImageStagingProps extends SaveAndSendProps {
  files: readonly StagedFile[]
  onRemoveFile(index: number): void
  /** Starts a collage of the photos for the chosen TV. */
  onSelectCollage(files: StagedFile[], tv: WindowTv | null): void
}

/**
 * The import screen. It shows every photo as it will look on the TV. The user chooses one way of framing for all
 * photos, and can adjust single photos. If `isOpen` is false, it shows nothing, but keeps the user's adjustments.
 */
export function ImageStaging(props: ImageStagingProps) {
  const { isOpen, files, onClose, onRemoveFile, onSelectCollage } = props
  const isGuest = useStoreState(isStoreBuildGuest)
  const target = useChosenOrSuggestedTv()
  const orientationMode = useFramingOrientation(target.tv)
  const { photos, fit, chooseFit, includeAnyway, toggleTooSmall, edit, resetEdits } = useImportedPhotos(
    files,
    orientationMode,
  )
  const usable = photos.flatMap(({ file, review, preview, adjustment, isSkipped }) => {
    const { width, height } = review ?? {}
    return adjustment && !isSkipped ? [{ ...file, width, height, preview, adjustment }] : []
  })
  const [openPath, setOpenPath] = useState<string | null>(null)
  const opened = photos.find(({ file }) => file.path === openPath)
  // False while the sizes of newly added photos are being read. `usable` doesn't contain these photos yet, so sending
  // has to wait.
  const areMeasured = photos.every(({ review }) => review)
  const [isDiscarding, setDiscarding] = useState(false)
  const isChanging = opened !== undefined || isDiscarding || !areMeasured
  const staging = useSaveAndSendChoice(props, target, usable, isChanging)
  const grid = useRef<HTMLDivElement>(null)
  const { columns, setColumns, zoomBy } = useColumns(grid)
  const close = () => (photos.some(({ isEdited }) => isEdited) ? setDiscarding(true) : onClose())

  if (!isOpen) return null
  if (staging.form.isOpen) return <CollectionFormModal {...staging.form} />
  return (
    <>
      <FullDialog
        label="Import photos"
        onEscape={close}
        className={styles.screen}
        header={
          <>
            <ImportSummary
              photos={photos}
              tv={target.tv}
              onInclude={includeAnyway}
              onResetEdits={resetEdits}
            />
            <FitSelector photos={photos} fit={fit} onChoose={chooseFit} />
            <GridZoom
              columns={columns}
              minColumns={1}
              maxColumns={mostImportColumns}
              canZoomIn={columns !== 1}
              canZoomOut={columns !== mostImportColumns}
              onZoomIn={() => zoomBy(-1)}
              onZoomOut={() => zoomBy(1)}
              onSetColumns={setColumns}
            />
            <IconButton label="Close" icon={<X />} onClick={close} />
          </>
        }
      >
        <div className={styles.scroller}>
          <div
            ref={grid}
            className={joinClassNames(styles.grid, columns !== null && styles.chosen)}
            style={gridStyle(photos.length, orientationMode, columns)}
            {...gridMarks.grid}
          >
            {photos.map((photo, index) => (
              <StagingTile
                key={photo.file.path}
                file={photo.file}
                index={index}
                review={photo.review}
                skipped={photo.isSkipped}
                adjustment={photo.adjustment}
                preview={photo.preview}
                edited={photo.isEdited}
                includedAnyway={photo.isIncludedAnyway}
                orientationMode={orientationMode}
                onOpen={setOpenPath}
                onToggleTooSmall={toggleTooSmall}
                onRemove={onRemoveFile}
              />
            ))}
          </div>
        </div>
        {isGuest && staging.areCollectionsReady && (
          <div className={styles.note}>
            <GuestNote onSignIn={staging.signIn} />
          </div>
        )}
        <ImportFooter
          staging={{
            ...staging,
            choose(wish) {
              // The TV may report another orientation when it connects, and some photos may be too small for that
              // orientation. They are sent anyway, because the user has seen them as included.
              includeAnyway(usable.map(({ path }) => path))
              staging.choose(wish)
            },
          }}
          count={areMeasured ? usable.length : 0}
          onCollage={() => onSelectCollage(usable, target.tv)}
        />
      </FullDialog>
      {opened && (
        <PhotoAdjusting
          key={openPath}
          photo={opened}
          orientationMode={orientationMode}
          onApply={(adjustment, matForAll) => {
            edit(opened.file.path, adjustment, matForAll)
            setOpenPath(null)
          }}
          onClose={() => setOpenPath(null)}
        />
      )}
      <ConfirmModal
        isOpen={isDiscarding}
        title="Discard your adjustments?"
        message="The crops and mats that you have chosen for these photos will be lost."
        confirmLabel="Discard"
        confirmVariant="danger"
        onConfirm={onClose}
        onCancel={() => setDiscarding(false)}
      />
    </>
  )
}

interface PhotoAdjustingProps {
  photo: StagedPhoto
  orientationMode: Orientation
  onApply(adjustment: ImageAdjustment, matForAll: boolean): void
  onClose(): void
}

function PhotoAdjusting({ photo, orientationMode, onApply, onClose }: PhotoAdjustingProps) {
  const { file, review, preview } = photo
  // Only uses the value of `photo.adjustment` with which the dialog opens. The host may find a better crop later, but
  // that crop must not replace the user's changes.
  const [start] = useState(photo.adjustment)
  return (
    <CropAdjustModal
      isOpen
      image={{
        id: `import:${file.path}`,
        original: null,
        localPath: file.path,
        title: file.name,
        width: review?.width,
        height: review?.height,
        urls: { regular: file.thumbnail, thumb: preview ?? file.thumbnail },
      }}
      initialAdjustment={start}
      forcedOrientation={orientationMode}
      onApply={(adjustment, { matForAll }) => onApply(adjustment, matForAll)}
      onClose={onClose}
    />
  )
}

/**
 * The number of columns in the grid of photos, and functions that change it. `columns` is null until the user has
 * chosen a number.
 */
function useColumns(grid: RefObject<HTMLElement | null>) {
  const [columns, setColumns] = useState(importSettings.columns)
  const choose = (count: number) => {
    const next = Math.min(mostImportColumns, Math.max(1, Math.round(count)))
    setColumns(next)
    importSettings.saveColumns(next)
  }
  const shown = () => columns ?? ((grid.current && countColumns(grid.current)) || 4)
  return { columns, setColumns: choose, zoomBy: (step: number) => choose(shown() + step) }
}

/**
 * The largest height of a tile, and its smallest width in pixels, for each number of photos. The keys are upper limits:
 * 4 stands for 3 or 4 photos. The fewer photos there are, the larger the tiles.
 */
const tileSizes = {
  landscape: {
    1: ['58vh', 480],
    2: ['42vh', 480],
    4: ['30vh', 320],
    6: ['220px', 320],
    more: ['220px', 240],
  },
  portrait: { 1: ['66vh', 300], 2: ['62vh', 300], 4: ['50vh', 200], 6: ['40vh', 180], more: ['280px', 170] },
} as const

function gridStyle(count: number, orientationMode: Orientation, columns: number | null): CSSProperties {
  const crowd = ([1, 2, 4, 6] as const).find((most) => count <= most) ?? 'more'
  const [height, leastWidth] = tileSizes[orientationMode][crowd]
  return {
    '--screen-aspect': orientationMode === 'portrait' ? 9 / 16 : 16 / 9,
    '--tile-height': columns === null ? height : '80vh',
    '--least-width': `${leastWidth}px`,
    // Limits the smallest width, so that three tiles fit side by side even in the smallest window.
    '--least-share': `${100 / Math.min(count, 3)}%`,
    '--columns': columns,
  } as CSSProperties
}
