import { works } from '../art/works'

/** One piece of art on a TV. */
export interface Piece {
  contentId: string
  /** The TV lists a piece once under each of them. */
  categories: string[]
  title: string
  width: number
  height: number
  matteId: string
  portraitMatteId: string
  photoFilter: string | null
  /** "2025:03:07 09:05:01"; empty for art from the maker's store. */
  imageDate: string
  /** When it begins to appear in the list, in milliseconds since the epoch. */
  listedFrom: number
  /** The painted work that has hung there from the start; null for a picture that was sent. */
  work: string | null
  /** What happens when it is to be deleted: the TV refuses, says nothing, or names only the others. */
  stays?: 'refuses' | 'silently' | 'unnamed'
}

const OWN = 'MY-C0002'
const FAVOURITES = 'MY-C0008'
const STORE = 'SAM-C0001'

/** The pieces on one TV and which of them is on its screen. */
export class Gallery {
  pieces: Piece[] = []
  current: string | null = null
  /** The highest number that an id has had. */
  lastNumber = 0

  /** Hangs painted works: mostly own photos, some of them listed twice or too small for a mat, and some store art. */
  fill(count: number, first: number, hangs: 'landscape' | 'portrait') {
    const upright = hangs === 'portrait'
    const fitting = works.filter((work) => (upright ? work.height > work.width : work.width > work.height))
    for (let i = 0; i < count; i++) {
      const work = fitting[(first + i) % fitting.length]
      if (!work) return
      const fromStore = i % 6 === 5
      const [long, short] = i % 9 === 7 ? [1600, 900] : [3840, 2160]
      this.pieces.push({
        contentId: this.freeId(fromStore ? 'SAM-S' : 'MY_F', false),
        categories: fromStore ? [STORE] : i % 5 === 1 ? [OWN, FAVOURITES] : [OWN],
        title: work.title,
        width: upright ? short : long,
        height: upright ? long : short,
        matteId: i % 4 === 2 ? 'modern_polar' : 'none',
        portraitMatteId: 'none',
        photoFilter: i % 8 === 3 ? 'Mono' : null,
        imageDate: fromStore ? '' : dateText(new Date(2025, 2, 1 + i, 9, i % 60)),
        listedFrom: 0,
        work: work.id,
      })
    }
    this.current = this.pieces[0]?.contentId ?? null
  }

  find(contentId: unknown) {
    return this.pieces.find((piece) => piece.contentId === contentId)
  }

  /** Files a picture that was sent. */
  add(piece: Omit<Piece, 'contentId' | 'categories' | 'work'>, reuseIds: boolean): Piece {
    const added = { ...piece, contentId: this.freeId('MY_F', reuseIds), categories: [OWN], work: null }
    this.pieces.push(added)
    return added
  }

  remove(contentId: string) {
    this.pieces = this.pieces.filter((piece) => piece.contentId !== contentId)
    if (this.current === contentId) this.current = this.pieces[0]?.contentId ?? null
  }

  /** The art list as the TV tells it. */
  entries(now: number) {
    return this.pieces
      .filter((piece) => piece.listedFrom <= now)
      .flatMap((piece) => piece.categories.map((category) => listEntry(piece, category)))
  }

  private freeId(prefix: string, reuse: boolean) {
    const idOf = (number: number) => prefix + String(number).padStart(4, '0')
    let number = reuse ? 1 : this.lastNumber + 1
    while (this.find(idOf(number))) number++
    this.lastNumber = Math.max(this.lastNumber, number)
    return idOf(number)
  }
}

export function listEntry(piece: Piece, category = piece.categories[0]) {
  return {
    content_id: piece.contentId,
    category_id: category,
    title: piece.title,
    file_name: `${piece.contentId}.jpg`,
    matte_id: piece.matteId,
    portrait_matte_id: piece.portraitMatteId,
    width: piece.width,
    height: piece.height,
    image_date: piece.imageDate,
    ...(piece.photoFilter && { filter_id: piece.photoFilter }),
  }
}

/** Year, month and day joined by colons, a blank, and the time of the day. */
export function dateText(date: Date) {
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join(':')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`
}
