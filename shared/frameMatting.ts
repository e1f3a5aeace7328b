/**
 * Calculates the mat, the crop and the position of a picture on the TV's panel. "Mat" means a mat that Orvella draws
 * into a picture's file before it sends the file. TVs can also draw a mat around a picture themselves, and such a mat
 * is called "matte". Host and window both use this module. The keys of framed pictures (`buildArtworkVariantKey`) are
 * computed from its results, and computers compare these keys. So the calculations must always give exactly the same
 * numbers.
 */
export * from './frameMatting/panelSize'
export * from './frameMatting/color'
export * from './frameMatting/mat'
export {
  computeCoverCropPct,
  cropWithin,
  normalizeCropPct,
  resolveCropPctToPixels,
} from './frameMatting/crop'
export type { CropData, CropPct } from './frameMatting/crop'
export * from './frameMatting/artworkRecipe'
export * from './frameMatting/matDetail'
export * from './frameMatting/panelGeometry'
export * from './frameMatting/surround'
