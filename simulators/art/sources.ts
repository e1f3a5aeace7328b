import { hashText } from './random'
import { findWorkOrVariation, isVariation, makeVariation } from './workVariations'
import { works, type Work } from './works'

/**
 * The addresses of one picture in several sizes, from the smallest to the largest. Each source has its own format of
 * addresses.
 */
export interface PictureUrls {
  thumb: string
  small: string
  regular: string
  full: string
  raw: string
}

interface RequestedPicture {
  work: Work
  width?: number
  height?: number
}

type AddressesOf = (work: Work, origin: string) => PictureUrls

interface Source {
  name: string
  /** The addresses of a work's pictures, in the same form as those of the real source. By default, `plainUrls`. */
  urlsOf?: AddressesOf
}

/**
 * For sources that offer each picture in any width. `pathOf` returns the path of a picture for a width or, for null,
 * the path of its largest size.
 */
const urlsForWidths =
  (pathOf: (work: Work, width: number | null) => string): AddressesOf =>
  (work, origin) => {
    const address = (width: number | null) => `${origin}/${pathOf(work, width)}`
    return {
      thumb: address(400),
      small: address(600),
      regular: address(1080),
      full: address(null),
      raw: address(null),
    }
  }

const plainUrls = urlsForWidths(({ id }, width) => `works/${id}.jpg${width ? `?w=${width}` : ''}`)

const folderOf = ({ id }: Work) => hashText(id).toString(16).padStart(8, '0').slice(0, 2)

/** All simulated art sources. */
const sources = {
  unsplash: {
    name: 'Unsplash',
    urlsOf: ({ id }, origin) => ({
      thumb: `${origin}/photo-${id}?w=400&fit=max&q=80&fm=jpg`,
      small: `${origin}/photo-${id}?w=600&fit=max&q=80&fm=jpg`,
      regular: `${origin}/photo-${id}?w=1080&fit=max&q=80&fm=jpg`,
      full: `${origin}/photo-${id}?q=85&fm=jpg`,
      raw: `${origin}/photo-${id}`,
    }),
  },
  wikimedia: {
    name: 'Wikimedia Commons',
    urlsOf: urlsForWidths((work, width) => {
      const folder = folderOf(work)
      const file = `${folder[0]}/${folder}/${work.id}.jpg`
      return width && width < work.width
        ? `wikipedia/commons/thumb/${file}/${width}px-${work.id}.jpg`
        : `wikipedia/commons/${file}`
    }),
  },
  met: {
    name: 'The Met',
    urlsOf: urlsForWidths(({ id }, width) => {
      const size = width === null ? 'original' : width > 600 ? 'web-large' : 'mobile-large'
      return `CRDImages/ep/${size}/${id}.jpg`
    }),
  },
  artic: {
    name: 'Art Institute of Chicago',
    urlsOf: urlsForWidths(({ id }, width) => `iiif/2/${id}/full/${width ?? 3000},/0/default.jpg`),
  },
  cleveland: {
    name: 'Cleveland Museum',
    urlsOf: urlsForWidths(
      ({ id }, width) => `openaccess/${id}/${id}_${width === null ? 'print' : 'web'}.jpg`,
    ),
  },
  smithsonian: {
    name: 'Smithsonian',
    urlsOf: urlsForWidths(({ id }, width) => `ids/deliveryService?id=${id}${width ? `&max=${width}` : ''}`),
  },
} satisfies Record<string, Source>

export type SourceName = keyof typeof sources
export const sourceNames = Object.keys(sources) as SourceName[]
export const titleOfSource = (source: SourceName): string => sources[source].name
export const isMuseum = (source: SourceName): boolean => source !== 'unsplash' && source !== 'wikimedia'

/** The works that only this source has. No work is in two sources, so a search in all sources finds nothing twice. */
export function originalWorksOfSource(source: SourceName): Work[] {
  const sourceIndex = sourceNames.indexOf(source)
  return works.filter((_, index) => index % sourceNames.length === sourceIndex)
}

/** Variations of the given works, which are parts of them in other colours. No two sources have the same variation. */
export function variationsForSource(
  source: SourceName,
  originals: readonly Work[],
  variationsPerWork: number,
): Work[] {
  const sourceIndex = sourceNames.indexOf(source)
  return Array.from({ length: variationsPerWork }, (_, round) =>
    originals.map((original) => makeVariation(original, round * sourceNames.length + sourceIndex)),
  ).flat()
}

export function sourceOf(work: Work): SourceName {
  const number = isVariation(work) ? Number(/\d+$/.exec(work.id)) : works.indexOf(work)
  return sourceNames[number % sourceNames.length]!
}

export function pictureUrls(source: SourceName, work: Work, origin: string): PictureUrls {
  const { urlsOf = plainUrls }: Source = sources[source]
  return urlsOf(work, origin)
}

type Reader = (
  work: Work,
  parts: Record<string, string | undefined>,
  query: URLSearchParams,
) => RequestedPicture

const numberOrUndefined = (text: string | null | undefined) => Number(text) || undefined

/** The formats of the sources' addresses. Each has a function that returns the requested picture and its size. */
const urlFormats: [RegExp, Reader][] = [
  [
    /^\/works\/(?<id>[\w-]+)\.jpg$/,
    (work, _, query) => ({
      work,
      width: numberOrUndefined(query.get('w')),
      height: numberOrUndefined(query.get('h')),
    }),
  ],
  [/^\/wikipedia\/commons\/\w\/\w\w\/(?<id>[\w-]+)\.jpg$/, (work) => ({ work })],
  [
    /^\/wikipedia\/commons\/thumb\/\w\/\w\w\/(?<id>[\w-]+)\.jpg\/(?<width>\d+)px-[\w-]+\.jpg$/,
    (work, { width }) => fitInside(work, numberOrUndefined(width)),
  ],
  [
    /^\/CRDImages\/\w+\/(?<size>original|web-large|mobile-large)\/(?<id>[\w-]+)\.jpg$/,
    (work, { size }) =>
      size === 'original' ? { work } : fitInside(work, size === 'web-large' ? 1200 : 600, 1200),
  ],
  [
    /^\/iiif\/2\/(?<id>[\w-]+)\/full\/!?(?<width>\d*),(?<height>\d*)\/0\/default\.jpg$/,
    (work, { width, height }) => fitInside(work, numberOrUndefined(width), numberOrUndefined(height)),
  ],
  [
    /^\/openaccess\/(?<id>[\w-]+)\/\k<id>_(?<size>web|print)\.jpg$/,
    (work, { size }) => (size === 'web' ? fitInside(work, 900, 900) : fitInside(work, 3400, 3400)),
  ],
]

/** The picture and size that an address asks for. Null if no picture has this address. */
export function parsePictureUrl({ pathname, searchParams }: URL): RequestedPicture | null {
  const photo = /^\/photo-([\w-]+)$/.exec(pathname)?.[1]
  if (photo) {
    // The simulation doesn't know the ids of real Unsplash photos. It chooses a work for each unknown id, and always
    // the same work for the same id.
    return parseSizeAndCrop(
      findWorkOrVariation(photo) ?? works[hashText(photo) % works.length]!,
      searchParams,
    )
  }
  if (pathname === '/ids/deliveryService') {
    const work = findWorkOrVariation(searchParams.get('id') ?? '')
    return work
      ? fitInside(
          work,
          numberOrUndefined(searchParams.get('max')),
          numberOrUndefined(searchParams.get('max')),
        )
      : null
  }
  for (const [form, read] of urlFormats) {
    const parts = form.exec(pathname)?.groups
    const work = parts?.id && findWorkOrVariation(parts.id)
    if (work) return read(work, parts, searchParams)
  }
  return null
}

function parseSizeAndCrop(work: Work, query: URLSearchParams): RequestedPicture {
  const width = numberOrUndefined(query.get('w'))
  const [across, down] = (query.get('ar') ?? '').split(':').map(Number)
  const height =
    numberOrUndefined(query.get('h')) ?? (width && across && down ? (width * down) / across : undefined)
  if (query.get('fit') !== 'crop') return fitInside(work, width, height)
  return { work, width, height: height && Math.round(height) }
}

/** Reduces a work so that it fits into a box. Never enlarges it. */
function fitInside(work: Work, width = Infinity, height = Infinity): RequestedPicture {
  const scale = Math.min(1, width / work.width, height / work.height)
  return scale === 1 ? { work } : { work, width: Math.max(1, Math.round(work.width * scale)) }
}
