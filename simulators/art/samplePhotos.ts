/*
 * Produces image files that stand in for a user's own pictures. One is drawn from an inline SVG,
 * and the others are works that `renderWork` paints or reads from its cache. Both routes give JPEG
 * bytes, which sharp decodes again so that each file gets its own format, quality and metadata.
 * `addSamplePhotos` then writes whichever files the folder lacks, one after another.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { renderWork } from './renderWork'
import { findWork } from './works'

/** A drawing of a dog on a lawn, used where the simulation needs a user's photo. */
const dog = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1600 1200">
<defs>
<linearGradient id="air" x2="0" y2="1"><stop stop-color="#a9c9d8"/><stop offset=".55" stop-color="#e6e3c4"/><stop offset=".56" stop-color="#7d9a4e"/><stop offset="1" stop-color="#3f6130"/></linearGradient>
<radialGradient id="coat" cx=".4" cy=".3" r=".8"><stop stop-color="#e0a765"/><stop offset=".6" stop-color="#b8763a"/><stop offset="1" stop-color="#7c4a22"/></radialGradient>
<filter id="far"><feGaussianBlur stdDeviation="22"/></filter>
</defs>
<rect width="1600" height="1200" fill="url(#air)"/>
<g filter="url(#far)"><ellipse cx="260" cy="560" rx="330" ry="190" fill="#4f7340"/><ellipse cx="1370" cy="540" rx="380" ry="230" fill="#5f8347"/><circle cx="1330" cy="180" r="90" fill="#fff3cf"/></g>
<ellipse cx="800" cy="1120" rx="470" ry="60" fill="#2c4522" opacity=".6"/>
<path d="M1090 960c140-20 220-130 200-250 60 150-20 330-190 330z" fill="#a4682f"/>
<path d="M560 1120c-40-260 30-470 240-480s310 190 280 480z" fill="url(#coat)"/>
<path d="M720 760c40 60 130 60 170 0l-10 330H740z" fill="#f0dcb8"/>
<path d="M640 1130V900h110v230zM870 1130V900h110v230z" fill="#c98a4b"/>
<path d="M560 420c0-170 110-250 245-250s245 80 245 250-100 290-245 290-245-120-245-290z" fill="url(#coat)"/>
<path d="M590 250c-130 10-170 170-130 330 60 40 130-20 150-150zM1020 250c130 10 170 170 130 330-60 40-130-20-150-150z" fill="#6d3f1c"/>
<path d="M770 190h70l40 290H730z" fill="#f3e3c6"/>
<ellipse cx="805" cy="560" rx="130" ry="105" fill="#f3e3c6"/>
<ellipse cx="805" cy="505" rx="54" ry="38" fill="#221a19"/>
<path d="M805 540v55m-70 10c30 40 110 40 140 0" fill="none" stroke="#3a2320" stroke-width="12" stroke-linecap="round"/>
<path d="M775 625h62c6 70-68 70-62 0z" fill="#d9737a"/>
<circle cx="695" cy="400" r="34" fill="#2a1a14"/><circle cx="915" cy="400" r="34" fill="#2a1a14"/>
<circle cx="706" cy="389" r="11" fill="#fff"/><circle cx="926" cy="389" r="11" fill="#fff"/>
</svg>`

/**
 * The density makes sharp rasterise the SVG at about the final width instead of enlarging a small
 * bitmap. For a width of 4000 it is 72 * 4000 / 1600 = 180, which turns the 1600 units of the view
 * box into 4000 pixels. The factor 0.75 is the view box's 1200 / 1600, so a change to its shape
 * must be repeated here.
 */
export const renderDogPhoto = (width: number): Promise<Buffer> =>
  sharp(Buffer.from(dog), { density: (72 * width) / 1600 })
    .resize(width, Math.round(width * 0.75), { fit: 'cover' })
    .jpeg({ quality: 90 })
    .toBuffer()

/**
 * The id must belong to an existing work, because the `!` checks nothing at run time. As both
 * sides are given, a work with other proportions is cropped.
 */
const openRenderedWork = async (id: string, width: number, height: number) =>
  sharp(await renderWork(findWork(id)!, { width, height }))

/**
 * Adds the sample photos that a user can choose in Orvella: a dog, flowers in portrait format, and a scan. Existing
 * files stay as they are.
 */
export async function addSamplePhotos(folder: string): Promise<void> {
  // The values are functions so that a picture is only painted once its file is known to be
  // missing.
  const photos: Record<string, () => Promise<Buffer>> = {
    'Our dog.jpg': async () =>
      sharp(await renderDogPhoto(4000))
        .withExif({
          IFD0: { Make: 'Phone', Model: 'Camera' },
          IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '52/1 31/1 0/1' },
        })
        .jpeg({ quality: 92 })
        .toBuffer(),
    'Flowers at the window.jpg': async () =>
      (await openRenderedWork('flowers-02', 2400, 3200)).jpeg({ quality: 92 }).toBuffer(),
    'Scan of the lake.tiff': async () =>
      (await openRenderedWork('sea-05', 3000, 2000)).tiff({ compression: 'lzw' }).toBuffer(),
  }
  mkdirSync(folder, { recursive: true })
  for (const [name, take] of Object.entries(photos)) {
    const path = join(folder, name)
    // Checking first saves the painting. The `wx` flag covers a file that appears during the
    // painting: the write then rejects instead of overwriting it, and the remaining photos are not
    // added.
    if (!existsSync(path)) await writeFile(path, await take(), { flag: 'wx' })
  }
}
