import { useEffect, useMemo, useRef, useState } from 'react'
import { createDefaultMatSettings, turnLinkedMat } from '../../../shared/frameMatting'
import type { CropPct, MatSettings, Orientation, Size } from '../../../shared/bridge/pictures'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { hostBridge } from '../../bridge'
import type { ImageAdjustment, ImportFit } from '../framing/adjustment'
import { readInitialMat } from '../framing/mat/readInitialMat'
import { thumbnailUrl } from './photoFiles'
import { importSettings } from './importSettings'
import { adjustmentOf, isSkipped, reviewPhoto, type ByPath } from './reviews'
import type { StagedFile } from './stagedFiles'

const previewEdgePx = 640
const photosAtOnce = 4

/** The photos of an import: whether they are fit for the screen, how each will look, and what was changed by hand. */
export function useStagedPhotos(files: readonly StagedFile[], orientationMode: Orientation) {
  const sizes = useSizes(files)
  const { previews, coverCrops } = usePreviews(files, sizes, orientationMode)
  const [fit, setFit] = useState(importSettings.fit)
  const [matForAll, setMatForAll] = useState<MatSettings | null>(null)
  const savedMat = useSavedMat(orientationMode)
  const matSettings = useMemo(
    () =>
      matForAll
        ? turnLinkedMat(matForAll, orientationMode)
        : (savedMat ?? createDefaultMatSettings(orientationMode)),
    [matForAll, savedMat, orientationMode],
  )
  const [edits, setEdits] = useState<ByPath<ImageAdjustment>>({})
  const [included, setIncluded] = useState<ByPath<boolean>>({})

  const photos = useMemo(
    () =>
      files.map((file) => {
        const size = sizes[file.path]
        const review = size === undefined ? undefined : reviewPhoto(size, orientationMode)
        const isIncludedAnyway = included[file.path] ?? false
        return {
          file,
          review,
          isIncludedAnyway,
          isSkipped: isSkipped(review, isIncludedAnyway),
          isEdited: file.path in edits,
          preview: previews[file.path] ?? null,
          adjustment: adjustmentOf(file, size ?? {}, orientationMode, {
            edits,
            fit,
            matSettings,
            coverCrop: coverCrops[cropKey(file.path, orientationMode)],
          }),
        }
      }),
    [files, sizes, orientationMode, included, edits, previews, fit, coverCrops, matSettings],
  )

  const actions = useMemo(() => {
    const chooseFit = (chosen: ImportFit) => {
      setFit(chosen)
      importSettings.keepFit(chosen)
    }
    return {
      chooseFit,
      toggleTooSmall: (path: string) => setIncluded((known) => ({ ...known, [path]: !known[path] })),
      edit(path: string, adjustment: ImageAdjustment, isMatForAll: boolean) {
        setEdits((known) => ({ ...known, [path]: adjustment }))
        if (!isMatForAll || !adjustment.matSettings.enabled) return
        setMatForAll(adjustment.matSettings)
        chooseFit('mat')
      },
      dropEdits: () => setEdits({}),
    }
  }, [])

  /** Each photo has the crop and the mat for how the screen hangs. */
  const areShaped =
    savedMat !== null &&
    photos.every(
      ({ file: { path }, review }) =>
        review?.status === 'ready' ||
        review?.status === 'error' ||
        cropKey(path, orientationMode) in coverCrops,
    )
  return { photos, areShaped, fit, ...actions }
}

export type StagedPhoto = ReturnType<typeof useStagedPhotos>['photos'][number]

/** By path; null for a photo that can't be read. All appear together, so that the texts don't count upwards. */
function useSizes(files: readonly StagedFile[]): ByPath<Size | null> {
  const [sizes, setSizes] = useState<ByPath<Size | null>>({})
  useEffect(() => {
    const unknown = files.filter(({ path }) => !(path in sizes))
    if (unknown.length === 0) return
    let isCurrent = true
    const measuring = unknown.map(({ path }) => hostBridge.image.getDimensions(path).catch(() => null))
    void Promise.all(measuring).then((found) => {
      if (isCurrent)
        setSizes((known) => ({
          ...known,
          ...Object.fromEntries(unknown.map(({ path }, index) => [path, found[index]!])),
        }))
    })
    return () => {
      isCurrent = false
    }
  }, [files, sizes])
  return sizes
}

/** A crop depends on how the screen hangs. */
const cropKey = (path: string, orientationMode: Orientation) => `${orientationMode} ${path}`

/** Small pictures of the photos, and where each would be cut to fill the screen, by crop key. */
function usePreviews(files: readonly StagedFile[], sizes: ByPath<Size | null>, orientationMode: Orientation) {
  const [previews, setPreviews] = useState<ByPath<string>>({})
  const [coverCrops, setCoverCrops] = useState<ByPath<CropPct | undefined>>({})
  const asked = useRef(new Set<string>())

  useEffect(() => {
    const { current } = asked
    let isCurrent = true
    /** What is being found out goes on when photos are removed meanwhile, and isn't asked again. */
    const isNew = (key: string) => isCurrent && !current.has(key) && Boolean(current.add(key))
    const readable = files.filter(({ path }) => sizes[path])
    void mapConcurrently(photosAtOnce, readable, async ({ path, thumbnail }) => {
      if (isNew(path)) {
        const preview = await thumbnailUrl(path, previewEdgePx).catch(() => thumbnail)
        setPreviews((known) => ({ ...known, [path]: preview }))
      }
      const key = cropKey(path, orientationMode)
      if (reviewPhoto(sizes[path]!, orientationMode).status !== 'ready' && isNew(key)) {
        const crop = await hostBridge.image.getAutoCropPct(path, orientationMode).catch(() => undefined)
        setCoverCrops((known) => ({ ...known, [key]: crop }))
      }
    })
    return () => {
      isCurrent = false
    }
  }, [files, sizes, orientationMode])

  return { previews, coverCrops }
}

/** The mat that photos get unless somebody chooses another one; null until it has been read. */
function useSavedMat(orientationMode: Orientation): MatSettings | null {
  const [saved, setSaved] = useState<{ orientationMode: Orientation; mat: MatSettings } | null>(null)
  useEffect(() => {
    let isCurrent = true
    void readInitialMat(orientationMode).then((mat) => isCurrent && setSaved({ orientationMode, mat }))
    return () => {
      isCurrent = false
    }
  }, [orientationMode])
  return saved?.orientationMode === orientationMode ? saved.mat : null
}
