import { useCallback, useEffect, useMemo, useState } from 'react'
import { getMatOpeningAspectRatio } from '../../../../shared/frameMatting'
import type { ArtworkBackground, CropPct, MatSettings, Orientation } from '../../../../shared/bridge/pictures'
import type { ImageAdjustment } from '../adjustment'
import {
  FULL_CROP,
  constrainFraming,
  cropPctForShape,
  isMovable,
  shapeAspect,
  type CropShape,
  type Framing,
} from '../cropShapes'
import { readInitialMat } from '../mat/readInitialMat'
import { estimateOutputSharpness, artSizeOnPanel } from '../outputSharpness'
import { editableRecipeOf } from '../pictureRecipes'
import {
  createEditing,
  chooseShape,
  acceptDrawnCrop,
  resetCropKeepingShape,
  restoreEarlierCrop,
  adaptEditingToOrientation,
  type CropChoices,
  type EditedPicture,
} from '../crop/cropEditing'
import { usePicturePreview } from './usePicturePreview'

interface State {
  /**
   * Identifies the picture and the adjustment with which the dialog was opened. If the dialog gets another picture or
   * adjustment, this key changes, and `createEditing` chooses the dialog's new state.
   */
  key: string
  orientationMode: Orientation
  editing: CropChoices
  /** True while the user's mat settings are being loaded for a picture that has no earlier choices. */
  awaitsMat: boolean
  isRestored: boolean
}

function open(opened: EditedPicture, key: string, previous: CropChoices | null): State {
  const { editing, usesSavedMat } = createEditing(opened, previous)
  const { orientationMode } = opened
  return { key, orientationMode, editing, awaitsMat: usesSavedMat, isRestored: false }
}

/** The state of the crop dialog: the picture, the user's choices, and the actions that change them. */
export function usePictureEditing({ image, orientationMode, initialAdjustment }: EditedPicture) {
  const preview = usePicturePreview(image)
  const { size } = preview
  // This is a string, so that it is compared by value. A parent may pass equal but new objects at each render, and
  // these must not reset the user's choices.
  const key = JSON.stringify([image.id, initialAdjustment])
  const opened = { image, orientationMode, initialAdjustment }
  const [known, setState] = useState(() => open(opened, key, null))
  let state = known
  if (state.orientationMode !== orientationMode) {
    state = { ...state, orientationMode, editing: adaptEditingToOrientation(state.editing, orientationMode) }
  }
  if (state.key !== key) state = open(opened, key, state.editing)
  const recipe = initialAdjustment ? null : editableRecipeOf(image)
  if (recipe && size && !state.isRestored) {
    const editing = restoreEarlierCrop(state.editing, recipe, size, orientationMode)
    state = { ...state, editing, isRestored: true }
  }
  if (state !== known) setState(state)

  const change = useCallback(
    (next: (editing: CropChoices) => CropChoices) =>
      setState((latest) => ({ ...latest, editing: next(latest.editing) })),
    [],
  )

  const { editing, awaitsMat } = state
  useEffect(() => {
    if (!awaitsMat) return
    let isCurrent = true
    void readInitialMat(orientationMode).then((matSettings) => {
      if (!isCurrent) return
      setState((latest) => ({ ...latest, awaitsMat: false, editing: { ...latest.editing, matSettings } }))
    })
    return () => {
      isCurrent = false
    }
  }, [awaitsMat, key, orientationMode])

  const { shape, framing, customPct, isDrawing, matSettings, background } = editing
  const roomAspect = getMatOpeningAspectRatio(orientationMode, matSettings)
  const context = { ...size, roomAspect, customPct }
  const artAspect = shapeAspect(shape, context)
  const cropPct = cropPctForShape(shape, { ...context, framing })

  const source = image.width && image.height ? image : image.localPath ? size : null
  const sharpness = estimateOutputSharpness(
    isDrawing ? null : cropPct,
    source?.width,
    source?.height,
    artSizeOnPanel(orientationMode, matSettings, shape === 'fill', artAspect),
  )

  const { width, height } = size ?? {}
  const actions = useMemo(() => {
    const frame = (next: (framing: Framing) => Framing) =>
      change((editing) => {
        const { shape, customPct, matSettings } = editing
        const room = getMatOpeningAspectRatio(orientationMode, matSettings)
        const aspect = shapeAspect(shape, { width, height, roomAspect: room, customPct })
        return { ...editing, framing: constrainFraming(width, height, aspect, next(editing.framing)) }
      })
    return {
      pan: (dx: number, dy: number) => frame(({ zoom, cx, cy }) => ({ zoom, cx: cx + dx, cy: cy + dy })),
      zoomBy: (factor: number) => frame((framing) => ({ ...framing, zoom: framing.zoom * factor })),
      choose: (shape: CropShape) => change((editing) => chooseShape(editing, shape)),
      reset: () => change(resetCropKeepingShape),
      beginDrawing: () => change((editing) => ({ ...editing, isDrawing: true })),
      draw: (drawn: CropPct | null) => change((editing) => ({ ...editing, drawn })),
      endDrawing: () => change(acceptDrawnCrop),
      setBackground: (background: ArtworkBackground) => change((editing) => ({ ...editing, background })),
      changeMat: (next: (mat: MatSettings) => MatSettings) =>
        change((editing) => ({ ...editing, matSettings: next(editing.matSettings) })),
    }
  }, [change, orientationMode, width, height])

  return {
    editing,
    actions,
    preview,
    isMovable: isMovable(shape),
    artAspect,
    cropPct,
    /** How blurred the picture will look on the TV. Null if it will be sharp, or if that isn't known. */
    warning: sharpness?.level === 'sharp' ? null : sharpness,
    /** Returns the choices as an adjustment, including a crop that the user is still drawing. */
    toAdjustment(): ImageAdjustment {
      const { customPct } = acceptDrawnCrop(editing)
      const custom = shape === 'custom' ? customPct : null
      return {
        shape,
        framing,
        customPct: custom,
        matSettings,
        background,
        cropPct: custom ?? cropPct ?? FULL_CROP,
        orientationMode,
      }
    },
  }
}

export type PictureEditing = ReturnType<typeof usePictureEditing>
