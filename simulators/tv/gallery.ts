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
  /** Which of the pictures drawn by program it is; null for one that was sent. */
  drawn: number | null
  /**
   * A piece that can't be deleted: the TV refuses, says nothing, or names only the others in its answer.
   */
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

  /** Hangs drawn pictures: mostly own photos, some of them twice in the list or too small for a mat, and some store art. */
  fill(count: number, first = 0) {
    for (let i = 0; i < count; i++) {
      const fromStore = i % 6 === 5
      const small = i % 9 === 7
      this.pieces.push({
        contentId: fromStore ? this.freeId('SAM-S', false) : this.freeId('MY_F', false),
        categories: fromStore ? [STORE] : i % 5 === 1 ? [OWN, FAVOURITES] : [OWN],
        title: `Picture ${first + i + 1}`,
        width: small ? 1600 : 3840,
        height: small ? 900 : 2160,
        matteId: i % 4 === 2 ? 'modern_polar' : 'none',
        portraitMatteId: 'none',
        photoFilter: i % 8 === 3 ? 'Mono' : null,
        imageDate: fromStore ? '' : dateText(new Date(Date.UTC(2025, 2, 1 + i, 9, i % 60))),
        listedFrom: 0,
        drawn: first + i,
      })
    }
    this.current ??= this.pieces[0]?.contentId ?? null
  }

  find(contentId: unknown) {
    return this.pieces.find((piece) => piece.contentId === contentId)
  }

  add(piece: Omit<Piece, 'contentId' | 'categories' | 'drawn'>, reuseIds: boolean): Piece {
    const added = { ...piece, contentId: this.freeId('MY_F', reuseIds), categories: [OWN], drawn: null }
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

export function listEntry(piece: Piece, category: string | undefined) {
  return {
    content_id: piece.contentId,
    category_id: category ?? null,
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

export function dateText(date: Date) {
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join(':')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`
}

export function parseDateText(text: string) {
  const [year = 0, month = 1, day = 1, hours = 0, minutes = 0, seconds = 0] = text.split(/[: ]/).map(Number)
  return new Date(year, month - 1, day, hours, minutes, seconds)
}
