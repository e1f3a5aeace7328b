import { useEffect, useMemo, useRef, useState } from 'react'
import { adaptLinkedMatToOrientation, getTargetDimensions } from '../../../shared/frameMatting'
import type { CropPct, MatSettings, Orientation } from '../../../shared/bridge/pictures'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { hasCode } from '../../../shared/errorCodes'
import { hostBridge } from '../../bridge'
import { useStateOutlivingPage } from '../../window/history/useStateOutlivingPage'
import { toUserMessage } from '../../window/toUserMessage'
import { adaptAdjustmentToOrientation, type ImageAdjustment } from '../framing/adjustment'
import { stagedAdjustment, type ImportFit } from './importFraming'
import { exactCoverCrop } from '../framing/cropShapes'
import { readInitialMat } from '../framing/mat/readInitialMat'
import { createThumbnailDataUrl } from './createThumbnailDataUrl'
import { importSettings } from './importSettings'
import { isSkipped, reviewPhotoSize, type ByPath, type Measured } from './photoSizeCheck'
import type { StagedFile } from './stagedFiles'

const previewEdgePx = 640
const photosAtOnce = 4

/**
 * What is known about each photo. A photo that the user chooses again gets a new `StagedFile`, so it is read again,
 * because it may have been edited in another program.
 */
type ByFile<T> = ReadonlyMap<StagedFile, T>

/**
 * Finds out for each photo of an import whether it can be used and how it will be framed. Also stores the user's
 * adjustments.
 */
export function useImportedPhotos(files: readonly StagedFile[], orientationMode: Orientation) {
  const sizes = useSizes(files)
  const { previews, coverCrops } = usePreviews(files, sizes, orientationMode)
  const [fit, setFit] = useState(importSettings.fit)
  const [matForAll, setMatForAll] = useStateOutlivingPage<MatSettings | null>('import mat', null)
  const savedMat = useSavedMat(orientationMode)
  const mat = matForAll ?? savedMat
  const matSettings = useMemo(
    () => mat && adaptLinkedMatToOrientation(mat, orientationMode),
    [mat, orientationMode],
  )
  const [edits, setEdits] = useStateOutlivingPage<ByPath<ImageAdjustment>>('import adjustments', {})
  const [included, setIncluded] = useStateOutlivingPage<ByPath<boolean>>('import inclusions', {})

  const photos = useMemo(
    () =>
      files.map((file) => {
        const preview = previews.get(file)
        const crop = coverCrops.get(file)
        // The size is null if the file is damaged, which only turns out when its preview is made.
        const size = preview === null ? null : sizes.get(file)
        const review = size === undefined ? undefined : reviewPhotoSize(size, orientationMode)
        const { width, height } = review ?? {}
        const isIncludedAnyway = included[file.path] ?? false
        return {
          file,
          review,
          isIncludedAnyway,
          isSkipped: isSkipped(review, isIncludedAnyway),
          isEdited: file.path in edits,
          preview: preview ?? null,
          /**
           * How the photo will be framed. Null until its size and the user's mat are known, and if it can't be read.
           */
          adjustment:
            matSettings && width && height
              ? adaptAdjustmentToOrientation(
                  stagedAdjustment(file.path, {
                    edits,
                    fit,
                    coverCrops: crop ? { [file.path]: crop } : {},
                    matSettings,
                  }),
                  orientationMode,
                  { width, height },
                )
              : null,
        }
      }),
    [files, sizes, orientationMode, included, edits, previews, fit, coverCrops, matSettings],
  )

  const actions = useMemo(() => {
    const chooseFit = (chosen: ImportFit) => {
      setFit(chosen)
      importSettings.saveFit(chosen)
    }
    return {
      /** Chooses how photos without an adjustment are framed, also in the next import. */
      chooseFit,
      /** Includes these photos, even if they are too small for the TV's orientation. */
      includeAnyway: (paths: readonly string[]) =>
        setIncluded((known) => ({ ...known, ...Object.fromEntries(paths.map((path) => [path, true])) })),
      toggleTooSmall: (path: string) => setIncluded((known) => ({ ...known, [path]: !known[path] })),
      /** Stores the user's adjustment of one photo. With `isMatForAll`, all unadjusted photos get the same mat. */
      edit(path: string, adjustment: ImageAdjustment, isMatForAll: boolean) {
        setEdits((known) => ({ ...known, [path]: adjustment }))
        if (!isMatForAll || !adjustment.matSettings.enabled) return
        setMatForAll(adjustment.matSettings)
        chooseFit('mat')
      },
      resetEdits: () => setEdits({}),
    }
  }, [setEdits, setIncluded, setMatForAll])

  return { photos, fit, ...actions }
}

export type StagedPhoto = ReturnType<typeof useImportedPhotos>['photos'][number]

/**
 * The sizes of the photos, or why they can't be opened. All sizes are set together. Otherwise, the user would see the
 * number of skipped photos count up.
 */
function useSizes(files: readonly StagedFile[]): ByFile<Measured> {
  const [sizes, setSizes] = useState<ByFile<Measured>>(new Map())
  useEffect(() => {
    const unknown = files.filter((file) => !sizes.has(file))
    if (unknown.length === 0) return
    let isCurrent = true
    const measuring = unknown.map(async (file) => [file, await measure(file.path)] as const)
    void Promise.all(measuring).then((found) => {
      if (isCurrent) setSizes((known) => new Map([...known, ...found]))
    })
    return () => {
      isCurrent = false
    }
  }, [files, sizes])
  return sizes
}

const measure = (path: string): Promise<Measured> =>
  hostBridge.image
    .getDimensions(path)
    .catch((error: unknown) =>
      hasCode(error, 'IMAGE_TOO_LARGE') ? { tooLarge: toUserMessage(error) } : null,
    )

/**
 * Small copies of the photos, and the crops with which the photos would fill a screen with this orientation. A copy is
 * null if the photo can't be decoded.
 */
function usePreviews(files: readonly StagedFile[], sizes: ByFile<Measured>, orientationMode: Orientation) {
  const [previews, setPreviews] = useState<ByFile<string | null>>(new Map())
  const [coverCrops, setCoverCrops] = useState<Record<Orientation, ByFile<CropPct>>>({
    landscape: new Map(),
    portrait: new Map(),
  })
  const asked = useRef({
    preview: new Set<StagedFile>(),
    landscape: new Set<StagedFile>(),
    portrait: new Set<StagedFile>(),
  })

  useEffect(() => {
    const { current } = asked
    let isCurrent = true
    /**
     * Whether the photo's preview, or its crop for an orientation, hasn't been requested yet. Also marks it as
     * requested: removing a photo runs this effect again, which must not repeat the work for the other photos.
     */
    const isNew = (work: keyof typeof current, file: StagedFile) =>
      isCurrent && !current[work].has(file) && Boolean(current[work].add(file))
    const readable = files.flatMap((file) => {
      const size = sizes.get(file)
      return size && 'width' in size ? { file, size } : []
    })
    void mapConcurrently(photosAtOnce, readable, async ({ file, size }) => {
      const { path } = file
      if (isNew('preview', file)) {
        const preview = await createThumbnailDataUrl(path, previewEdgePx).catch(() => null)
        setPreviews((known) => new Map(known).set(file, preview))
        if (!preview) return
      }
      if (isNew(orientationMode, file)) {
        const { status, width = 0, height = 0 } = reviewPhotoSize(size, orientationMode)
        const screen = getTargetDimensions(orientationMode)
        const middle = exactCoverCrop(width, height, screen.width / screen.height)
        const crop =
          status === 'ready'
            ? middle
            : await hostBridge.image.getAutoCropPct(path, orientationMode).catch(() => middle)
        setCoverCrops((known) => ({
          ...known,
          [orientationMode]: new Map(known[orientationMode]).set(file, crop),
        }))
      }
    })
    return () => {
      isCurrent = false
    }
  }, [files, sizes, orientationMode])

  return { previews, coverCrops: coverCrops[orientationMode] }
}

/**
 * The mat settings with which new pictures start. Null until the settings are loaded. For a moment after the
 * orientation has changed, the settings are still those for the old orientation.
 */
function useSavedMat(orientationMode: Orientation): MatSettings | null {
  const [saved, setSaved] = useState<MatSettings | null>(null)
  useEffect(() => {
    let isCurrent = true
    void readInitialMat(orientationMode).then((mat) => isCurrent && setSaved(mat))
    return () => {
      isCurrent = false
    }
  }, [orientationMode])
  return saved
}
