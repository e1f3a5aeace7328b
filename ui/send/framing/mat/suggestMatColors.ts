import { useEffect, useState } from 'react'
import { loadableAddress } from '../../../parts/loadableAddress'
import { dominantColors, type PaletteColor } from './dominantColors'

/**
 * The saturation and lightness of the suggested colours, from light to dark. For greys, `neutralSaturation` replaces
 * the saturation.
 */
const MAT_SUGGESTION_TONES: ReadonlyArray<readonly [saturation: number, lightness: number]> = [
  [0.16, 0.9],
  [0.14, 0.84],
  [0.13, 0.77],
  [0.12, 0.69],
  [0.11, 0.6],
  [0.1, 0.5],
]

const neutralBelow = 0.08
const neutralSaturation = 0.02
const sameFamilyWithin = 18
/** The longest edge of the small copy of the picture from which the colours are read. */
const copyEdgePx = 100

/** Muted mat colours that match the picture, the lightest first. Empty if the picture's pixels can't be read. */
function suggestMatColors(picture: HTMLImageElement): string[] {
  try {
    return matColorsFrom(dominantColors(pixelsOf(picture)))
  } catch (error) {
    console.warn('No mat colours for this picture:', error)
    return []
  }
}

/**
 * Chooses mat colours for a palette. Groups similar hues into families, and takes colours from each family in turn. All
 * greys are one family.
 */
export function matColorsFrom(palette: readonly PaletteColor[]): string[] {
  /** The hue of each family, or null for the greys. */
  const families: Array<number | null> = []
  for (const { hue, saturation } of palette) {
    if (saturation < neutralBelow) {
      if (!families.includes(null)) families.push(null)
    } else if (!families.some((family) => family !== null && hueDistance(family, hue) < sameFamilyWithin)) {
      families.push(hue)
    }
  }
  if (families.length === 0) return []
  const colors = MAT_SUGGESTION_TONES.map(([saturation, lightness], index) => {
    const hue = families[index % families.length]!
    return hue === null ? hslToHex(0, neutralSaturation, lightness) : hslToHex(hue, saturation, lightness)
  })
  return [...new Set(colors)]
}

/** The suggested mat colours for a picture. Empty until the picture has loaded, and if its pixels can't be read. */
export function useSuggestedMatColors(imageSrc: string | null | undefined): string[] {
  const [found, setFound] = useState<{ imageSrc: string; colors: string[] } | null>(null)
  useEffect(() => {
    if (!imageSrc) return
    const picture = new Image()
    picture.crossOrigin = 'anonymous'
    picture.onload = () => setFound({ imageSrc, colors: suggestMatColors(picture) })
    picture.src = loadableAddress(imageSrc)
    return () => {
      picture.onload = null
    }
  }, [imageSrc])
  return found && found.imageSrc === imageSrc ? found.colors : []
}

function pixelsOf(picture: HTMLImageElement): Uint8ClampedArray {
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(1, copyEdgePx / Math.max(naturalWidth, naturalHeight))
  const width = Math.max(1, Math.round(naturalWidth * scale))
  const height = Math.max(1, Math.round(naturalHeight * scale))
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.drawImage(picture, 0, 0, width, height)
  return context.getImageData(0, 0, width, height).data
}

function hueDistance(a: number, b: number): number {
  const apart = Math.abs(a - b) % 360
  return Math.min(apart, 360 - apart)
}

function hslToHex(hue: number, saturation: number, lightness: number): string {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation
  const between = chroma * (1 - Math.abs(((hue / 60) % 2) - 1))
  const channels = [
    [chroma, between, 0],
    [between, chroma, 0],
    [0, chroma, between],
    [0, between, chroma],
    [between, 0, chroma],
    [chroma, 0, between],
  ][Math.min(5, Math.floor(hue / 60))]!
  const darkest = lightness - chroma / 2
  const hex = channels.map((channel) => {
    const value = Math.round(Math.min(1, Math.max(0, channel + darkest)) * 255)
    return value.toString(16).padStart(2, '0')
  })
  return `#${hex.join('')}`
}
