import { hashText } from './random'
import { findPicture, isStudy, studyOf } from './studies'
import { works, type Work } from './works'

export const sourceNames = ['unsplash', 'wikimedia', 'met', 'artic', 'cleveland', 'smithsonian'] as const
export type SourceName = (typeof sourceNames)[number]

/** The addresses of one picture from the smallest to the largest, in the format of its source. */
export interface PictureAddresses {
  thumb: string
  small: string
  regular: string
  full: string
  raw: string
}

interface Wanted {
  work: Work
  width?: number
  height?: number
}

/** Each source has its own share of the works, so that a search in all sources finds nothing twice. */
export function worksOf(source: SourceName): Work[] {
  const turn = sourceNames.indexOf(source)
  return works.filter((_, index) => index % sourceNames.length === turn)
}

/** Studies of these works, `rounds` for each. No other source has the same ones. */
export function studiesOf(source: SourceName, paintings: readonly Work[], rounds: number): Work[] {
  const turn = sourceNames.indexOf(source)
  return Array.from({ length: rounds }, (_, round) =>
    paintings.map((painting) => studyOf(painting, round * sourceNames.length + turn)),
  ).flat()
}

export function sourceOf(work: Work): SourceName {
  const turn = isStudy(work) ? Number(/\d+$/.exec(work.id)) : works.indexOf(work)
  return sourceNames[turn % sourceNames.length]!
}

export function addressesOf(source: SourceName, { id, width }: Work, origin: string): PictureAddresses {
  const sized = (address: (pixels: number | null) => string): PictureAddresses => ({
    thumb: address(400),
    small: address(600),
    regular: address(1080),
    full: address(null),
    raw: address(null),
  })
  const folder = hashText(id).toString(16).padStart(8, '0').slice(0, 2)
  switch (source) {
    case 'unsplash':
      return {
        thumb: `${origin}/photo-${id}?w=400&fit=max&q=80&fm=jpg`,
        small: `${origin}/photo-${id}?w=600&fit=max&q=80&fm=jpg`,
        regular: `${origin}/photo-${id}?w=1080&fit=max&q=80&fm=jpg`,
        full: `${origin}/photo-${id}?q=85&fm=jpg`,
        raw: `${origin}/photo-${id}`,
      }
    case 'wikimedia':
      return sized((pixels) =>
        pixels && pixels < width
          ? `${origin}/wikipedia/commons/thumb/${folder[0]}/${folder}/${id}.jpg/${pixels}px-${id}.jpg`
          : `${origin}/wikipedia/commons/${folder[0]}/${folder}/${id}.jpg`,
      )
    case 'met':
      return sized((pixels) => {
        const size = pixels === null ? 'original' : pixels > 600 ? 'web-large' : 'mobile-large'
        return `${origin}/CRDImages/ep/${size}/${id}.jpg`
      })
    case 'artic':
      return sized((pixels) => `${origin}/iiif/2/${id}/full/${pixels ?? 3000},/0/default.jpg`)
    case 'cleveland':
      return sized((pixels) => `${origin}/openaccess/${id}/${id}_${pixels === null ? 'print' : 'web'}.jpg`)
    case 'smithsonian':
      return sized((pixels) => `${origin}/ids/deliveryService?id=${id}${pixels ? `&max=${pixels}` : ''}`)
  }
}

type Reader = (work: Work, parts: Record<string, string | undefined>, query: URLSearchParams) => Wanted

const number = (text: string | null | undefined) => Number(text) || undefined

const forms: [RegExp, Reader][] = [
  [
    /^\/works\/(?<id>[\w-]+)\.jpg$/,
    (work, _, query) => ({ work, width: number(query.get('w')), height: number(query.get('h')) }),
  ],
  [/^\/wikipedia\/commons\/\w\/\w\w\/(?<id>[\w-]+)\.jpg$/, (work) => ({ work })],
  [
    /^\/wikipedia\/commons\/thumb\/\w\/\w\w\/(?<id>[\w-]+)\.jpg\/(?<width>\d+)px-[\w-]+\.jpg$/,
    (work, { width }) => inside(work, number(width)),
  ],
  [
    /^\/CRDImages\/\w+\/(?<size>original|web-large|mobile-large)\/(?<id>[\w-]+)\.jpg$/,
    (work, { size }) =>
      size === 'original' ? { work } : inside(work, size === 'web-large' ? 1200 : 600, 1200),
  ],
  [
    /^\/iiif\/2\/(?<id>[\w-]+)\/full\/!?(?<width>\d*),(?<height>\d*)\/0\/default\.jpg$/,
    (work, { width, height }) => inside(work, number(width), number(height)),
  ],
  [
    /^\/openaccess\/(?<id>[\w-]+)\/\k<id>_(?<size>web|print)\.jpg$/,
    (work, { size }) => (size === 'web' ? inside(work, 900, 900) : inside(work, 3400, 3400)),
  ],
]

/** The picture and the size that an address asks for. Null if no picture has this address. */
export function readAddress({ pathname, searchParams }: URL): Wanted | null {
  const photo = /^\/photo-([\w-]+)$/.exec(pathname)?.[1]
  if (photo) {
    // An id from the real photo service gets one of the works here. It is always the same one.
    return cropped(findPicture(photo) ?? works[hashText(photo) % works.length]!, searchParams)
  }
  if (pathname === '/ids/deliveryService') {
    const work = findPicture(searchParams.get('id') ?? '')
    return work ? inside(work, number(searchParams.get('max')), number(searchParams.get('max'))) : null
  }
  for (const [form, read] of forms) {
    const parts = form.exec(pathname)?.groups
    const work = parts?.id && findPicture(parts.id)
    if (work) return read(work, parts, searchParams)
  }
  return null
}

function cropped(work: Work, query: URLSearchParams): Wanted {
  const width = number(query.get('w'))
  const [across, down] = (query.get('ar') ?? '').split(':').map(Number)
  const height = number(query.get('h')) ?? (width && across && down ? (width * down) / across : undefined)
  if (query.get('fit') !== 'crop') return inside(work, width, height)
  return { work, width, height: height && Math.round(height) }
}

/** Reduces a work so that it fits into a box. Never enlarges it. */
function inside(work: Work, width = Infinity, height = Infinity): Wanted {
  const scale = Math.min(1, width / work.width, height / work.height)
  return scale === 1 ? { work } : { work, width: Math.max(1, Math.round(work.width * scale)) }
}
