/*
 * Tests the simulated art from the list of works to the finished JPEG. The first two tests check
 * records and addresses without painting anything, while the others render small pictures to keep
 * painting short. They cover the art server's answers, repeatable rendering and variations of a
 * painting.
 */
import sharp from 'sharp'
import { describe, expect, it } from 'vitest'
import { renderWork } from './renderWork'
import { startArtServer } from './artServer'
import { pictureUrls, parsePictureUrl, sourceNames, originalWorksOfSource } from './sources'
import { findWorkOrVariation, makeVariation } from './workVariations'
import { works } from './works'

describe('the simulated art', () => {
  it('divides works of all shapes and sizes among the sources, without duplicates', () => {
    expect(new Set(works.map((work) => work.id)).size).toBe(works.length)
    expect(new Set(works.map((work) => `${work.title}, ${work.artist.name}`)).size).toBe(works.length)
    // Together with the unique ids, this total would reveal a work that belongs to no source,
    // unless another one were counted twice.
    expect(sourceNames.flatMap(originalWorksOfSource).length).toBe(works.length)
    const shape = ({ width, height }: (typeof works)[number]) => Math.sign(width - height)
    // The signs stand for portrait (-1), square (0) and landscape (1), so at least one work of
    // each shape must exist.
    expect(new Set(works.map(shape))).toEqual(new Set([-1, 0, 1]))
    const sizes = works.map(({ width, height }) => (width * height) / 1e6)
    // Sizes are in megapixels. One decimal digit allows a difference of less than 0.05, so the
    // smallest work must have between 0.95 and 1.05 megapixels.
    expect(Math.min(...sizes)).toBeCloseTo(1, 1)
    expect(Math.max(...sizes)).toBeCloseTo(24, 1)
  })

  it.each(sourceNames)('finds the work for every address that it creates for %s', (source) => {
    for (const work of originalWorksOfSource(source)) {
      for (const [size, address] of Object.entries(pictureUrls(source, work, 'http://127.0.0.1:1'))) {
        const wanted = parsePictureUrl(new URL(address))
        expect(wanted?.work.id, address).toBe(work.id)
        // An address without a width requests the work's own size, so the work itself must then be
        // small enough for a thumbnail.
        if (size === 'thumb') expect(wanted?.width ?? work.width).toBeLessThanOrEqual(900)
      }
    }
  })

  it('delivers a picture in the requested size, and the same picture each time', async () => {
    const server = await startArtServer()
    const get = async (path: string) => {
      const response = await fetch(server.origin + path)
      return { status: response.status, bytes: Buffer.from(await response.arrayBuffer()) }
    }
    const { bytes } = await get('/photo-1705599773334-b73b8f707101?w=160&fit=crop&ar=16:9')
    expect(await sharp(bytes).metadata()).toMatchObject({ format: 'jpeg', width: 160, height: 90 })
    expect((await get('/iiif/2/nothing/full/843,/0/default.jpg')).status).toBe(404)
    // The size test above ensures that such a small work exists.
    const whole = works.find((work) => work.width * work.height < 1.1e6)!
    const [once, again] = await Promise.all([
      renderWork(whole, { width: 90 }),
      renderWork(whole, { width: 90 }),
    ])
    expect(once.equals(again)).toBe(true)
    await server.close()
  })

  it('makes different pictures from one painting, each with the proportions in its record', async () => {
    const [painting] = works
    const variations = [1, 2].map((number) => makeVariation(painting!, number))
    const pictures = await Promise.all(
      variations.map(async (variation) => {
        // Looking the variation up by its id checks that the id alone is enough to recreate it.
        const picture = await renderWork(findWorkOrVariation(variation.id)!, { width: 80 })
        const { width, height } = await sharp(picture).metadata()
        // The tolerance is needed because the sides are whole pixels: a ratio of 1.5 at a width of
        // 80 needs a height of 53.3, and 53 gives 1.509.
        expect(width / height).toBeCloseTo(variation.width / variation.height, 1)
        return picture.toString('base64')
      }),
    )
    expect(pictures[0]).not.toBe(pictures[1])
  })
})
