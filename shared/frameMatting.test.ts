import { describe, expect, it } from 'vitest'
import {
  buildArtworkRecipe,
  buildArtworkVariantKey,
  computeCoverCropPct,
  createDefaultMatSettings,
} from './frameMatting'

const crop = { xPct: 0, yPct: 0.125, widthPct: 1, heightPct: 0.75 }
const mat = (o: 'landscape' | 'portrait') => ({ ...createDefaultMatSettings(o), enabled: true })

describe('the keys', () => {
  it.each([
    ['frame-mat:7d26cefc', { matSettings: mat('landscape') }],
    ['frame-mat:99ce6cf2', { matSettings: mat('landscape'), cropSelection: crop }],
    ['frame-mat:a637c208', { orientationMode: 'portrait', matSettings: mat('portrait') }],
    ['orvella:c9006874', { cropSelection: crop }],
    ['orvella:78f6634b', { orientationMode: 'portrait', cropSelection: crop, background: 'blur' }],
    ['orvella:5c6478f0', { cropSelection: computeCoverCropPct(1080, 3000, 3840, 2160) }],
  ] as const)('%s', (key, made) => {
    expect(buildArtworkVariantKey(buildArtworkRecipe(made))).toBe(key)
  })
})
