import { useCallback, useEffect, useMemo, useState } from 'react'
import { cropWithin, getMatOpeningAspectRatio } from '../../../../shared/frameMatting'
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
  initialCropChoices,
  chooseShapeAndSwitchMat,
  acceptDrawnCrop,
  resetCropKeepingShape,
  restoreEarlierCrop,
  adaptChoicesToOrientation,
  type CropChoices,
  type EditedPicture,
} from '../crop/cropChoices'
import { usePicturePreview } from './usePicturePreview'

interface State {
  /**
   * Identifies the picture and the adjustment with which the dialog was opened. If the dialog gets another picture or
   * adjustment, this key changes, and `initialCropChoices` chooses the dialog's new state.
   */
  key: string
  orientationMode: Orientation
  choices: CropChoices
  /** True while the user's mat settings are being loaded for a picture that has no earlier choices. */
  awaitsMat: boolean
  isRestored: boolean
}

function initialState(opened: EditedPicture, key: string, previous: CropChoices | null): State {
  const { choices, needsSavedMat } = initialCropChoices(opened, previous)
  const { orientationMode } = opened
  return { key, orientationMode, choices, awaitsMat: needsSavedMat, isRestored: false }
}

/** The state of the crop dialog: the picture, the user's choices, and the actions that change them. */
export function usePictureEditing({ image, orientationMode, initialAdjustment }: EditedPicture) {
  // This is a string, so that it is compared by value. A parent may pass equal but new objects at each render, and
  // these must not reset the user's choices.
  const key = JSON.stringify([image.id, initialAdjustment])
  const opened = { image, orientationMode, initialAdjustment }
  const [known, setState] = useState(() => initialState(opened, key, null))
  const isFramedAnew = known.choices.shape !== 'fill' || known.choices.matSettings.enabled
  const preview = usePicturePreview(image, orientationMode, isFramedAnew)
  const { size, part } = preview
  let state = known
  if (state.orientationMode !== orientationMode) {
    state = { ...state, orientationMode, choices: adaptChoicesToOrientation(state.choices, orientationMode) }
  }
  if (state.key !== key) state = initialState(opened, key, state.choices)
  const recipe = initialAdjustment ? null : editableRecipeOf(image)
  if (recipe && size && !state.isRestored) {
    const choices = restoreEarlierCrop(state.choices, recipe, size, orientationMode)
    state = { ...state, choices, isRestored: true }
  }
  if (state !== known) setState(state)

  const change = useCallback(
    (next: (choices: CropChoices) => CropChoices) =>
      setState((latest) => ({ ...latest, choices: next(latest.choices) })),
    [],
  )

  const { choices, awaitsMat } = state
  useEffect(() => {
    if (!awaitsMat) return
    let isCurrent = true
    void readInitialMat(orientationMode, image).then((matSettings) => {
      if (!isCurrent) return
      setState((latest) => ({ ...latest, awaitsMat: false, choices: { ...latest.choices, matSettings } }))
    })
    return () => {
      isCurrent = false
    }
  }, [awaitsMat, image, key, orientationMode])

  const { shape, framing, customPct, isDrawing, matSettings, background } = choices
  const roomAspect = getMatOpeningAspectRatio(orientationMode, matSettings)
  const context = { ...size, roomAspect, customPct }
  const artAspect = shapeAspect(shape, context)
  const cropPct = cropPctForShape(shape, { ...context, framing })

  const source = !part && image.width && image.height ? image : image.localPath ? size : null
  const sharpness = estimateOutputSharpness(
    isDrawing ? null : cropPct,
    source?.width,
    source?.height,
    artSizeOnPanel(orientationMode, matSettings, shape === 'fill' ? null : artAspect),
  )

  const { width, height } = size ?? {}
  const actions = useMemo(() => {
    const frame = (next: (framing: Framing) => Framing) =>
      change((choices) => {
        const { shape, customPct, matSettings } = choices
        const room = getMatOpeningAspectRatio(orientationMode, matSettings)
        const aspect = shapeAspect(shape, { width, height, roomAspect: room, customPct })
        return { ...choices, framing: constrainFraming(width, height, aspect, next(choices.framing)) }
      })
    return {
      pan: (dx: number, dy: number) => frame(({ zoom, cx, cy }) => ({ zoom, cx: cx + dx, cy: cy + dy })),
      zoomBy: (factor: number) => frame((framing) => ({ ...framing, zoom: framing.zoom * factor })),
      choose: (shape: CropShape) => change((choices) => chooseShapeAndSwitchMat(choices, shape)),
      reset: () => change(resetCropKeepingShape),
      beginDrawing: () => change((choices) => ({ ...choices, isDrawing: true })),
      draw: (drawn: CropPct | null) => change((choices) => ({ ...choices, drawn })),
      endDrawing: () => change(acceptDrawnCrop),
      setBackground: (background: ArtworkBackground) => change((choices) => ({ ...choices, background })),
      changeMat: (next: (mat: MatSettings) => MatSettings) =>
        change((choices) => ({ ...choices, matSettings: next(choices.matSettings) })),
    }
  }, [change, orientationMode, width, height])

  return {
    choices,
    actions,
    preview,
    isMovable: isMovable(shape),
    artAspect,
    cropPct,
    /** How blurred the picture will look on the TV. Null if it will be sharp, or if that isn't known. */
    warning: sharpness?.level === 'sharp' ? null : sharpness,
    /** Returns the choices as an adjustment, including a crop that the user is still drawing. */
    toAdjustment(): ImageAdjustment {
      const { customPct } = acceptDrawnCrop(choices)
      const custom = shape === 'custom' ? customPct : null
      const chosen = custom ?? cropPct ?? FULL_CROP
      return {
        shape,
        framing,
        customPct: custom,
        matSettings,
        background,
        cropPct: part ? cropWithin(part, chosen) : chosen,
        orientationMode,
      }
    },
  }
}

export type PictureEditing = ReturnType<typeof usePictureEditing>
