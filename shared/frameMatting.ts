/**
 * The mat, the crop and the place of a picture on the panel. Host and window both load this module, and recipes
 * and their keys are compared between computers, so every formula keeps its order of evaluation.
 */
export * from './frameMatting/canvas'
export * from './frameMatting/color'
export * from './frameMatting/mat'
export { computeCoverCropPct, resolveCropPctToPixels } from './frameMatting/crop'
export type { CropData, CropPct } from './frameMatting/crop'
export * from './frameMatting/recipe'
export * from './frameMatting/matDetail'
export * from './frameMatting/geometry'
export * from './frameMatting/surround'
