/**
 * Calculates the mat, the crop and the position of a picture on the TV's panel. The mats here are those that Orvella
 * draws into a picture's file before it sends the file. TVs have mats of their own, which they draw around a picture
 * themselves: see `matte_id`. Host and window both use this module, and keys that are computed from its results are
 * compared between computers. So the order of each calculation must not change.
 */
export * from './frameMatting/canvas'
export * from './frameMatting/color'
export * from './frameMatting/mat'
export { computeCoverCropPct, normalizeCropPct, resolveCropPctToPixels } from './frameMatting/crop'
export type { CropData, CropPct } from './frameMatting/crop'
export * from './frameMatting/recipe'
export * from './frameMatting/matDetail'
export * from './frameMatting/geometry'
export * from './frameMatting/surround'
